import type { ParticipationState } from '../../../api/tasks/calendar.ts'
import type { Database } from '../../core/data/database.ts'
import { unixNow } from '../../core/time/time.ts'
import { chosenUsers, marksOfFollowers } from './people.ts'
import { optionsOf, readAppointmentOccurrences, type AppointmentOccurrence, type AppointmentOptions } from './rows.ts'

/** The users whom an occurrence concerns. Occurrences with the same content and the same users share one object. */
interface People {
  number: number
  invited: Set<number>
  /** Users who follow the appointment, without those who have muted it. */
  followers: Set<number>
}

export interface OccurrenceSnapshot extends AppointmentOccurrence {
  settings: AppointmentOptions
  people: People
}

/** Serializes everything that users see of an occurrence except its files, to detect changes. */
export const visibleContent = (occurrence: AppointmentOccurrence) =>
  JSON.stringify({ ...occurrence, versionID: 0, people: 0 })

/** Returns the invited users and observers of each version. Many versions have the same ones, which are loaded once. */
function namedIn(db: Database, versions: Omit<OccurrenceSnapshot, 'people'>[]) {
  const bySelection = Map.groupBy(versions, ({ settings }) => JSON.stringify([settings.recipients, settings.observers]))
  return new Map(
    [...bySelection.values()].flatMap(sameUsers => {
      const selected = {
        invited: new Set(chosenUsers(db, sameUsers[0]!, 0)),
        observers: chosenUsers(db, sameUsers[0]!, 1),
      }
      return sameUsers.map(({ versionID }) => [versionID, selected] as const)
    }),
  )
}

/**
 * Returns the future occurrences of an appointment in their order, with the users whom they concern. If `opened` has
 * ended, it comes last.
 */
export function takeSnapshot(db: Database, opened: AppointmentOccurrence): OccurrenceSnapshot[] {
  const occurrences = db.all<Pick<AppointmentOccurrence, 'eventID' | 'dayID' | 'versionID'>>(
    `SELECT * FROM appointmentDays WHERE taskID = ?1 AND isTemplate = 0 AND (endTime > ?2 OR eventID = ?3)
     ORDER BY endTime <= ?2, begins`,
    opened.taskID,
    unixNow(),
    opened.eventID,
  )
  // Load the rest once per version, since all occurrences with the same version share it.
  const occurrenceIDs = new Map(occurrences.map(occurrence => [occurrence.versionID, occurrence.eventID]))
  const versions = new Map(
    readAppointmentOccurrences(db, [...occurrenceIDs.values()]).map(occurrence => [
      occurrence.versionID,
      { ...occurrence, settings: optionsOf(occurrence) },
    ]),
  )
  const selectedByVersion = namedIn(db, [...versions.values()])
  const following = [...selectedByVersion.values()].flatMap(({ observers }) => observers)
  const marks = Map.groupBy(marksOfFollowers(db, opened, following), mark => mark.dayID)
  const peopleByKey = new Map<string, People>()
  return occurrences.map(occurrence => {
    const { invited, observers: followers } = selectedByVersion.get(occurrence.versionID)!
    const ownMarks = marks.get(occurrence.dayID) ?? []
    const observers = ownMarks.flatMap(mark => (mark.isObserver ? mark.userID : []))
    const ignorers = ownMarks.flatMap(mark => (mark.isIgnorer ? mark.userID : []))
    const key = JSON.stringify([occurrence.versionID, observers, ignorers])
    const people = peopleByKey.get(key) ?? {
      number: peopleByKey.size,
      invited,
      followers: new Set([...followers, ...observers].filter(userID => !ignorers.includes(userID))),
    }
    peopleByKey.set(key, people)
    return { ...versions.get(occurrence.versionID)!, ...occurrence, people }
  })
}

/** The answers to invitations, by `eventID` and user. */
export type Answers = Map<number, Record<number, ParticipationState>>

export const answersTo = (db: Database, occurrences: AppointmentOccurrence[]): Answers =>
  new Map(
    db
      .all<{ eventID: number; states: string }>(
        `SELECT eventID, json_group_object(userID, state) AS states FROM appointmentAnswers
         WHERE eventID IN (SELECT value FROM json_each(?)) GROUP BY eventID`,
        JSON.stringify(occurrences.map(occurrence => occurrence.eventID)),
      )
      .map(({ eventID, states }) => [eventID, JSON.parse(states)]),
  )
