import type { ParticipationState } from '../../../api/tasks/calendar.ts'
import type { Database } from '../../core/data/database.ts'
import { unixNow } from '../../core/time/time.ts'
import { chosenUsers, marksOfFollowers, type Mark } from './people.ts'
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

type VersionContent = Omit<OccurrenceSnapshot, 'people'>

interface SelectedUsers {
  invited: Set<number>
  observers: number[]
}

/** Returns the invited users and observers of each version. Many versions have the same ones, which are loaded once. */
function loadSelectedUsers(db: Database, versions: VersionContent[]): Map<number, SelectedUsers> {
  const bySelection = Map.groupBy(versions, ({ settings }) => JSON.stringify([settings.recipients, settings.observers]))
  const usersByVersion = new Map<number, SelectedUsers>()
  for (const sameSelection of bySelection.values()) {
    const [version] = sameSelection as [VersionContent]
    const invited = new Set(chosenUsers(db, version, 0))
    const users = { invited, observers: chosenUsers(db, version, 1) }
    for (const { versionID } of sameSelection) usersByVersion.set(versionID, users)
  }
  return usersByVersion
}

/** Returns the content of each version. All occurrences with the same version share it, so it is loaded once. */
function loadVersions(db: Database, occurrences: Pick<AppointmentOccurrence, 'eventID' | 'versionID'>[]) {
  const eventIDs = new Map(occurrences.map(({ versionID, eventID }) => [versionID, eventID]))
  const versions = readAppointmentOccurrences(db, [...eventIDs.values()])
  return new Map<number, VersionContent>(
    versions.map(version => [version.versionID, { ...version, settings: optionsOf(version) }]),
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
  const versions = loadVersions(db, occurrences)
  const selectedUsers = loadSelectedUsers(db, [...versions.values()])
  const allObservers = [...selectedUsers.values()].flatMap(({ observers }) => observers)
  const marksByDay = Map.groupBy(marksOfFollowers(db, opened, allObservers), mark => mark.dayID)
  const peopleOf = createPeopleReader(selectedUsers)
  return occurrences.map(occurrence => ({
    ...versions.get(occurrence.versionID)!,
    ...occurrence,
    people: peopleOf(occurrence.versionID, marksByDay.get(occurrence.dayID) ?? []),
  }))
}

/**
 * Returns a function that returns the users whom an occurrence concerns. Occurrences with the same version and the same
 * users get the same object.
 */
function createPeopleReader(selectedUsers: Map<number, SelectedUsers>) {
  const peopleByKey = new Map<string, People>()
  return (versionID: number, marks: Mark[]): People => {
    const observerIDs = marks.filter(mark => mark.isObserver).map(mark => mark.userID)
    const mutedIDs = marks.filter(mark => mark.isIgnorer).map(mark => mark.userID)
    const key = JSON.stringify([versionID, observerIDs, mutedIDs])
    const knownPeople = peopleByKey.get(key)
    if (knownPeople) return knownPeople

    const { invited, observers } = selectedUsers.get(versionID)!
    const followers = [...observers, ...observerIDs].filter(userID => !mutedIDs.includes(userID))
    const people = { number: peopleByKey.size, invited, followers: new Set(followers) }
    peopleByKey.set(key, people)
    return people
  }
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
