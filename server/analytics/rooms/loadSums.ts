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
const groups = [...Map.groupBy(sums, name => /^(clean|inspect|accuracy)/.exec(name)?.[0]).values()]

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

/** Returns the sums of these days for each hotel, or for each user of a single hotel. */
export async function loadSums(
  db: Database,
  by: 'quorlID' | 'userID',
  columns: Set<string>,
  quorlIDs: number[],
  { first, last }: DayRange,
): Promise<ColumnSums> {
  const all: ColumnSums = new Map()
  const rangeParams = [JSON.stringify(quorlIDs), first, last] as const
  const isAsked = (name: string) => columns.has(name)
  const isIncluded = (name: string) => isAsked(name) || name === 'countedDays'
  const userSql = by === 'quorlID' ? 'userID = 0' : 'userID > 0'
  const isWanted = (userID: number) => (by === 'quorlID') === (userID === 0)
  const whereSql = 'quorlID IN (SELECT value FROM json_each(?)) AND day BETWEEN ? AND ?'
  function add(ID: number, addend: Record<string, number | null>) {
    const sumsOfID = all.get(ID) ?? {}
    for (const [name, value] of Object.entries(addend)) {
      if (value !== null && isIncluded(name)) sumsOfID[name] = (sumsOfID[name] ?? 0) + value
    }
    all.set(ID, sumsOfID)
  }
  type Row = { ID: number } & Record<string, number | null>
  const addRows = (rows: Row[]) => rows.forEach(({ ID, ...own }) => add(ID, own))

  if (by === 'quorlID' && roomCounts.some(isAsked)) {
    addRows(
      db.all(
        `SELECT quorlID AS ID, count(*) AS countedDays, ${sumColumnsSql(roomCounts)}
         FROM quorlDays WHERE ${whereSql} AND rooms IS NOT NULL GROUP BY quorlID`,
        ...rangeParams,
      ),
    )
  }
  for (const group of groups.filter(names => names.some(isAsked))) {
    addRows(
      db.all(
        `SELECT ${by} AS ID, ${sumColumnsSql(group)} FROM workSums WHERE ${userSql} AND ${whereSql} GROUP BY ${by}`,
        ...rangeParams,
      ),
    )
    await yieldToEventLoop()
  }
  if ([...columns].some(name => name.startsWith('label'))) {
    const rows = db.all<{ ID: number; labelID: number; credits: number }>(
      `SELECT ${by} AS ID, labelID, sum(credits) AS credits FROM labelSums
       WHERE ${userSql} AND ${whereSql} GROUP BY ${by}, labelID`,
      ...rangeParams,
    )
    for (const { ID, labelID, credits } of rows) add(ID, { [columnOfLabel(labelID)]: credits })
  }

  for (const { quorlID, day } of unsummedDays(db, quorlIDs, { first, last })) {
    const { rooms, people, labels } = countDay(db, quorlID, day)
    if (by === 'quorlID') add(quorlID, { ...rooms, countedDays: 1 })
    for (const [userID, own] of people) if (isWanted(userID)) add(userID || quorlID, own)
    for (const [userID, own] of labels) {
      if (isWanted(userID)) own.forEach((credits, ID) => add(userID || quorlID, { [columnOfLabel(ID)]: credits }))
    }
    await yieldToEventLoop()
  }
  // Rooms weren't counted on every day of the period. Extrapolate the total, so that the hotel doesn't seem smaller
  // than it is.
  for (const total of all.values()) {
    if (total.rooms !== undefined) total.rooms *= (last - first + 1) / total.countedDays!
  }
  return all
}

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
  const running = unsummedDays(db, [quorlID], { first, last }).map(({ day }) => {
    const own = countDay(db, quorlID, day).people.get(0)!
    return { day, seconds: columns.reduce((sum, name) => sum + own[name], 0) }
  })
  return [...days, ...running]
}
