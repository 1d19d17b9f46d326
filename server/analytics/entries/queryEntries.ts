import type { SQLInputValue } from 'node:sqlite'
import type { Database } from '../../core/data/database.ts'
import type { DayRange } from '../metric.ts'
import { daysByTimeZone, dayStartSql, withClocksSql } from './daysByTimeZone.ts'

// How metrics count entries. Private ones are included. Templates and drafts aren't, since they are in lists of their
// own. The occurrences of a repeating task count if its author included it in analytics.
//
// - An entry is created when it is written, but an occurrence on the morning of its day, however early it was planned.
// - It is done when its state becomes "done". If it is reopened, only its next completion counts.
// - Its resolution time is the time between the two.

const seriesSql = "SELECT ID FROM tasks WHERE repeatType != 'noRepeat'"
const isSelectedSql = (table: string) =>
  `${table}.quorlID IN (SELECT value FROM json_each($quorls)) AND ${table}.list IN (SELECT value FROM json_each($lists))`

const columnsSql = (begins: string) => `
  taskDays.quorlID, taskDays.list, taskDays.eventID, taskDays.versionID, taskDays.createrID, taskDays.priority,
  taskDays.locationID, taskDays.categoryID, taskDays.state, taskDays.isDone, taskDays.stateTime, ${begins} AS begins`
const occurrenceStartSql = `max(taskDays.createTime, ${dayStartSql('taskDays.planned')})`

/** SQL for the entries that were created in the period. */
export const createdSql = `(
  SELECT ${columnsSql('taskDays.createTime')} FROM taskDays
  WHERE ${isSelectedSql('taskDays')} AND createTime >= $start AND createTime < $end AND taskID NOT IN (${seriesSql})
  UNION ALL
  SELECT ${columnsSql(occurrenceStartSql)} FROM tasks JOIN taskDays ON taskID = tasks.ID
  WHERE repeatType != 'noRepeat' AND includeInAnalytics = 1 AND ${isSelectedSql('tasks')} AND planned BETWEEN $first AND $last)`

/** SQL for the entries that were done in the period. */
export const doneSql = `(
  SELECT ${columnsSql(`iif(taskID IN (${seriesSql}), ${occurrenceStartSql}, taskDays.createTime)`)} FROM taskDays INDEXED BY daysThatWereDone
  WHERE ${isSelectedSql('taskDays')} AND isDone = 1 AND stateTime >= $start AND stateTime < $end
    AND taskID NOT IN (${seriesSql} AND includeInAnalytics = 0))`

/** SQL for the entries that were created in the period and are done by now. */
export const createdAndDoneSql = `${createdSql} WHERE isDone = 1`

/** SQL for the resolution time in seconds. */
export const resolutionSecondsSql = 'max(0, stateTime - begins)'

export interface EntrySelection {
  quorlIDs: number[]
  /** Names of the lists that contain the entries. */
  lists: string[]
  span: DayRange
}

/** Runs a query on entries, once for all hotels in the same time zone. */
export const queryEntries = <Row>(
  db: Database,
  { quorlIDs, lists, span }: EntrySelection,
  select: string,
  values: Record<string, SQLInputValue> = {},
): Row[] =>
  daysByTimeZone(db, quorlIDs, span).flatMap(days =>
    db.find<Row>(`${withClocksSql} ${select}`, { ...days, lists: JSON.stringify(lists), ...values }),
  )
