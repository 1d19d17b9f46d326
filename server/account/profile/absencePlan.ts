import type { AbsenceRecord } from '../../../api/account/settings.ts'
import type { Database } from '../../core/data/database.ts'
import { timezoneOf } from '../../core/org/people.ts'
import { localTime, toUnixTime, parseDay } from '../../core/time/localTime.ts'
import { secondsPerDay, unixNow } from '../../core/time/time.ts'

export interface AbsencePlan {
  /** "DD.MM.YYYY" or '' */
  absenceStart?: string
  absenceEnd?: string
}

/**
 * Called when a user becomes absent, or is present after all. `start` and `end` are the first and last second of that
 * time. Without a `quorlID` it applies to all hotels where the user works.
 */
type PresenceListener = (db: Database, userID: number, start: number, end: number, quorlID?: number) => unknown
let onPresenceChange: PresenceListener = () => undefined

/**
 * Sets the function that plans the work of users again. Called by `server/registerAreas.ts`, since that function
 * belongs to `operations/`, and `account/` must not import from there.
 */
export const setPresenceListener = (listener: PresenceListener) => void (onPresenceChange = listener)

/** Call this when a user is absent or present at other times than before, so that their work is planned again. */
export const replanForPresence: PresenceListener = (...time) => onPresenceChange(...time)
/** Assigns work to a user who starts or returns, also on days that are planned already. */
export const joinsPlanningNow = (db: Database, userID: number, quorlID: number) =>
  replanForPresence(db, userID, unixNow(), unixNow() + 365 * secondsPerDay, quorlID)

/** Returns the errors in a planned absence, as keys of the texts in section "user". */
export function absenceErrors(db: Database, userID: number, { absenceStart, absenceEnd }: AbsencePlan): string[] {
  const [start, end] = [parseDay(absenceStart), parseDay(absenceEnd)]
  const today = localTime(unixNow(), timezoneOf(db, userID)).day
  if (end !== undefined && start === undefined) return ['Please define a start date.']
  if (end !== undefined && end < today) return ['The end date must be in the future.']
  if (start !== undefined && end === undefined) return ['Please define an end date.']
  if (start! > end!) return ['The start date must be smaller than the end date.']
  return []
}

/** Stores an absence from the beginning of the first day to the end of the last one, in the user's time zone. */
export function saveAbsence(db: Database, userID: number, { absenceStart, absenceEnd }: AbsencePlan): boolean {
  const [start, end] = [parseDay(absenceStart), parseDay(absenceEnd)]
  if (start === undefined || end === undefined) return setAbsence(db, userID)
  const timezone = timezoneOf(db, userID)
  return setAbsence(db, userID, {
    startTime: toUnixTime({ day: start, seconds: 0 }, timezone),
    endTime: toUnixTime({ day: end, seconds: secondsPerDay - 1 }, timezone),
  })
}

/** Replaces the absence of a user, or deletes it. Returns true if that changes anything. */
export function setAbsence(db: Database, userID: number, absence?: AbsenceRecord): boolean {
  const previous = db.get<AbsenceRecord>('SELECT startTime, endTime FROM absences WHERE userID = ?', userID)
  if (previous?.startTime === absence?.startTime && previous?.endTime === absence?.endTime) return false
  db.run('DELETE FROM absences WHERE userID = ?', userID)
  if (absence) db.insert('absences', { userID, ...absence })
  // The user is present during the previous absence after all, and absent during the new one.
  if (previous) onPresenceChange(db, userID, previous.startTime, previous.endTime)
  if (absence) onPresenceChange(db, userID, absence.startTime, absence.endTime)
  return true
}
