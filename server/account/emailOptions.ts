import { changeOptions, readOptions, type EmailOptions } from '../core/accounts/userOptions.ts'
import type { Database } from '../core/data/database.ts'
import { timezoneOf } from '../core/org/people.ts'
import { localTime, toUnixTime } from '../core/time/localTime.ts'
import { secondsPerHour, secondsPerMinute, unixNow } from '../core/time/time.ts'

/** Returns the user's settings for emails. `dailySummary.time` is 0 as long as the user has selected none. */
export function readEmailOptions(db: Database, userID: number): Required<EmailOptions> {
  const defaults = { newsletter: false, htmlFormat: true, dailySummary: { active: false, time: 0 }, off: [] }
  return { ...defaults, ...readOptions(db, userID).email }
}

export function saveEmailOptions(db: Database, userID: number, changes: EmailOptions) {
  changeOptions(db, userID, { email: { ...readEmailOptions(db, userID), ...changes } })
  scheduleSummary(db, userID)
}

/** Returns when the next daily email is due: at the selected time in the user's time zone, today or tomorrow. */
function nextSummary(db: Database, userID: number, selectedTime: number): number {
  const timezone = timezoneOf(db, userID)
  const seconds = selectedTime ? localTime(selectedTime, timezone).seconds : 8 * secondsPerHour
  const { day } = localTime(unixNow(), timezone)
  const timeToday = toUnixTime({ day, seconds }, timezone)
  if (timeToday > unixNow()) return timeToday
  return toUnixTime({ day: day + 1, seconds }, timezone)
}

/** Stores when the next daily email is due. Call this after sending one, too. */
export function scheduleSummary(db: Database, userID: number) {
  const { active, time } = readEmailOptions(db, userID).dailySummary
  db.run(
    `INSERT INTO noticeMails (userID, nextSummary) VALUES (?, ?)
     ON CONFLICT DO UPDATE SET nextSummary = excluded.nextSummary`,
    userID,
    active ? nextSummary(db, userID, time) : null,
  )
}

/** Formats the time of the daily email in the user's time zone, such as "8:00". */
export function summaryClock(db: Database, userID: number, time: number): string {
  if (!time) return '8:00'
  const { seconds } = localTime(time, timezoneOf(db, userID))
  const hours = Math.floor(seconds / secondsPerHour)
  const minutes = Math.floor((seconds % secondsPerHour) / secondsPerMinute)
  return `${hours}:${String(minutes).padStart(2, '0')}`
}

/**
 * Returns today's time of the daily summary in Unix seconds. Accepts the formats that hotels use: "16:00", "04:00 PM".
 */
export function summaryTime(db: Database, userID: number, clock = ''): number {
  const [, hours, minutes, amOrPm] = /^(\d{1,2})\D(\d{2})\s*([ap]m)?$/i.exec(clock.trim()) ?? []
  if (!hours) return 0
  let hourOfDay = Number(hours)
  // 12:30 AM is half past midnight.
  if (amOrPm) hourOfDay %= 12
  if (amOrPm?.toLowerCase() === 'pm') hourOfDay += 12

  const timezone = timezoneOf(db, userID)
  const { day } = localTime(unixNow(), timezone)
  const seconds = hourOfDay * secondsPerHour + Number(minutes) * secondsPerMinute
  return toUnixTime({ day, seconds }, timezone)
}
