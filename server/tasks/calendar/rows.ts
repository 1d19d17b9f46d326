import type { ParticipationState } from '../../../api/tasks/calendar.ts'
import type { RecipientsJson } from '../../../api/common.ts'
import type { Database } from '../../core/data/database.ts'
import type { Entry, EntryPlace } from '../../entries/entry.ts'
import type { FullDay } from '../series/kind.ts'
import type { Moments, Times } from './times.ts'

/** What a version says beside its texts. */
export interface AppointmentOptions {
  recipients: RecipientsJson
  observers: RecipientsJson
  tags: string[]
  finishType?: string
  notificationType?: string
  notificationConfig: Record<string, boolean>
  /** "no" or minutes before it begins. */
  reminder: Partial<Record<'CREATER' | 'RECIPIENTS' | 'SUBSCRIBER', string>>
  hasParticipation: boolean
  /** Those who are invited may change it. */
  recipientEdit: boolean
  templateID?: number
}

/** One day of an appointment with all that it says. */
export interface AppointmentDay extends FullDay, Moments, Times {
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
  /** It has ended: all who were invited have an answer. */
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

const withText = selectDays('text')
/** For whoever needs no text, which can be as long as a book. */
export const withoutText = selectDays("'' AS text")

export const isAppointment = (db: Database, taskID: number): boolean =>
  !!db.get('SELECT 1 FROM appointments WHERE ID = ?', taskID)

/** In the order of the ids. The days of a series share their text, which is read once. */
export function readDays(db: Database, eventIDs: number[]): AppointmentDay[] {
  const ids = JSON.stringify(eventIDs)
  const rows = db.all<AppointmentDay>(`${withoutText} WHERE eventID IN (SELECT value FROM json_each(?))`, ids)
  const versions = db.all<{ ID: number; text: string }>(
    `SELECT ID, text FROM appointmentVersions
     WHERE ID IN (SELECT versionID FROM appointmentDays WHERE eventID IN (SELECT value FROM json_each(?)))`,
    ids,
  )
  const texts = new Map(versions.map(({ ID, text }) => [ID, text]))
  const byID = new Map(rows.map(row => [row.eventID, { ...row, text: texts.get(row.versionID)! }]))
  return eventIDs.flatMap(eventID => byID.get(eventID) ?? [])
}

/** What follows this day in its series. */
export const laterDays = (db: Database, { taskID, planned }: AppointmentDay): AppointmentDay[] =>
  db.all<AppointmentDay>(`${withoutText} WHERE appointmentDays.taskID = ? AND planned > ?`, taskID, planned)

/** The day that is meant, and no other. */
export const findDay = (db: Database, taskID: number, dayID: number, select = withText) =>
  db.get<AppointmentDay>(
    `${select} WHERE appointmentDays.taskID = ?1 AND (dayID = ?2 OR ?2 = 0 AND repeatType = 'noRepeat')`,
    taskID,
    dayID,
  )

/** For readers: a link without a day leads to the one that comes next, else to the last. */
export const findAnyDay = (db: Database, taskID: number, dayID: number, select = withText) =>
  findDay(db, taskID, dayID, select) ?? (dayID ? undefined : nextOf(db, 'appointmentDays.taskID', taskID, select))

/** The day of a version that is up, else its last. */
export const dayOfVersion = (db: Database, versionID: number): AppointmentDay | undefined =>
  nextOf(db, 'appointmentDays.versionID', versionID, withoutText)

const nextOf = (db: Database, column: string, ID: number, select: string) =>
  db.get<AppointmentDay>(
    `${select} WHERE ${column} = ?
     ORDER BY endTime < unixepoch(), iif(endTime < unixepoch(), -startTime, startTime) LIMIT 1`,
    ID,
  )

export const placeOfDay = ({ taskID, dayID }: Pick<AppointmentDay, 'taskID' | 'dayID'>): EntryPlace => ({
  kind: 'calendar',
  ID: taskID,
  dayID,
})

/** What notices say of it. */
export const headOf = ({ title, startTime, isAllDay }: AppointmentDay): Pick<Entry, 'title' | 'when'> => ({
  title,
  when: { time: startTime, isAllDay: !!isAllDay },
})

/** Where the files of a version are kept: the days of a series share them. */
export const filesOfVersion = (versionID: number): EntryPlace => ({ kind: 'calendarVersion', ID: versionID, dayID: 0 })

export const optionsOf = ({ options }: Pick<AppointmentDay, 'options'>): AppointmentOptions => JSON.parse(options)

export const answersOf = (db: Database, { eventID }: Pick<AppointmentDay, 'eventID'>): Map<number, AnswerRow> =>
  new Map(
    db
      .all<AnswerRow>('SELECT userID, state, since FROM appointmentAnswers WHERE eventID = ?', eventID)
      .map(row => [row.userID, row]),
  )
