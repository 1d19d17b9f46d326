import type { ParticipationState } from '../../../api/tasks/calendar.ts'
import type { Database } from '../../core/data/database.ts'
import { unixNow } from '../../core/time/time.ts'
import { chosen, marksOfFollowers } from './people.ts'
import { optionsOf, readDays, type AppointmentDay, type AppointmentOptions } from './rows.ts'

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

/** Whom versions name. Many name the same people, who are looked up once. */
function namedIn(db: Database, versions: Omit<PictureDay, 'people'>[]) {
  const alike = Map.groupBy(versions, ({ settings }) => JSON.stringify([settings.recipients, settings.observers]))
  return new Map(
    [...alike.values()].flatMap(some => {
      const named = { invited: new Set(chosen(db, some[0]!, 0)), observers: chosen(db, some[0]!, 1) }
      return some.map(({ versionID }) => [versionID, named] as const)
    }),
  )
}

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
  const named = namedIn(db, [...versions.values()])
  const following = [...named.values()].flatMap(({ observers }) => observers)
  const marks = Map.groupBy(marksOfFollowers(db, opened, following), mark => mark.dayID)
  const known = new Map<string, People>()
  return days.map(day => {
    const { invited, observers: followers } = named.get(day.versionID)!
    const own = marks.get(day.dayID) ?? []
    const observers = own.flatMap(mark => (mark.isObserver ? mark.userID : []))
    const ignorers = own.flatMap(mark => (mark.isIgnorer ? mark.userID : []))
    const key = JSON.stringify([day.versionID, observers, ignorers])
    const people = known.get(key) ?? {
      number: known.size,
      invited,
      followers: new Set([...followers, ...observers].filter(userID => !ignorers.includes(userID))),
    }
    known.set(key, people)
    return { ...versions.get(day.versionID)!, ...day, people }
  })
}

/** What people have said of days, by `eventID`. */
export type Answers = Map<number, Record<number, ParticipationState>>

export const answersTo = (db: Database, days: AppointmentDay[]): Answers =>
  new Map(
    db
      .all<{ eventID: number; states: string }>(
        `SELECT eventID, json_group_object(userID, state) AS states FROM appointmentAnswers
         WHERE eventID IN (SELECT value FROM json_each(?)) GROUP BY eventID`,
        JSON.stringify(days.map(day => day.eventID)),
      )
      .map(({ eventID, states }) => [eventID, JSON.parse(states)]),
  )
