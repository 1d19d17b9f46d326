import type { Database } from '../core/data/database.ts'
import { timezoneOf } from '../core/house/people.ts'
import { localTime, momentOf, readDay } from '../core/time/localTime.ts'
import { day, unixNow } from '../core/time/time.ts'

export interface AbsencePlan {
  /** "DD.MM.YYYY" or '' */
  absenceStart?: string
  absenceEnd?: string
}

/** Tells of an absence that has been entered, with its first and last second. */
type Hear = (db: Database, userID: number, start: number, end: number) => unknown
let hear: Hear = () => undefined

/** What somebody has to do lies with the rooms and machines, which know of people, but not the other way round. */
export const whenAway = (way: Hear) => void (hear = way)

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
  if (start === undefined || end === undefined) {
    return db.run('DELETE FROM absences WHERE userID = ?', userID).changes > 0
  }
  const timezone = timezoneOf(db, userID)
  const from = momentOf({ day: start, seconds: 0 }, timezone)
  const until = momentOf({ day: end, seconds: day - 1 }, timezone)
  const { changes } = db.run(
    `INSERT INTO absences (userID, startTime, endTime) VALUES (?1, ?2, ?3)
     ON CONFLICT DO UPDATE SET startTime = ?2, endTime = ?3 WHERE startTime != ?2 OR endTime != ?3`,
    userID,
    from,
    until,
  )
  if (changes) hear(db, userID, from, until)
  return changes > 0
}
