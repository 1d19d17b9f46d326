import { memorizedWord, noticeWord } from '../../api/entryTypes.ts'
import type { EntryKind } from '../entries/entryKind.ts'
import { findAnyDay } from './reading/rows.ts'
import { taskSearch } from './reading/taskSearch.ts'
import { peopleToTell } from './changing/tell.ts'
import { mayOpenPart, mayRead, rightsOn } from './rights.ts'

/** Tasks, to-dos, walks, inspections, repairs, guest requests and the entries of tools. */
export const taskKind: EntryKind = {
  name: 'task',
  hasDays: true,
  commentBase: 'tasks2/comments',
  attachmentBase: 'tasks/attachement',
  search: taskSearch,

  find(db, ID, wantedDay) {
    const day = findAnyDay(db, ID, wantedDay)
    if (!day) return undefined
    const { taskID, dayID, eventID, quorlID, title, createrID, createTime } = day
    return {
      kind: 'task',
      ID,
      dayID,
      quorlID,
      title,
      createrID,
      createTime,
      itemType: noticeWord(day),
      memorizedAs: memorizedWord(day),
      itemID: eventID,
      info: { taskID, dayID },
      mayRead: userID => mayRead(db, day, userID),
      mayOpenPart: (userID, part) => mayOpenPart(db, day, userID, part),
      rights: userID => rightsOn(db, day, userID),
      takesPart: () => peopleToTell(db, day, 'comment'),
    }
  },
}
