import type { AbsenceRecord } from '../../../api/account/settings.ts'
import type { Database } from '../../core/data/database.ts'
import { timezoneOf } from '../../core/house/people.ts'
import { localTime, momentOf, readDay } from '../../core/time/localTime.ts'
import { day, unixNow } from '../../core/time/time.ts'

export interface AbsencePlan {
  /** "DD.MM.YYYY" or '' */
  absenceStart?: string
  absenceEnd?: string
}

/**
 * Tells of a time in which somebody is away from now on, or there after all, with its first and last second: in one quorl, or
 * wherever she works.
 */
type Hear = (db: Database, userID: number, start: number, end: number, quorlID?: number) => unknown
let hear: Hear = () => undefined

/** What somebody has to do lies with the rooms and machines, which know of people, but not the other way round. */
export const whenAway = (way: Hear) => void (hear = way)

/** Whoever begins, or comes back, shares what is to be done also on days that are planned already. */
export const presenceChanged: Hear = (...time) => hear(...time)
export const isThereFromNow = (db: Database, userID: number, quorlID: number) =>
  presenceChanged(db, userID, unixNow(), unixNow() + 365 * day, quorlID)

/** What is wrong with a planned absence, in the words of section "user". */
export function absenceFaults(db: Database, userID: number, { absenceStart, absenceEnd }: AbsencePlan): string[] {
  const [start, end] = [readDay(absenceStart), readDay(absenceEnd)]
  const today = localTime(unixNow(), timezoneOf(db, userID)).day
  if (end !== undefined && start === undefined) return ['Please define a start date.']
  if (end !== undefined && end < today) return ['The end date must be in the future.']
  if (start !== undefined && end === undefined) return ['Please define an end date.']
  if (start! > end!) return ['The start date must be smaller than the end date.']
  return []
}

/** Keeps the absence from the first day's beginning to the last one's end, where the person works. */
export function saveAbsence(db: Database, userID: number, { absenceStart, absenceEnd }: AbsencePlan): boolean {
  const [start, end] = [readDay(absenceStart), readDay(absenceEnd)]
  if (start === undefined || end === undefined) return setAbsence(db, userID)
  const timezone = timezoneOf(db, userID)
  return setAbsence(db, userID, {
    startTime: momentOf({ day: start, seconds: 0 }, timezone),
    endTime: momentOf({ day: end, seconds: day - 1 }, timezone),
  })
}

/** Without an absence she is there. Tells whether that is new. */
export function setAbsence(db: Database, userID: number, absence?: AbsenceRecord): boolean {
  const former = db.get<AbsenceRecord>('SELECT startTime, endTime FROM absences WHERE userID = ?', userID)
  if (former?.startTime === absence?.startTime && former?.endTime === absence?.endTime) return false
  db.run('DELETE FROM absences WHERE userID = ?', userID)
  if (absence) db.insert('absences', { userID, ...absence })
  for (const one of [former, absence]) if (one) hear(db, userID, one.startTime, one.endTime)
  return true
}
