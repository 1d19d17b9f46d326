import type { EntryKind } from '../../entries/entryKind.ts'
import { rightsOn } from './openWork.ts'
import { findUnit, findWork } from './rows.ts'
import { managersIn } from './tell.ts'

/** What is done in a room or with a machine on one day. Its checklists are told apart by `dayID`. */
export const workKind: EntryKind = {
  name: 'workGroup',
  alias: 'qvWorkGroup',
  commentBase: 'housekeeping/comments',
  attachmentBase: 'housekeeping/attachement',
  find(db, ID) {
    const work = findWork(db, ID)
    if (!work) return undefined
    const { quorlID, flavour, userID } = work
    return {
      kind: 'workGroup',
      ID,
      dayID: 0,
      quorlID,
      title: findUnit(db, work.unitID)!.name,
      createrID: userID ?? 0,
      createTime: work.since ?? 0,
      itemType: 'qvWorkGroup',
      noticeType: flavour,
      info: { basicSettingsType: flavour },
      mayRead: readerID => rightsOn(db, work, readerID).read,
      rights(readerID) {
        const { change, manage } = rightsOn(db, work, readerID)
        return { comment: true, edit: change, close: manage }
      },
      // What is said where nobody is at work is for whoever hands it out.
      takesPart: () => (userID ? [userID] : managersIn(db, quorlID, flavour)),
    }
  },
}
