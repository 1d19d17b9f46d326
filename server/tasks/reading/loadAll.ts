import { progressOf, type AnswerCount } from '../../checklists/responses.ts'
import type { Database } from '../../core/data/database.ts'
import { isAdmin } from '../../core/org/rights.ts'
import type { AttachmentRow } from '../../entries/files/attachments.ts'
import { mayEditContent } from '../../entries/templates/rights.ts'
import { nodeLabels } from '../categories.ts'
import { builtInLists } from '../taskLists.ts'
import { toolOf } from './actionBoxes.ts'
import { loadRooms } from './rooms.ts'
import { optionsOf, taskRef, recipientsOf, type OccurrenceRow, type HistoryRow } from '../rows.ts'

/** Loads the number of items and the progress of the checklists of these tasks. */
export function loadProgress(db: Database, occurrences: OccurrenceRow[]) {
  const questCounts = db.all<{ ID: number; questCount: number }>(
    'SELECT ID, questCount FROM checklists WHERE ID IN (SELECT value FROM json_each(?))',
    JSON.stringify(occurrences.map(occurrence => occurrence.checklistID)),
  )
  const withChecklist = occurrences.filter(({ checklistID }) => checklistID)
  const bySeparation = Map.groupBy(withChecklist, occurrence => optionsOf(occurrence).finishType === 'all')
  const answerCounts = new Map<string, AnswerCount[]>()
  // If every recipient has a checklist of their own, all answers to an item count, otherwise only the first one.
  for (const [isSeparate, group] of bySeparation) {
    for (const [key, counts] of progressOf(db, 'task', group.map(taskRef), isSeparate)) answerCounts.set(key, counts)
  }
  return {
    questCounts: new Map(questCounts.map(({ ID, questCount }) => [ID, questCount])),
    answerCounts,
  }
}

/** Loads everything that is needed to show these tasks, with a few queries for all of them. */
export function loadAll(db: Database, userID: number, occurrences: OccurrenceRow[]) {
  const eventIDs = occurrences.map(occurrence => occurrence.eventID)
  const eventIDsJson = JSON.stringify(eventIDs)
  const locationIDs = occurrences.map(({ locationID }) => locationID).filter(ID => ID !== null)
  const categoryIDs = occurrences.map(({ categoryID }) => categoryID).filter(ID => ID !== null)
  const quorlIDs = [...new Set(occurrences.map(occurrence => occurrence.quorlID))]
  const groupByEvent = <Row extends { eventID: number }>(rows: Row[]) => Map.groupBy(rows, row => row.eventID)
  const tools = new Map<string, ReturnType<typeof toolOf>>()
  return {
    /** Whether the user is an administrator of each hotel. */
    admins: new Map(quorlIDs.map(quorlID => [quorlID, isAdmin(db, userID, quorlID)])),
    editsTemplate: ({ taskID }: OccurrenceRow) => mayEditContent(db, userID, 'task', taskID),
    actionFields(occurrence: OccurrenceRow) {
      if (builtInLists.includes(occurrence.list)) return undefined
      const key = `${occurrence.quorlID} ${occurrence.type}`
      if (!tools.has(key)) tools.set(key, toolOf(db, userID, occurrence))
      return tools.get(key)?.actionFields
    },
    /** The names of types and locations. */
    names: nodeLabels(db, [...categoryIDs, ...locationIDs]),
    rooms: loadRooms(db, userID, quorlIDs, locationIDs),
    ...loadProgress(db, occurrences),
    recipients: groupByEvent(recipientsOf(db, eventIDs)),
    history: groupByEvent(
      db.all<HistoryRow>(
        `SELECT ID, eventID, userID, createrID, action, state, result, fields, createTime
         FROM taskHistory WHERE eventID IN (SELECT value FROM json_each(?)) ORDER BY ID`,
        eventIDsJson,
      ),
    ),
    dispatchers: groupByEvent(
      db.all<{ eventID: number; userID: number }>(
        'SELECT eventID, userID FROM taskDispatchers WHERE eventID IN (SELECT value FROM json_each(?))',
        eventIDsJson,
      ),
    ),
    readers: groupByEvent(
      db.all<OccurrenceReaderRow>(
        `SELECT eventID, userID, isObserver, isIgnorer
         FROM taskDays CROSS JOIN entryReaders ON kind = 'task' AND entryID = taskID AND entryReaders.dayID = taskDays.dayID
         WHERE eventID IN (SELECT value FROM json_each(?)) AND (isObserver OR isIgnorer)`,
        eventIDsJson,
      ),
    ),
    comments: new Map(
      db
        .all<{ eventID: number; count: number }>(
          `SELECT eventID, count(*) AS count
           FROM taskDays
             CROSS JOIN commentThreads ON kind = 'task' AND entryID = taskID AND commentThreads.dayID = taskDays.dayID
             CROSS JOIN comments ON threadID = commentThreads.ID
           WHERE eventID IN (SELECT value FROM json_each(?)) GROUP BY eventID`,
          eventIDsJson,
        )
        .map(({ eventID, count }) => [eventID, count]),
    ),
    files: groupByEvent(
      db.all<AttachmentRow & { eventID: number; part: string }>(
        // Leaves out linked entries, which only the task's own page shows.
        `SELECT eventID, part, attachments.ID, poolID, role, mimeType, title, file, hash, link, hidden, meta
         FROM taskDays
           CROSS JOIN attachmentPools ON kind = 'task' AND entryID = taskID AND attachmentPools.dayID = taskDays.dayID
             AND (part = '' OR part GLOB 'result/*')
           JOIN attachments ON poolID = attachmentPools.ID
         WHERE eventID IN (SELECT value FROM json_each(?)) ORDER BY attachments.ID`,
        eventIDsJson,
      ),
    ),
  }
}

export type Loaded = ReturnType<typeof loadAll>

export interface OccurrenceReaderRow {
  eventID: number
  userID: number
  isObserver: 0 | 1
  isIgnorer: 0 | 1
}
