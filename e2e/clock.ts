// Importing this file sets the clock to the time at which all tests begin. It runs on from there.
import { DatabaseSync } from 'node:sqlite'

// The time zone of the demo's first hotel.
process.env.TZ = 'Europe/London'

/** The time at which the tests run: a Wednesday morning, when all staff are at work. */
const { MOMENT = '2026-11-18T10:00' } = process.env

/** How many seconds the tests are ahead of the real time. The first process sets it, and the others inherit it. */
process.env.AHEAD ??= String(Math.ceil((Date.parse(MOMENT) - Date.now()) / 1000))
export const clockOffsetSeconds = Number(process.env.AHEAD)

/**
 * Moves only `Date`, so timers take as long as usual. Browser pages run it, too, so it can't use anything from outside.
 */
export function shiftDate(seconds: number) {
  const { now } = Date
  Date.now = () => now() + seconds * 1000
  globalThis.Date = new Proxy(Date, {
    construct: (date, values) => Reflect.construct(date, values.length ? values : [date.now()]),
  })
}

shiftDate(clockOffsetSeconds)

/** Database connections whose `unixepoch()` was replaced. */
const patchedConnections = new WeakSet<DatabaseSync>()
const { now } = Date

function patchUnixepoch(database: DatabaseSync) {
  if (!patchedConnections.has(database)) database.function('unixepoch', () => BigInt(Math.floor(now() / 1000)))
  patchedConnections.add(database)
  return database
}

const { exec, prepare } = DatabaseSync.prototype
Object.assign(DatabaseSync.prototype, {
  exec(this: DatabaseSync, sql: string) {
    exec.call(patchUnixepoch(this), sql)
  },
  prepare(this: DatabaseSync, sql: string) {
    return prepare.call(patchUnixepoch(this), sql)
  },
})
