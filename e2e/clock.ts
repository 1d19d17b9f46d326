// Whoever loads this lives at the moment at which all tests begin, and time goes on from there.
import { DatabaseSync } from 'node:sqlite'

// The demo's first hotel lives by it.
process.env.TZ = 'Europe/London'

/** On a Wednesday morning all are at work. */
const { MOMENT = '2026-11-18T10:00' } = process.env

/** How many seconds the tests are ahead of the machine: what one process begins, the next ones share. */
process.env.AHEAD ??= String(Math.ceil((Date.parse(MOMENT) - Date.now()) / 1000))
export const ahead = Number(process.env.AHEAD)

/** Moves `Date` alone, so that nobody waits longer or shorter. Pages run it, too, and know only what stands in it. */
export function moveDate(seconds: number) {
  const { now } = Date
  Date.now = () => now() + seconds * 1000
  globalThis.Date = new Proxy(Date, {
    construct: (date, values) => Reflect.construct(date, values.length ? values : [date.now()]),
  })
}

moveDate(ahead)

/** Connections that have been told the time. */
const told = new WeakSet<DatabaseSync>()
const { now } = Date

function tell(database: DatabaseSync) {
  if (!told.has(database)) database.function('unixepoch', () => BigInt(Math.floor(now() / 1000)))
  told.add(database)
  return database
}

const { exec, prepare } = DatabaseSync.prototype
Object.assign(DatabaseSync.prototype, {
  exec(this: DatabaseSync, sql: string) {
    exec.call(tell(this), sql)
  },
  prepare(this: DatabaseSync, sql: string) {
    return prepare.call(tell(this), sql)
  },
})
