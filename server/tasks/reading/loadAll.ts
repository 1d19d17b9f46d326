import { progressOf } from '../../checklists/responses.ts'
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
  const withList = occurrences.filter(({ checklistID }) => checklistID)
  const answerCounts = [...Map.groupBy(withList, occurrence => optionsOf(occurrence).finishType === 'all')].flatMap(
    ([isOfEach, group]) => [...progressOf(db, 'task', group.map(taskRef), isOfEach)],
  )
  return {
    questCounts: new Map(questCounts.map(({ ID, questCount }) => [ID, questCount])),
    answerCounts: new Map(answerCounts),
  }
}

/** Loads everything that is needed to show these tasks, with a few queries for all of them. */
export function loadAll(db: Database, userID: number, occurrences: OccurrenceRow[]) {
  const eventIDs = occurrences.map(occurrence => occurrence.eventID)
  const events = JSON.stringify(eventIDs)
  const nodes = occurrences.flatMap(occurrence => [occurrence.categoryID ?? 0, occurrence.locationID ?? 0])
  const groupByEvent = <Row extends { eventID: number }>(rows: Row[]) => Map.groupBy(rows, row => row.eventID)
  const admins = new Map(
    [...new Set(occurrences.map(occurrence => occurrence.quorlID))].map(quorlID => [
      quorlID,
      isAdmin(db, userID, quorlID),
    ]),
  )

  const tools = new Map<string, ReturnType<typeof toolOf>>()
  return {
    admins,
    editsTemplate: ({ taskID }: OccurrenceRow) => mayEditContent(db, userID, 'task', taskID),
    actionFields(occurrence: OccurrenceRow) {
      if (builtInLists.includes(occurrence.list)) return undefined
      const key = `${occurrence.quorlID} ${occurrence.type}`
      if (!tools.has(key)) tools.set(key, toolOf(db, userID, occurrence))
      return tools.get(key)?.actionFields
    },
    names: nodeLabels(db, nodes),
    rooms: loadRooms(
      db,
      userID,
      [...admins.keys()],
      occurrences.flatMap(occurrence => occurrence.locationID ?? []),
    ),
    ...loadProgress(db, occurrences),
    recipients: groupByEvent(recipientsOf(db, eventIDs)),
    history: groupByEvent(
      db.all<HistoryRow>(
        `SELECT ID, eventID, userID, createrID, action, state, result, fields, createTime
         FROM taskHistory WHERE eventID IN (SELECT value FROM json_each(?)) ORDER BY ID`,
        events,
      ),
    ),
    dispatchers: groupByEvent(
      db.all<{ eventID: number; userID: number }>(
        'SELECT eventID, userID FROM taskDispatchers WHERE eventID IN (SELECT value FROM json_each(?))',
        events,
      ),
    ),
    readers: groupByEvent(
      db.all<OccurrenceReaderRow>(
        `SELECT eventID, userID, isObserver, isIgnorer
         FROM taskDays CROSS JOIN entryReaders ON kind = 'task' AND entryID = taskID AND entryReaders.dayID = taskDays.dayID
         WHERE eventID IN (SELECT value FROM json_each(?)) AND (isObserver OR isIgnorer)`,
        events,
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
          events,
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
        events,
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
