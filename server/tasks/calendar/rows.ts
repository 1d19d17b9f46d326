import type { ParticipationState } from '../../../api/tasks/calendar.ts'
import type { RecipientsJson } from '../../../api/common.ts'
import type { Database } from '../../core/data/database.ts'
import type { Entry, EntryRef } from '../../entries/entry.ts'
import type { OccurrenceWithRule } from '../series/seriesKind.ts'
import type { Moments, Times } from './times.ts'

/** Settings of a version of an appointment, stored as JSON in its column `options`. */
export interface AppointmentOptions {
  recipients: RecipientsJson
  observers: RecipientsJson
  tags: string[]
  finishType?: string
  notificationType?: string
  notificationConfig: Record<string, boolean>
  /** When each role is reminded: "no", or minutes before the appointment begins. */
  reminder: Partial<Record<'CREATER' | 'RECIPIENTS' | 'SUBSCRIBER', string>>
  hasParticipation: boolean
  /** Whether invited users may edit the appointment. */
  recipientEdit: boolean
  templateID?: number
}

/** One occurrence of an appointment, with its content. */
export interface AppointmentOccurrence extends OccurrenceWithRule, Moments, Times {
  begins: number
  quorlID: number
  calendarID: number | null
  createrID: number
  createTime: number
  title: string
  text: string
  locationID: number | null
  locExtra: string
  isPublic: 0 | 1
  options: string
  isDraft: 0 | 1
  /** 1 if the appointment has ended and everybody who was invited is stored in `appointmentAnswers`. */
  isKept: 0 | 1
  timezone: string
}

export interface AnswerRow {
  userID: number
  state: ParticipationState
  since: number
}

const selectDays = (text: string) => `
  SELECT appointmentDays.*, calendarID, createrID, appointmentVersions.createTime, title, ${text}, locationID, locExtra,
    isPublic, isAllDay, startSeconds, endSeconds, laterDays, appointmentVersions.options, isDraft,
    repeatType, rate, dayOfWeek, firstDay, lastDay, dayInMonth, formerRules, timezone
  FROM appointmentDays JOIN appointmentVersions ON appointmentVersions.ID = appointmentDays.versionID
    JOIN appointments ON appointments.ID = appointmentDays.taskID JOIN quorls ON quorls.ID = appointmentDays.quorlID`

const selectWithText = selectDays('text')
/** Selects occurrences without their text, which can be as long as a book. */
export const selectWithoutText = selectDays("'' AS text")

export const isAppointment = (db: Database, taskID: number): boolean =>
  !!db.get('SELECT 1 FROM appointments WHERE ID = ?', taskID)

/** Loads occurrences in the order of their IDs. A text that several of them share is loaded once. */
export function readAppointmentOccurrences(db: Database, eventIDs: number[]): AppointmentOccurrence[] {
  const ids = JSON.stringify(eventIDs)
  const rows = db.all<AppointmentOccurrence>(
    `${selectWithoutText} WHERE eventID IN (SELECT value FROM json_each(?))`,
    ids,
  )
  const versions = db.all<{ ID: number; text: string }>(
    `SELECT ID, text FROM appointmentVersions
     WHERE ID IN (SELECT versionID FROM appointmentDays WHERE eventID IN (SELECT value FROM json_each(?)))`,
    ids,
  )
  const texts = new Map(versions.map(({ ID, text }) => [ID, text]))
  const byID = new Map(rows.map(row => [row.eventID, { ...row, text: texts.get(row.versionID)! }]))
  return eventIDs.flatMap(eventID => byID.get(eventID) ?? [])
}

/** Returns the later occurrences of the series, without their texts. */
export const laterOccurrences = (db: Database, { taskID, planned }: AppointmentOccurrence): AppointmentOccurrence[] =>
  db.all<AppointmentOccurrence>(
    `${selectWithoutText} WHERE appointmentDays.taskID = ? AND planned > ?`,
    taskID,
    planned,
  )

/** Returns exactly this occurrence of an appointment. `dayID` 0 finds an appointment that doesn't repeat. */
export const findAppointmentOccurrence = (db: Database, taskID: number, dayID: number, select = selectWithText) =>
  db.get<AppointmentOccurrence>(
    `${select} WHERE appointmentDays.taskID = ?1 AND (dayID = ?2 OR ?2 = 0 AND repeatType = 'noRepeat')`,
    taskID,
    dayID,
  )

/**
 * Returns this occurrence of an appointment for reading. Links without a `dayID` lead to the next occurrence, or to the
 * last if all have ended.
 */
export const findAnyOccurrence = (db: Database, taskID: number, dayID: number, select = selectWithText) =>
  findAppointmentOccurrence(db, taskID, dayID, select) ??
  (dayID ? undefined : nextOf(db, 'appointmentDays.taskID', taskID, select))

/** Returns the next occurrence with this version of an appointment, or the last if all have ended. */
export const occurrenceOfVersion = (db: Database, versionID: number): AppointmentOccurrence | undefined =>
  nextOf(db, 'appointmentDays.versionID', versionID, selectWithoutText)

const nextOf = (db: Database, column: string, ID: number, select: string) =>
  db.get<AppointmentOccurrence>(
    `${select} WHERE ${column} = ?
     ORDER BY endTime < unixepoch(), iif(endTime < unixepoch(), -startTime, startTime) LIMIT 1`,
    ID,
  )

export const appointmentRef = ({ taskID, dayID }: Pick<AppointmentOccurrence, 'taskID' | 'dayID'>): EntryRef => ({
  kind: 'calendar',
  ID: taskID,
  dayID,
})

/** Returns what notifications show of an appointment. */
export const notificationHead = ({
  title,
  startTime,
  isAllDay,
}: AppointmentOccurrence): Pick<Entry, 'title' | 'when'> => ({
  title,
  when: { time: startTime, isAllDay: !!isAllDay },
})

/** Returns the key for the files of a version, which its occurrences share. */
export const filesOfVersion = (versionID: number): EntryRef => ({ kind: 'calendarVersion', ID: versionID, dayID: 0 })

export const optionsOf = ({ options }: Pick<AppointmentOccurrence, 'options'>): AppointmentOptions =>
  JSON.parse(options)

export const answersOf = (db: Database, { eventID }: Pick<AppointmentOccurrence, 'eventID'>): Map<number, AnswerRow> =>
  new Map(
    db
      .all<AnswerRow>('SELECT userID, state, since FROM appointmentAnswers WHERE eventID = ?', eventID)
      .map(row => [row.userID, row]),
  )
