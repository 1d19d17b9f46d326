import type { AppointmentRow, CalendarEvent, ParticipationState } from '../../../api/tasks/calendar.ts'
import type { TaskRole, TaskUpdate } from '../../../api/tasks/tasks.ts'
import type { Database } from '../../core/data/database.ts'
import { localTime } from '../../core/time/localTime.ts'
import { secondsPerDay as secondsOfDay, secondsPerMinute, unixNow } from '../../core/time/time.ts'
import { commentPool } from '../../entries/comments/commentPool.ts'
import { noFiles, poolsOf } from '../../entries/files/attachments.ts'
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
  ...(row.ownState && { ownState: row.ownState }),
  ...(row.locationID && { locationID: row.locationID }),
  ...(row.locExtra && { locExtra: row.locExtra }),
})

/** Number of earlier and later occurrences in the details. Others can be found in the calendar. */
const [maxEarlier, maxLater] = [25, 75]

const repeatsOf = (db: Database, { taskID, startTime }: AppointmentOccurrence) =>
  db.all<{ taskID: number; dayID: number; date: number }>(
    `SELECT * FROM (SELECT taskID, dayID, startTime AS date FROM appointmentDays
       WHERE taskID = ?1 AND startTime < ?2 ORDER BY startTime DESC LIMIT ${maxEarlier})
     UNION ALL SELECT * FROM (SELECT taskID, dayID, startTime AS date FROM appointmentDays
       WHERE taskID = ?1 AND startTime >= ?2 ORDER BY startTime LIMIT ${maxLater})
     ORDER BY date`,
    taskID,
    startTime,
  )

/** Returns the offset of a time zone from UTC, in minutes. */
function offsetAt(time: number, timezone: string): number {
  const { day, seconds } = localTime(time, timezone)
  return Math.round((day * secondsOfDay + seconds - time) / secondsPerMinute)
}

function rolesOf(db: Database, day: AppointmentOccurrence): CalendarEvent['roles'] {
  const roles: Record<string, TaskRole[]> = {}
  const add = (userID: number, role: TaskRole) => (roles[userID] ??= []).push(role)
  add(day.createrID, 'CREATER')
  for (const userID of invitedUsers(db, day)) add(userID, 'RECIPIENT')
  for (const userID of observersOf(db, day)) add(userID, 'SUBSCRIBER')
  for (const { userID, isIgnorer } of marksOf(db, day)) if (isIgnorer) add(userID, 'IGNORER')
  return roles
}

/** Returns everything that the detail page and the form of an appointment show. */
export function calendarEvent(db: Database, userID: number, day: AppointmentOccurrence): CalendarEvent {
  const options = optionsOf(day)
  const { comment, edit, close, manage } = rightsOn(db, day, userID)
  const invitations = invitationsOf(db, day)
  const { recipients } = options
  const hasChosen = recipients.all || recipients.user?.length || recipients.group?.length
  const own = invitations.find(invitation => invitation.userID === userID)
  const place = appointmentRef(day)
  const files = poolsOf(db, filesOfVersion(day.versionID)).get('') ?? noFiles
  return {
    ...appointmentRow({ ...day, ownState: own?.state }),
    text: day.text,
    timezoneInfo: {
      offset_start: offsetAt(day.startTime, day.timezone),
      offset_end: offsetAt(day.endTime, day.timezone),
    },
    repeat: repeatOf(day),
    ...(day.repeatType !== 'noRepeat' && !day.isTemplate && { repeats: repeatsOf(db, day) }),
    isPublic: day.isPublic,
    ...(day.isTemplate && { isTemplate: true, isDraft: !!day.isDraft }),
    ...(options.templateID && { templateID: options.templateID }),
    tags: options.tags,
    recipients: hasChosen ? recipients : [],
    realRecipients: recipients,
    roles: rolesOf(db, day),
    userStates: invitations.map(({ userID, state, since }) => ({ recipientID: userID, stateString: state, since })),
    actions: offeredActions(invitations, { userID, manage }, day.endTime < unixNow()),
    reminder: options.reminder,
    options: {
      finishType: options.finishType,
      notificationType: options.notificationType,
      hasParticipation: options.hasParticipation,
      recipientEdit: options.recipientEdit,
    },
    notificationConfig: options.notificationConfig,
    createrID: day.createrID,
    createTime: day.createTime,
    attachements: files.attachements,
    attachementPoolID: files.attachementPoolID,
    commentPool: commentPool(db, place, userID),
    rights: { edit, delete: manage, ignore: true, close, comment },
  }
}

export const updatesOf = (db: Database, taskID: number): TaskUpdate[] =>
  db.all<TaskUpdate>('SELECT userID, createTime FROM appointmentEdits WHERE taskID = ? ORDER BY createTime', taskID)
