import { savedItemTypeOf, notificationTypeOf } from '../../api/org/entryTypes.ts'
import { openActions } from '../../api/tasks/taskStates.ts'
import type { Entry } from '../entries/entry.ts'
import type { EntryKind } from '../entries/entryKind.ts'
import type { Database } from '../core/data/database.ts'
import { secondsPerDay } from '../core/time/time.ts'
import { locationText } from './categories.ts'
import { taskSeriesKind } from './changing/series.ts'
import { dispatchersOf, usersForTask, usersWhoAssigned } from './people.ts'
import { taskEvents } from './reading/record.ts'
import {
  findOccurrenceHead,
  notificationHead,
  optionsOf,
  readOccurrenceHeads,
  readOccurrences,
  recipientsOf,
  type OccurrenceRow,
} from './rows.ts'
import { taskSearch } from './reading/taskSearch.ts'
import { usersToNotify } from './changing/notifications/taskNotifications.ts'
import { takeSnapshot } from './changing/recipients/snapshot.ts'
import { mayOpenPart, mayRead, mayReadNotificationText, rightsOn } from './rights.ts'
import { removeOccurrence } from './series/removeOccurrences.ts'
import { hasLaterOccurrences } from './series/series.ts'

const openStates = Object.keys(openActions).map(state => `'${state}'`)

/** Loads the hidden tasks that hold the content of templates and drafts. Each has a single occurrence. */
function occurrencesOfContents(db: Database, IDs: number[]): OccurrenceRow[] {
  const rows = db.all<{ eventID: number }>(
    "SELECT eventID FROM taskDays WHERE taskID IN (SELECT value FROM json_each(?)) AND list = 'template'",
    JSON.stringify(IDs),
  )
  const eventIDs = rows.map(({ eventID }) => eventID)
  return readOccurrences(db, eventIDs)
}

/** Describes a task for the code that all kinds of entries share. */
function taskEntry(db: Database, occurrence: OccurrenceRow): Entry {
  const { taskID, dayID, eventID, quorlID, createrID, createTime } = occurrence
  return {
    kind: 'task',
    ID: taskID,
    dayID,
    quorlID,
    ...notificationHead(occurrence),
    createrID,
    createTime,
    itemType: notificationTypeOf(occurrence),
    watchListType: savedItemTypeOf(occurrence),
    itemID: eventID,
    info: { taskID, dayID },
    where: () => locationText(db, occurrence),
    mayRead: userID => mayRead(db, occurrence, userID),
    mayOpenFilesOf: (userID, part) => mayOpenPart(db, occurrence, userID, part),
    mayReadText: (userID, action, doerID) => mayReadNotificationText(db, occurrence, userID, action, doerID),
    rights: userID => rightsOn(db, occurrence, userID),
    getRecipients() {
      if (occurrence.state === 'inDispatch') return dispatchersOf(db, occurrence)
      return recipientsOf(db, [eventID]).map(({ userID }) => userID)
    },
    getParticipants: () => [
      ...usersToNotify(takeSnapshot(db, occurrence), 'comment'),
      // Recipients may have questions for the user who assigned the task: its author may only have reported a problem.
      ...usersWhoAssigned(db, occurrence).filter(userID => mayRead(db, occurrence, userID)),
    ],
    goesOn: () => hasLaterOccurrences(occurrence),
    // The observers whom the author has added, if the author doesn't want notifications of comments for them. Users who
    // tapped "Observe" themselves are always notified.
    excludedFollowers() {
      const { notificationConfig, observers } = optionsOf(occurrence)
      const isExcluded = notificationConfig.commentSubscriber === false
      return isExcluded ? usersForTask(db, occurrence, observers) : []
    },
  }
}

/**
 * Connects all types of tasks to the code that entries share: to-dos, walks, inspections, repairs, guest requests and
 * the entries of tools.
 */
export const taskKind: EntryKind = {
  name: 'task',
  hasOccurrences: true,
  commentBase: 'tasks2/comments',
  attachmentBase: 'tasks/attachement',
  search: taskSearch,
  content: {
    isHidden: (db, ID) => !!db.get('SELECT 1 FROM tasks WHERE ID = ? AND isTemplate = 1', ID),
    records: (db, userID, IDs) => taskEvents(db, userID, occurrencesOfContents(db, IDs)),
    remove(db, ID) {
      for (const occurrence of occurrencesOfContents(db, [ID]))
        removeOccurrence(db, taskSeriesKind, occurrence, 'onlyMe')
    },
    editTime: (db, ID) =>
      db.get<{ time: number | null }>('SELECT max(createTime) AS time FROM taskEdits WHERE taskID = ?', ID)?.time ??
      undefined,
  },

  /** Returns the tasks of a user that were due in the day before `until`, to remind them. */
  due(db, { userID }, until) {
    const occurrences = db.all<{ eventID: number }>(
      `SELECT eventID FROM taskRecipients AS own JOIN taskDays USING (eventID)
       WHERE own.userID = ? AND own.state IN (${openStates}) AND isDone = 0
         AND list != 'template' AND deadline > ? AND deadline <= ? AND NOT EXISTS (
           SELECT 1 FROM absences WHERE absences.userID = own.userID AND deadline BETWEEN startTime AND endTime)
       ORDER BY deadline LIMIT 100`,
      userID,
      until - secondsPerDay,
      until,
    )
    const eventIDs = occurrences.map(({ eventID }) => eventID)
    return readOccurrenceHeads(db, eventIDs)
      .filter(occurrence => takeSnapshot(db, occurrence).duties.has(userID))
      .slice(0, 30)
      .map(({ taskID: ID, dayID, title }) => ({ ID, dayID, title, path: `/tasks/detail/${ID}/${dayID}` }))
  },
  find(db, ID, dayID) {
    const occurrence = findOccurrenceHead(db, ID, dayID)
    return occurrence && taskEntry(db, occurrence)
  },
}
