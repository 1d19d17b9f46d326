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
  /** As CSS writes it. */
  color: string
  quorlID: Id
  isActive: boolean
  /** With either she may add appointments. */
  currentUserRights: { edit: boolean; editSelf: boolean }
  /** Who takes part in the calendar. */
  subscriptions: { all: boolean; user: Id[]; groups: Id[] }
  /** Who reads all that stands in it, also what is only for those involved. */
  alwaysReading?: RecipientsJson
  /** It is this person's own. */
  personalCalendarForUser?: Id | null
}

/** GET calendar/calendarList.json */
export interface CalendarListAnswer extends Answer {
  calendar: CalendarRecord[]
}

export const participationStates = ['accepted', 'denied', 'maybe', 'pending'] as const
export type ParticipationState = (typeof participationStates)[number]

/** "remind" is offered to whoever answers for the appointment, about somebody who hasn't answered. */
export type ParticipationAction = 'accept' | 'maybe' | 'deny' | 'remind'

/** What the month and its lists show of one day of an appointment. */
export interface AppointmentRow {
  taskID: Id
  dayID: Id
  eventID: Id
  type: 'CALENDAR'
  quorlID: Id
  calendarID: Id
  title: string
  /** In unix seconds; of an all-day appointment the first second of its first day in UTC. */
  startTime: number
  /** Of an all-day appointment the last second of its last day in UTC. */
  endTime: number
  isAllDay: boolean
  /** What the person who asks has answered. */
  ownState?: ParticipationState
  locationID?: Id
  locExtra?: string
}

export interface CalendarEvent extends AppointmentRow {
  /** Markup. */
  text: string
  timezoneInfo: { offset_start: number; offset_end: number }
  repeat?: RepeatRule
  /** The days of the series around this one, and itself. */
  repeats?: { taskID: Id; dayID: Id; date: number }[]
  isPublic: Flag
  isTemplate?: boolean
  isDraft?: boolean
  templateID?: Id
  tags?: string[]
  /** Who was chosen; an empty list when nobody was. */
  recipients: RecipientsJson | []
  realRecipients: RecipientsJson
  /** By user id. */
  roles: Record<string, TaskRole[]>
  userStates: { recipientID: Id; stateString: ParticipationState; since: number }[]
  /** By user id: what each may do for herself or, as "remind", to another. */
  actions?: TaskActions
  /** Each the minutes before the start, as text; "" for none. */
  reminder: Partial<Record<'CREATER' | 'RECIPIENTS' | 'SUBSCRIBER', string>>
  options: {
    finishType?: string
    notificationType?: string
    /** People are asked whether they come. */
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

/** POST calendar2.json: `end` is the first moment of the last day that is wanted. */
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
  /** 1 while somebody else edits. */
  isLocked?: Flag
}

/** POST calendar2/doAction */
export interface ParticipationRequest {
  userID?: Id
  action: ParticipationAction
  taskID: Id
  dayID?: Id
}

/** `errors` and `errorInfo` are those of a `TaskEditAnswer`. Of two that last all day `end` is the same as `start`. */
export interface AppointmentEditAnswer extends Answer, Editing, Pick<TaskEditAnswer, 'errorInfo'> {
  event: CalendarEvent
}

/** POST calendar2/edit */
export interface AppointmentEditRequest {
  silent?: boolean
  editOptions: {
    /** 0 for a new one. */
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
    /** Joined by ",". */
    tags?: string
    locationID?: Id
    location?: string
    ticket?: string | null
    /** 2 for everybody in the hotel. */
    isPublic?: number | string
  }
  stateOptions: { finishType?: string; recipientEdit?: Flag; participation?: Flag }
  /** All-day: days as "DD.MM.YYYY"; otherwise moments as "@" and unix seconds. */
  timeOptions: (
    { allDay: 'on'; ignoreHours: 'on'; startDate: string; endDate: string } | { start: string; end: string }
  ) & {
    repeatType?: RepeatRule['type']
    /** "DD.MM.YYYY" */
    repeatEndDate?: string
    rate?: number | string
    dayOfWeek?: number[]
    /** As in a `RepeatRule`. */
    dayInMonth?: number
  }
  notificationOptions?: { role: Partial<Record<'CREATER' | 'RECIPIENTS' | 'SUBSCRIBER', number | string>> }
  recipients?: RecipientsJson
  observers?: RecipientsJson
}

const secondsOfDay = 86_400

/**
 * The days of the calendar on which an appointment falls, both included. An all-day one is a date, the same for
 * everybody; for any other `dayAt` tells which day it is at a moment, where the person is who looks.
 */
export function daysOfAppointment(
  { isAllDay, startTime, endTime }: Pick<AppointmentRow, 'isAllDay' | 'startTime' | 'endTime'>,
  dayAt: (time: number) => Day,
): { first: Day; last: Day } {
  const read = isAllDay ? (time: number) => Math.floor(time / secondsOfDay) : dayAt
  const first = read(startTime)
  // What ends at midnight is over before the next day begins.
  return { first, last: Math.max(first, read(endTime - 1)) }
}
