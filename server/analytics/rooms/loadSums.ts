import type { Day } from '../../../api/time/days.ts'
import { yieldToEventLoop } from '../../core/concurrency/yieldToEventLoop.ts'
import type { Database } from '../../core/data/database.ts'
import type { DayRange } from '../metric.ts'
import { countDay, roomCounts } from './countDay.ts'
import type { Kind } from './jobs.ts'
import { reasons, sums } from './schema.ts'

/** The sums of columns, by the ID of the hotel or user. Each label has its own column. */
export type ColumnSums = Map<number, Record<string, number>>

export const columnOfLabel = (labelID: number) => `label${labelID}`

/** Columns that are mostly requested together, so that any request needs few queries. */
const columnGroups = [...Map.groupBy(sums, name => /^(clean|inspect|accuracy)/.exec(name)?.[0]).values()]

const sumColumnsSql = (columns: readonly string[]) => columns.map(name => `sum(${name}) AS ${name}`).join()

/**
 * Returns the days that aren't summed up yet, so that they are calculated on request: today, and at first also
 * yesterday. For an older day that has changed, the previous sums are used until it is summed up again.
 */
const unsummedDays = (db: Database, quorlIDs: number[], { first, last }: DayRange) =>
  db.all<{ quorlID: number; day: Day }>(
    `SELECT quorlID, day FROM quorlDays
     WHERE quorlID IN (SELECT value FROM json_each(?)) AND day BETWEEN ? AND ? AND checkins IS NULL AND rooms IS NULL`,
    JSON.stringify(quorlIDs),
    first,
    last,
  )

type Row = { ID: number } & Record<string, number | null>

/** Returns the sums of these days for each hotel, or for each user of a single hotel. */
export async function loadSums(
  db: Database,
  by: 'quorlID' | 'userID',
  columns: Set<string>,
  quorlIDs: number[],
  { first, last }: DayRange,
): Promise<ColumnSums> {
  const sumsByID: ColumnSums = new Map()
  const isRequested = (name: string) => columns.has(name)
  function add(ID: number, values: Record<string, number | null>) {
    const sumsOfID = sumsByID.get(ID) ?? {}
    for (const [name, value] of Object.entries(values)) {
      const isNeeded = isRequested(name) || name === 'countedDays'
      if (value !== null && isNeeded) sumsOfID[name] = (sumsOfID[name] ?? 0) + value
    }
    sumsByID.set(ID, sumsOfID)
  }

  const rangeParams = [JSON.stringify(quorlIDs), first, last] as const
  const rangeSql = 'quorlID IN (SELECT value FROM json_each(?)) AND day BETWEEN ? AND ?'
  // The user ID 0 stands for the whole hotel.
  const userSql = by === 'quorlID' ? 'userID = 0' : 'userID > 0'

  if (by === 'quorlID' && roomCounts.some(isRequested)) {
    const rows = db.all<Row>(
      `SELECT quorlID AS ID, count(*) AS countedDays, ${sumColumnsSql(roomCounts)}
       FROM quorlDays WHERE ${rangeSql} AND rooms IS NOT NULL GROUP BY quorlID`,
      ...rangeParams,
    )
    for (const { ID, ...counts } of rows) add(ID, counts)
  }
  for (const group of columnGroups) {
    if (!group.some(isRequested)) continue
    const rows = db.all<Row>(
      `SELECT ${by} AS ID, ${sumColumnsSql(group)} FROM workSums WHERE ${userSql} AND ${rangeSql} GROUP BY ${by}`,
      ...rangeParams,
    )
    for (const { ID, ...workSums } of rows) add(ID, workSums)
    await yieldToEventLoop()
  }
  if ([...columns].some(name => name.startsWith('label'))) {
    const rows = db.all<{ ID: number; labelID: number; credits: number }>(
      `SELECT ${by} AS ID, labelID, sum(credits) AS credits FROM labelSums
       WHERE ${userSql} AND ${rangeSql} GROUP BY ${by}, labelID`,
      ...rangeParams,
    )
    for (const { ID, labelID, credits } of rows) add(ID, { [columnOfLabel(labelID)]: credits })
  }

  for (const { quorlID, day } of unsummedDays(db, quorlIDs, { first, last })) {
    const { rooms, people, labels } = countDay(db, quorlID, day)
    if (by === 'quorlID') {
      add(quorlID, { ...rooms, countedDays: 1 })
      add(quorlID, people.get(0)!)
      add(quorlID, columnsOfLabels(labels.get(0)))
    } else {
      people.delete(0)
      for (const [userID, workSums] of people) {
        add(userID, workSums)
        add(userID, columnsOfLabels(labels.get(userID)))
      }
    }
    await yieldToEventLoop()
  }

  // Rooms weren't counted on every day of the period. Extrapolate the total, so that the hotel doesn't seem smaller
  // than it is.
  for (const total of sumsByID.values()) {
    if (total.rooms !== undefined) total.rooms *= (last - first + 1) / total.countedDays!
  }
  return sumsByID
}

/** Returns the credits of labels by the names of their columns. */
const columnsOfLabels = (credits = new Map<number, number>()): Record<string, number> =>
  Object.fromEntries([...credits].map(([labelID, value]) => [columnOfLabel(labelID), value]))

/** Returns how long users cleaned or inspected on each day. */
export function secondsByDay(db: Database, kind: Kind, quorlID: number, { first, last }: DayRange) {
  const columns = reasons.map(reason => `${kind}Seconds${reason}` as const)
  const days = db.all<{ day: Day; seconds: number }>(
    `SELECT day, ${columns.join(' + ')} AS seconds FROM workSums
     WHERE quorlID = ? AND userID = 0 AND day BETWEEN ? AND ? ORDER BY day`,
    quorlID,
    first,
    last,
  )
  const daysInProgress = unsummedDays(db, [quorlID], { first, last }).map(({ day }) => {
    const hotelSums = countDay(db, quorlID, day).people.get(0)!
    return { day, seconds: columns.reduce((sum, name) => sum + hotelSums[name], 0) }
  })
  return [...days, ...daysInProgress]
}
