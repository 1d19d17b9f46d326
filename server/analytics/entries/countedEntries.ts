import type { SQLInputValue } from 'node:sqlite'
import type { Database } from '../../core/data/database.ts'
import type { Span } from '../figure.ts'
import { hotelDays, morningOf, withClocks } from './hotelDays.ts'

// What figures count. Private entries are among them; templates and drafts stand in a list of their own, and in none of
// those that are asked for. Of a series each day counts, where somebody wanted that.
//
// - An entry comes up when it is written; a day of a series on its own morning, however early it was planned.
// - It is done since its state became "done". One that was opened again is not, until it is done anew: then it counts on
//   that later day, and no more on the earlier one.
// - Its resolution time goes from the one to the other.

const series = "SELECT ID FROM tasks WHERE repeatType != 'noRepeat'"
const isAskedFor = (table: string) =>
  `${table}.quorlID IN (SELECT value FROM json_each($quorls)) AND ${table}.list IN (SELECT value FROM json_each($lists))`

const columns = (begins: string) => `
  taskDays.quorlID, taskDays.list, taskDays.eventID, taskDays.versionID, taskDays.createrID, taskDays.priority,
  taskDays.locationID, taskDays.categoryID, taskDays.state, taskDays.isDone, taskDays.stateTime, ${begins} AS begins`
const ownMorning = `max(taskDays.createTime, ${morningOf('taskDays.planned')})`

/** SQL for the entries that came up in the days. */
export const cameUp = `(
  SELECT ${columns('taskDays.createTime')} FROM taskDays
  WHERE ${isAskedFor('taskDays')} AND createTime >= $start AND createTime < $end AND taskID NOT IN (${series})
  UNION ALL
  SELECT ${columns(ownMorning)} FROM tasks JOIN taskDays ON taskID = tasks.ID
  WHERE repeatType != 'noRepeat' AND includeInAnalytics = 1 AND ${isAskedFor('tasks')} AND planned BETWEEN $first AND $last)`

/** SQL for those that were done in them. */
export const wereDone = `(
  SELECT ${columns(`iif(taskID IN (${series}), ${ownMorning}, taskDays.createTime)`)} FROM taskDays INDEXED BY daysThatWereDone
  WHERE ${isAskedFor('taskDays')} AND isDone = 1 AND stateTime >= $start AND stateTime < $end
    AND taskID NOT IN (${series} AND includeInAnalytics = 0))`

/** SQL for what is done by now of those that came up in them. */
export const doneSince = `${cameUp} WHERE isDone = 1`

/** SQL for the seconds that an entry took. */
export const resolutionTime = 'max(0, stateTime - begins)'

export interface Asked {
  quorlIDs: number[]
  /** The words of the lists in which the entries stand. */
  lists: string[]
  span: Span
}

/** Asks for entries, once for all hotels whose clocks go alike. */
export const countEntries = <Row>(
  db: Database,
  { quorlIDs, lists, span }: Asked,
  select: string,
  values: Record<string, SQLInputValue> = {},
): Row[] =>
  hotelDays(db, quorlIDs, span).flatMap(days =>
    db.find<Row>(`${withClocks} ${select}`, { ...days, lists: JSON.stringify(lists), ...values }),
  )
