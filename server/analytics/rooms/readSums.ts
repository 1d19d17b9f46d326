import { setImmediate } from 'node:timers/promises'
import type { Day } from '../../../api/days.ts'
import type { Database } from '../../core/data/database.ts'
import type { Span } from '../figure.ts'
import { countDay, roomCounts } from './countDay.ts'
import { sums } from './schema.ts'

/** By hotel or by person, what each column comes to. Labels have columns of their own. */
export type ColumnSums = Map<number, Record<string, number | null>>

export const columnOfLabel = (labelID: number) => `label${labelID}`

/** Columns that are mostly asked for together. So there are few queries, whatever somebody asks. */
const groups = [...Map.groupBy(sums, name => /^(clean|inspect|accuracy)/.exec(name)?.[0]).values()]

const added = (columns: readonly string[]) => columns.map(name => `sum(${name}) AS ${name}`).join()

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
  const who = by === 'quorlID' ? 'userID = 0' : 'userID > 0'
  const where = 'quorlID IN (SELECT value FROM json_each(?)) AND day BETWEEN ? AND ?'
  function add(ID: number, own: Record<string, number | null>) {
    const known = all.get(ID) ?? {}
    for (const [name, value] of Object.entries(own)) {
      if (value !== null && isAsked(name)) known[name] = (known[name] ?? 0) + value
    }
    all.set(ID, known)
  }
  type Row = { ID: number } & Record<string, number | null>
  const addRows = (rows: Row[]) => rows.forEach(({ ID, ...own }) => add(ID, own))

  if (by === 'quorlID' && roomCounts.some(isAsked)) {
    addRows(
      db.all(
        `SELECT quorlID AS ID, ${added(roomCounts)} FROM quorlDays WHERE ${where} AND rooms IS NOT NULL GROUP BY quorlID`,
        ...asked,
      ),
    )
  }
  for (const group of groups.filter(names => names.some(isAsked))) {
    addRows(
      db.all(`SELECT ${by} AS ID, ${added(group)} FROM workSums WHERE ${who} AND ${where} GROUP BY ${by}`, ...asked),
    )
    await setImmediate()
  }
  if ([...columns].some(name => name.startsWith('label'))) {
    const rows = db.all<{ ID: number; labelID: number; credits: number }>(
      `SELECT ${by} AS ID, labelID, sum(credits) AS credits FROM labelSums
       WHERE ${who} AND ${where} GROUP BY ${by}, labelID`,
      ...asked,
    )
    for (const { ID, labelID, credits } of rows) add(ID, { [columnOfLabel(labelID)]: credits })
  }

  // Today, and what has only just become yesterday, is counted as it stands.
  const running = db.all<{ quorlID: number; day: Day }>(
    `SELECT quorlID, day FROM quorlDays WHERE ${where} AND checkins IS NULL AND rooms IS NULL`,
    ...asked,
  )
  for (const { quorlID, day } of running) {
    const { rooms, people, labels } = countDay(db, quorlID, day)
    if (by === 'quorlID') add(quorlID, rooms)
    for (const [userID, own] of people) if ((by === 'quorlID') === (userID === 0)) add(userID || quorlID, own)
    for (const [userID, own] of labels) {
      if ((by === 'quorlID') !== (userID === 0)) continue
      for (const [labelID, credits] of own) add(userID || quorlID, { [columnOfLabel(labelID)]: credits })
    }
    await setImmediate()
  }
  return all
}
