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

const tables = ['taskVersions', 'tasks', 'taskDays', 'taskRecipients', 'taskHistory'] as const
const batchSize = 10_000

/** Returns the rows of a task, one for each table. Only completed tasks have a history. */
function rowsOf(entry: PlainEntry, versionID: number, taskID: number, eventID: number): Row[] {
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
  return [
    { ID: versionID, title, text, ...extra, checklistID, options, ...common },
    { ID: taskID, quorlID, list, versionID },
    { eventID, taskID, dayID, versionID, deadline, state, stateTime: since, quorlID, list, ...common },
    { eventID, userID, state, since },
    ...(state === 'done' ? [{ eventID, userID, createrID: userID, action: 'do', state, createTime: since }] : []),
  ]
}

/** Inserts many tasks in little time. */
export function insertEntries(db: Database, count: number, entryAt: (at: number) => PlainEntry) {
  const [version, task, event] = tables
    .slice(0, 3)
    .map(
      table => db.get<{ last: number }>('SELECT seq AS last FROM sqlite_sequence WHERE name = ?', table)?.last ?? 0,
    ) as [number, number, number]
  withoutIndexes(db, [...tables], () => {
    for (let start = 0; start < count; start += batchSize) {
      const rows = Array.from({ length: Math.min(batchSize, count - start) }, (_, index) => {
        const at = start + index
        return rowsOf(entryAt(at), version + at + 1, task + at + 1, event + at + 1)
      })
      tables.forEach((table, at) =>
        insertAll(
          db,
          table,
          rows.flatMap(row => row.slice(at, at + 1)),
        ),
      )
    }
  })
}
