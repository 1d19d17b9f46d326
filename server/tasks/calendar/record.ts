/*
 * Builds what the calendar shows of an appointment: a short row for the month view, and the full
 * details for one user. The details start from the same row and add the user's own answer, the
 * people with their roles, the series, files, comments and rights. Rights and offered actions
 * depend on the user who asks, so the result must not be reused for somebody else.
 */
import type { AppointmentRow, CalendarEvent, ParticipationState } from '../../../api/tasks/calendar.ts'
import type { TaskRole, TaskUpdate } from '../../../api/tasks/tasks.ts'
import type { Database } from '../../core/data/database.ts'
import { localTime } from '../../core/time/localTime.ts'
import { secondsPerDay, secondsPerMinute, unixNow } from '../../core/time/time.ts'
import { commentPool } from '../../entries/comments/commentPool.ts'
import { noFiles, poolsOf } from '../../entries/files/attachments.ts'
import { hasPeople } from '../people.ts'
import { repeatOf } from '../series/rule.ts'
import { invitationsOf, offeredActions } from './invitations.ts'
import { marksOf, observersOf, invitedUsers } from './people.ts'
import { rightsOn } from './rights.ts'
import { filesOfVersion, optionsOf, appointmentRef, type AppointmentOccurrence } from './rows.ts'

/** Database columns of an appointment that the month view needs. */
export type RowColumns = Pick<
  AppointmentOccurrence,
  'taskID' | 'dayID' | 'eventID' | 'quorlID' | 'calendarID' | 'title' | 'startTime' | 'endTime' | 'isAllDay'
> &
  Pick<AppointmentOccurrence, 'locationID' | 'locExtra'> & { ownState?: ParticipationState | null }

/** Returns an appointment as the month view shows it. Responses leave out fields that are undefined. */
export const appointmentRow = (row: RowColumns): AppointmentRow => ({
  taskID: row.taskID,
  dayID: row.dayID,
  eventID: row.eventID,
  type: 'CALENDAR',
  quorlID: row.quorlID,
  calendarID: row.calendarID ?? 0,
  title: row.title,
  startTime: row.startTime,
  endTime: row.endTime,
  isAllDay: !!row.isAllDay,
  ownState: row.ownState ?? undefined,
  locationID: row.locationID ?? undefined,
  locExtra: row.locExtra || undefined,
})

/** Number of earlier and later occurrences in the details. Others can be found in the calendar. */
const [maxEarlier, maxLater] = [25, 75]

/**
 * The first inner query sorts backwards so that its limit keeps the occurrences closest to this
 * one. The second includes the occurrence itself, since it takes equal start times, and the outer
 * sort puts all in order of time. With 40 occurrences before and 100 after, the result has 25
 * earlier ones, this one and 74 later ones. The limits need subqueries, because SQLite allows
 * ORDER BY and LIMIT only at the end of a UNION.
 */
const repeatsOf = (db: Database, { taskID, startTime }: AppointmentOccurrence) =>
  db.all<{ taskID: number; dayID: number; eventID: number; date: number }>(
    `SELECT * FROM (SELECT taskID, dayID, eventID, startTime AS date FROM appointmentDays
       WHERE taskID = ?1 AND startTime < ?2 ORDER BY startTime DESC LIMIT ${maxEarlier})
     UNION ALL SELECT * FROM (SELECT taskID, dayID, eventID, startTime AS date FROM appointmentDays
       WHERE taskID = ?1 AND startTime >= ?2 ORDER BY startTime LIMIT ${maxLater})
     ORDER BY date`,
    taskID,
    startTime,
  )

/** Returns the offset of a time zone from UTC, in minutes. */
function offsetAt(time: number, timezone: string): number {
  const { day, seconds } = localTime(time, timezone)
  // Reads the local clock as if it were UTC and subtracts the real time. At 23:00 UTC in a zone
  // two hours ahead, the local time is 01:00 on the next day: 86400 + 3600 - 82800 = 7200 seconds,
  // so 120 minutes. Including the day keeps this right across midnight.
  return Math.round((day * secondsPerDay + seconds - time) / secondsPerMinute)
}

/** Returns everybody whom an appointment concerns, with their roles in it. */
function rolesOf(db: Database, occurrence: AppointmentOccurrence): CalendarEvent['roles'] {
  // A user can have several roles, in the order in which they are added here. A creator who is
  // also invited gets CREATER and then RECIPIENT.
  const roles: Record<string, TaskRole[]> = {}
  const addRole = (userID: number, role: TaskRole) => {
    roles[userID] ??= []
    roles[userID].push(role)
  }
  addRole(occurrence.createrID, 'CREATER')
  for (const userID of invitedUsers(db, occurrence)) addRole(userID, 'RECIPIENT')
  for (const userID of observersOf(db, occurrence)) addRole(userID, 'SUBSCRIBER')
  // observersOf() doesn't leave out users who have muted the occurrence, so somebody can be both
  // SUBSCRIBER and IGNORER.
  for (const { userID, isIgnorer } of marksOf(db, occurrence)) {
    if (isIgnorer) addRole(userID, 'IGNORER')
  }
  return roles
}

/** Returns everything that the detail page and the form of an appointment show. */
export function calendarEvent(db: Database, userID: number, occurrence: AppointmentOccurrence): CalendarEvent {
  // `recipients` below becomes an empty list if nobody is chosen, while `realRecipients` keeps the
  // stored object in either case.
  const options = optionsOf(occurrence)
  const { comment, edit, close, manage } = rightsOn(db, occurrence, userID)
  const invitations = invitationsOf(db, occurrence)
  // Undefined for a user who isn't invited, such as a mere observer, and then the response has no
  // `ownState`.
  const ownInvitation = invitations.find(invitation => invitation.userID === userID)
  const files = poolsOf(db, filesOfVersion(occurrence.versionID)).get('') ?? noFiles
  // A template counts as not repeating, even if it stores a rule. The rule itself is still sent as
  // `repeat`, but no list of occurrences.
  const isRepeating = occurrence.repeatType !== 'noRepeat' && !occurrence.isTemplate
  // Responses leave out fields that are undefined.
  return {
    ...appointmentRow({ ...occurrence, ownState: ownInvitation?.state }),
    text: occurrence.text,
    timezoneInfo: {
      offset_start: offsetAt(occurrence.startTime, occurrence.timezone),
      offset_end: offsetAt(occurrence.endTime, occurrence.timezone),
    },
    repeat: repeatOf(occurrence),
    repeats: isRepeating ? repeatsOf(db, occurrence) : undefined,
    isPublic: occurrence.isPublic,
    isTemplate: occurrence.isTemplate ? true : undefined,
    isDraft: occurrence.isTemplate ? !!occurrence.isDraft : undefined,
    templateID: options.templateID || undefined,
    tags: options.tags,
    recipients: hasPeople(options.recipients) ? options.recipients : [],
    realRecipients: options.recipients,
    roles: rolesOf(db, occurrence),
    userStates: invitations.map(({ userID, state, since }) => ({ recipientID: userID, stateString: state, since })),
    actions: offeredActions(invitations, { userID, manage }, occurrence.endTime < unixNow()),
    reminder: options.reminder,
    options: {
      finishType: options.finishType,
      notificationType: options.notificationType,
      hasParticipation: options.hasParticipation,
      recipientEdit: options.recipientEdit,
    },
    notificationConfig: options.notificationConfig,
    createrID: occurrence.createrID,
    createTime: occurrence.createTime,
    attachements: files.attachements,
    attachementPoolID: files.attachementPoolID,
    commentPool: commentPool(db, appointmentRef(occurrence), userID),
    rights: { edit, delete: manage, ignore: true, close, comment },
  }
}

export const updatesOf = (db: Database, taskID: number): TaskUpdate[] =>
  db.all<TaskUpdate>('SELECT userID, createTime FROM appointmentEdits WHERE taskID = ? ORDER BY createTime', taskID)
