import type { Day } from '../../../api/time/days.ts'
import { nextTurn } from '../../core/aside/nextTurn.ts'
import type { Database } from '../../core/data/database.ts'
import type { Span } from '../figure.ts'
import { countDay, roomCounts } from './countDay.ts'
import type { Kind } from './jobs.ts'
import { reasons, sums } from './schema.ts'

/** By hotel or by person, what each column comes to. Labels have columns of their own. */
export type ColumnSums = Map<number, Record<string, number>>

export const columnOfLabel = (labelID: number) => `label${labelID}`

/** Columns that are mostly asked for together. So there are few queries, whatever somebody asks. */
const groups = [...Map.groupBy(sums, name => /^(clean|inspect|accuracy)/.exec(name)?.[0]).values()]

const added = (columns: readonly string[]) => columns.map(name => `sum(${name}) AS ${name}`).join()

/** Today, and what has only just become yesterday: they are counted as they stand. */
const runningDays = (db: Database, quorlIDs: number[], { first, last }: Span) =>
  db.all<{ quorlID: number; day: Day }>(
    `SELECT quorlID, day FROM quorlDays
     WHERE quorlID IN (SELECT value FROM json_each(?)) AND day BETWEEN ? AND ? AND checkins IS NULL AND rooms IS NULL`,
    JSON.stringify(quorlIDs),
    first,
    last,
  )

/** What the days came to in these hotels, or for the people of one. */
export async function readSums(
  db: Database,
  by: 'quorlID' | 'userID',
  columns: Set<string>,
  quorlIDs: number[],
  { first, last }: Span,
): Promise<ColumnSums> {
  const all: ColumnSums = new Map()
  const asked = [JSON.stringify(quorlIDs), first, last] as const
  const isAsked = (name: string) => columns.has(name)
  const isKept = (name: string) => isAsked(name) || name === 'countedDays'
  const who = by === 'quorlID' ? 'userID = 0' : 'userID > 0'
  const isWanted = (userID: number) => (by === 'quorlID') === (userID === 0)
  const where = 'quorlID IN (SELECT value FROM json_each(?)) AND day BETWEEN ? AND ?'
  function add(ID: number, own: Record<string, number | null>) {
    const known = all.get(ID) ?? {}
    for (const [name, value] of Object.entries(own)) {
      if (value !== null && isKept(name)) known[name] = (known[name] ?? 0) + value
    }
    all.set(ID, known)
  }
  type Row = { ID: number } & Record<string, number | null>
  const addRows = (rows: Row[]) => rows.forEach(({ ID, ...own }) => add(ID, own))

  if (by === 'quorlID' && roomCounts.some(isAsked)) {
    addRows(
      db.all(
        `SELECT quorlID AS ID, count(*) AS countedDays, ${added(roomCounts)}
         FROM quorlDays WHERE ${where} AND rooms IS NOT NULL GROUP BY quorlID`,
        ...asked,
      ),
    )
  }
  for (const group of groups.filter(names => names.some(isAsked))) {
    addRows(
      db.all(`SELECT ${by} AS ID, ${added(group)} FROM workSums WHERE ${who} AND ${where} GROUP BY ${by}`, ...asked),
    )
    await nextTurn()
  }
  if ([...columns].some(name => name.startsWith('label'))) {
    const rows = db.all<{ ID: number; labelID: number; credits: number }>(
      `SELECT ${by} AS ID, labelID, sum(credits) AS credits FROM labelSums
       WHERE ${who} AND ${where} GROUP BY ${by}, labelID`,
      ...asked,
    )
    for (const { ID, labelID, credits } of rows) add(ID, { [columnOfLabel(labelID)]: credits })
  }

  for (const { quorlID, day } of runningDays(db, quorlIDs, { first, last })) {
    const { rooms, people, labels } = countDay(db, quorlID, day)
    if (by === 'quorlID') add(quorlID, { ...rooms, countedDays: 1 })
    for (const [userID, own] of people) if (isWanted(userID)) add(userID || quorlID, own)
    for (const [userID, own] of labels) {
      if (isWanted(userID)) own.forEach((credits, ID) => add(userID || quorlID, { [columnOfLabel(ID)]: credits }))
    }
    await nextTurn()
  }
  // A hotel has its rooms on days that nobody counted, too: else an average would tell of a much smaller one.
  for (const own of all.values()) {
    if (own.rooms !== undefined) own.rooms *= (last - first + 1) / own.countedDays!
  }
  return all
}

/** How long people were at it on each day of a hotel. */
export function secondsByDay(db: Database, kind: Kind, quorlID: number, { first, last }: Span) {
  const columns = reasons.map(reason => `${kind}Seconds${reason}` as const)
  const days = db.all<{ day: Day; seconds: number }>(
    `SELECT day, ${columns.join(' + ')} AS seconds FROM workSums
     WHERE quorlID = ? AND userID = 0 AND day BETWEEN ? AND ? ORDER BY day`,
    quorlID,
    first,
    last,
  )
  const running = runningDays(db, [quorlID], { first, last }).map(({ day }) => {
    const own = countDay(db, quorlID, day).people.get(0)!
    return { day, seconds: columns.reduce((sum, name) => sum + own[name], 0) }
  })
  return [...days, ...running]
}
