import type { Database } from '../../core/data/database.ts'
import { unixNow } from '../../core/time/time.ts'
import { chosen, marksOfAll } from './people.ts'
import { answersOf, optionsOf, readDays, type AppointmentDay, type AppointmentOptions } from './rows.ts'

/** Whom days concern. Those that say the same to the same people share this, however many they are. */
interface People {
  number: number
  invited: Set<number>
  /** But for who has muted it. */
  followers: Set<number>
}

export interface PictureDay extends AppointmentDay {
  settings: AppointmentOptions
  people: People
}

/** All that is to be seen of a day, but for files. */
export const wordsOf = (day: AppointmentDay) => JSON.stringify({ ...day, versionID: 0, people: 0 })

/**
 * What an appointment is to people: its days to come, in their order. Behind them stands the one that somebody has opened, if that
 * is over.
 */
export function pictureOf(db: Database, opened: AppointmentDay): PictureDay[] {
  const days = db.all<Pick<AppointmentDay, 'eventID' | 'dayID' | 'versionID'>>(
    `SELECT * FROM appointmentDays WHERE taskID = ?1 AND isTemplate = 0 AND (endTime > ?2 OR eventID = ?3)
     ORDER BY endTime <= ?2, begins`,
    opened.taskID,
    unixNow(),
    opened.eventID,
  )
  // All else is the same on the days of a version.
  const one = new Map(days.map(day => [day.versionID, day.eventID]))
  const versions = new Map(
    readDays(db, [...one.values()]).map(day => [day.versionID, { ...day, settings: optionsOf(day) }]),
  )
  const marks = Map.groupBy(marksOfAll(db, opened), mark => mark.dayID)
  const known = new Map<string, People>()
  return days.map(day => {
    const version = versions.get(day.versionID)!
    const own = marks.get(day.dayID) ?? []
    const observers = own.flatMap(mark => (mark.isObserver ? mark.userID : []))
    const ignorers = own.flatMap(mark => (mark.isIgnorer ? mark.userID : []))
    const key = JSON.stringify([day.versionID, observers, ignorers])
    const people = known.get(key) ?? {
      number: known.size,
      invited: new Set(chosen(db, version, 0)),
      followers: new Set([...chosen(db, version, 1), ...observers].filter(userID => !ignorers.includes(userID))),
    }
    known.set(key, people)
    return { ...version, ...day, people }
  })
}

/** Who can't come, where it is one day only: others may have wanted to come to the next. */
export const deniersOf = (db: Database, days: PictureDay[]): Set<number> =>
  new Set(
    days.length === 1
      ? [...answersOf(db, days[0]!).values()].flatMap(({ userID, state }) => (state === 'denied' ? userID : []))
      : [],
  )

/** The first and the last of these days to which each person comes, perhaps. */
export const comingTo = (db: Database, days: PictureDay[]): Map<number, PictureDay[]> =>
  new Map(
    db
      .all<{ userID: number; first: number; last: number }>(
        `SELECT userID, min(day.key) AS first, max(day.key) AS last
         FROM json_each(?) AS day JOIN appointmentAnswers ON eventID = day.value
         WHERE state IN ('accepted', 'maybe') GROUP BY userID`,
        JSON.stringify(days.map(day => day.eventID)),
      )
      .map(({ userID, first, last }) => [userID, [days[first]!, days[last]!]]),
  )
