import type { AttachmentRecord } from '../entries/attachments.ts'
import type { CommentPool } from '../entries/comments.ts'
import type { Answer, Flag, Id, RecipientsJson } from '../common.ts'
import type { Day } from '../time/days.ts'
import type { RepeatRule } from '../time/repeats.ts'
import type { TaskActions } from './taskActions.ts'
import type { EditMode, TaskEditAnswer } from './taskEditing.ts'
import type { TaskRole, TaskUpdate } from './tasks.ts'
import type { Editing } from '../entries/templates.ts'

export interface CalendarRecord {
  ID: Id
  name: string
  /** CSS colour. */
  color: string
  quorlID: Id
  isActive: boolean
  /** The user may add appointments if any of these rights is set. */
  currentUserRights: { edit: boolean; editSelf: boolean }
  /** Members of the calendar. */
  subscriptions: { all: boolean; user: Id[]; groups: Id[] }
  /** Users and groups who can read all appointments, including private ones. */
  alwaysReading?: RecipientsJson
  /** ID of the owner, if it is a personal calendar. */
  personalCalendarForUser?: Id | null
}

/** GET calendar/calendarList.json */
export interface CalendarListAnswer extends Answer {
  calendar: CalendarRecord[]
}

export const participationStates = ['accepted', 'denied', 'maybe', 'pending'] as const
export type ParticipationState = (typeof participationStates)[number]

/** "remind" is for the organizers: it reminds a participant who hasn't responded. */
export type ParticipationAction = 'accept' | 'maybe' | 'deny' | 'remind'

/** An occurrence of an appointment, with the data for the month view and lists. */
export interface AppointmentRow {
  taskID: Id
  dayID: Id
  eventID: Id
  type: 'CALENDAR'
  quorlID: Id
  calendarID: Id
  title: string
  /** Unix seconds. For an all-day appointment, the first second of its first day in UTC. */
  startTime: number
  /** Unix seconds. For an all-day appointment, the last second of its last day in UTC. */
  endTime: number
  isAllDay: boolean
  /** The requesting user's own response. */
  ownState?: ParticipationState
  locationID?: Id
  locExtra?: string
}

export interface CalendarEvent extends AppointmentRow {
  /** HTML. */
  text: string
  timezoneInfo: { offset_start: number; offset_end: number }
  repeat?: RepeatRule
  /** Neighbouring occurrences of the series, including this one. */
  repeats?: { taskID: Id; dayID: Id; eventID: Id; date: number }[]
  isPublic: Flag
  isTemplate?: boolean
  isDraft?: boolean
  templateID?: Id
  tags?: string[]
  /** Selected users and groups; an empty array if there are none. */
  recipients: RecipientsJson | []
  realRecipients: RecipientsJson
  /** Roles of each participant, by user ID. */
  roles: Record<string, TaskRole[]>
  userStates: { recipientID: Id; stateString: ParticipationState; since: number }[]
  /** The actions that each user may take for themselves or, in the case of "remind", for others. By user ID. */
  actions?: TaskActions
  /** When each role is reminded: minutes before the start as a string, or "" for no reminder. */
  reminder: Partial<Record<'CREATER' | 'RECIPIENTS' | 'SUBSCRIBER', string>>
  options: {
    finishType?: string
    notificationType?: string
    /** Whether participants are asked if they will come. */
    hasParticipation: boolean
    recipientEdit: boolean
  }
  notificationConfig?: Record<string, Flag | boolean>
  createrID: Id
  createTime: number
  attachements: AttachmentRecord[]
  attachementPoolID?: Id
  commentPool?: CommentPool
  previousReadTime?: number
  rights: Record<'edit' | 'delete' | 'ignore' | 'close' | 'comment', boolean>
}

/** POST calendar2.json. Unix seconds; `end` is the beginning of the last requested day. */
export interface AppointmentsRequest {
  start: number
  end: number
}

export interface AppointmentsAnswer extends Answer {
  events: AppointmentRow[]
}

/** POST calendar2/detail */
export interface AppointmentDetailAnswer extends Answer {
  event: CalendarEvent
  updateHistory: TaskUpdate[]
  /** 1 if another user is editing the appointment. */
  isLocked?: Flag
}

/** POST calendar2/doAction */
export interface ParticipationRequest {
  userID?: Id
  action: ParticipationAction
  taskID: Id
  dayID?: Id
}

/** `errors` and `errorInfo` as in `TaskEditAnswer`. If two all-day appointments collide, `end` equals `start`. */
export interface AppointmentEditAnswer extends Answer, Editing, Pick<TaskEditAnswer, 'errorInfo'> {
  event: CalendarEvent
}

/** POST calendar2/edit */
export interface AppointmentEditRequest {
  silent?: boolean
  editOptions: {
    /** 0 for a new appointment. */
    taskID: Id
    dayID?: Id
    editMode?: EditMode
    type?: 'CALENDAR' | 'CALENDAR_TEMPLATE'
    becomeCreater?: boolean
    newCreaterID?: Id
    sendCreateNotification?: boolean
  }
  basicData: {
    head: string
    text: string
    quorlID: Id
    calendarID: Id
    notifyType?: string
    templateID?: Id
    isDraft?: boolean
    notificationConfig?: Record<string, Flag | boolean>
    /** Separated by commas. */
    tags?: string
    locationID?: Id
    location?: string
    ticket?: string | null
    /** 2 if everybody in the hotel can see the appointment. */
    isPublic?: number | string
  }
  stateOptions: { finishType?: string; recipientEdit?: Flag; participation?: Flag }
  /** For all-day appointments days as "DD.MM.YYYY", otherwise times as "@" and Unix seconds. */
  timeOptions: (
    { allDay: 'on'; ignoreHours: 'on'; startDate: string; endDate: string } | { start: string; end: string }
  ) & {
    repeatType?: RepeatRule['type']
    /** "DD.MM.YYYY" */
    repeatEndDate?: string
    rate?: number | string
    dayOfWeek?: number[]
    /** The intended day of the month, see `RepeatRule`. */
    dayInMonth?: number
  }
  notificationOptions?: { role: Partial<Record<'CREATER' | 'RECIPIENTS' | 'SUBSCRIBER', number | string>> }
  recipients?: RecipientsJson
  observers?: RecipientsJson
}

const secondsPerDay = 86_400

/**
 * Returns the first and last day of an appointment. All-day appointments have the same date in every time zone. For
 * others, `dayAt` converts a time to the day in the user's time zone.
 */
export function daysOfAppointment(
  { isAllDay, startTime, endTime }: Pick<AppointmentRow, 'isAllDay' | 'startTime' | 'endTime'>,
  dayAt: (time: number) => Day,
): { first: Day; last: Day } {
  const dayOf = isAllDay ? (time: number) => Math.floor(time / secondsPerDay) : dayAt
  const first = dayOf(startTime)
  // An appointment that ends at midnight doesn't include the next day.
  const last = dayOf(endTime - 1)
  return { first, last: Math.max(first, last) }
}
