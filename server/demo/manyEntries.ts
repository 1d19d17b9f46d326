import type { SQLInputValue } from 'node:sqlite'
import type { Database } from '../core/data/database.ts'
import { insertAll, withoutIndexes, type Row } from './bulk.ts'

/** A past task, with only those fields that lists and analytics need. */
export interface PlainEntry {
  quorlID: number
  list: string
  type: string
  title: string
  text: string
  createrID: number
  createTime: number
  recipientID: number
  state: 'done' | 'inProcess' | 'inProgress'
  /** The time of the last change of `state`. */
  since: number
  /** Unix seconds, or 0 without a deadline. */
  deadline: number
  dayID: number
  priority: number
  isPublic: 0 | 1
  categoryID: number | null
  locationID: number | null
  catExtra?: string
  locExtra?: string
  checklistID: number | null
}

const defaultOptions = {
  finishType: 'one',
  needsAcception: false,
  needsEvaluation: false,
  needsResult: false,
  recipientEdit: false,
  privateResult: false,
  tags: [],
  observers: {},
  notificationConfig: {},
  reminder: {},
}

const tables: Table[] = ['taskVersions', 'tasks', 'taskDays', 'taskRecipients', 'taskHistory']
const batchSize = 10_000

type Table = 'taskVersions' | 'tasks' | 'taskDays' | 'taskRecipients' | 'taskHistory'

/** Returns the row of a task in each table. Only completed tasks have a history. */
function rowsOf(entry: PlainEntry, versionID: number, taskID: number, eventID: number): Record<Table, Row | undefined> {
  const { quorlID, list, title, text, recipientID: userID, state, since, deadline, dayID, checklistID } = entry
  const { type, createrID, createTime, priority, isPublic, categoryID, locationID } = entry
  const common: Record<string, SQLInputValue> = {
    type,
    createrID,
    createTime,
    priority,
    isPublic,
    categoryID,
    locationID,
  }
  const extra = { catExtra: entry.catExtra ?? '', locExtra: entry.locExtra ?? '' }
  const options = JSON.stringify({ ...defaultOptions, recipients: { user: [userID], group: [] } })
  const completion = { eventID, userID, createrID: userID, action: 'do', state, createTime: since }
  return {
    taskVersions: { ID: versionID, title, text, ...extra, checklistID, options, ...common },
    tasks: { ID: taskID, quorlID, list, versionID },
    taskDays: { eventID, taskID, dayID, versionID, deadline, state, stateTime: since, quorlID, list, ...common },
    taskRecipients: { eventID, userID, state, since },
    taskHistory: state === 'done' ? completion : undefined,
  }
}

/** Returns the last ID that was used in this table, even if the row is deleted. */
const lastIDOf = (db: Database, table: Table) =>
  db.get<{ last: number }>('SELECT seq AS last FROM sqlite_sequence WHERE name = ?', table)?.last ?? 0

/** Inserts many tasks in little time. */
export function insertEntries(db: Database, count: number, entryAt: (index: number) => PlainEntry) {
  const nextVersionID = lastIDOf(db, 'taskVersions') + 1
  const nextTaskID = lastIDOf(db, 'tasks') + 1
  const nextEventID = lastIDOf(db, 'taskDays') + 1
  withoutIndexes(db, [...tables], () => {
    for (let start = 0; start < count; start += batchSize) {
      const batch: Record<Table, Row | undefined>[] = []
      for (let index = start; index < Math.min(start + batchSize, count); index++) {
        batch.push(rowsOf(entryAt(index), nextVersionID + index, nextTaskID + index, nextEventID + index))
      }
      for (const table of tables) {
        const rows = batch.map(entryRows => entryRows[table]).filter(row => row !== undefined)
        insertAll(db, table, rows)
      }
    }
  })
}
