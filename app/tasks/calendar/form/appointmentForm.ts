import { getDateFromText, toDate, toSeconds } from '@/core/time/dateTexts.ts'
import { localDay, onDay } from '@/core/time/dates.ts'
import type { TagInputItem } from '@/core/people/recipients.ts'
import { hasValue } from '@/core/text.ts'
import { firstDate, templateTiming, type TemplateTiming } from '@/entries/repeats/firstDate.ts'
import { daysFollowDeadline, isEndWrong, noRepeat, type RepeatChoice } from '@/entries/repeats/repeatRule.ts'

/** What the form of an appointment holds. */
export interface AppointmentForm {
  headline: string
  /** Markup. */
  body: string
  /** As text; nothing until one is chosen. */
  calendarID: string | null
  /** In unix seconds. An all-day appointment is on the days that this device's calendar shows then. */
  startTime: number | null
  endTime: number | null
  allDay: boolean
  repeat: RepeatChoice
  recipientList: TagInputItem[]
  /** Everybody in the hotel is invited. */
  toAll: boolean
  /** People are asked whether they come. */
  participation: boolean
  /** Whether everybody may read it; nothing while that is open. */
  public: boolean | null
  recipientEdit: boolean
  location: TagInputItem[]
  tags: TagInputItem[]
  /** "no" or minutes before the start. */
  remindRecipients: string
  remindCreater: string
  remindSubscriber: string
  /** Comes along with entries from elsewhere. */
  finishType: string
  notificationConfig: Record<string, boolean>
  sendCreateNotification: boolean
  newCreater: TagInputItem[]
}

export const usualNotices: AppointmentForm['notificationConfig'] = {
  commentCreater: true,
  commentSubscriber: false,
  commentRecipient: true,
  // Whoever writes it knows that it is there.
  createCreater: false,
  createSubscriber: false,
  createRecipient: true,
}

export const newAppointmentForm = (times: AppointmentTimes = wantedTimes({})): AppointmentForm => ({
  headline: '',
  body: '',
  calendarID: null,
  ...times,
  repeat: daysFollowDeadline(noRepeat(), times.startTime),
  recipientList: [],
  toAll: false,
  participation: false,
  public: true,
  recipientEdit: false,
  location: [],
  tags: [],
  remindRecipients: '0',
  remindCreater: '0',
  remindSubscriber: 'no',
  finishType: 'all',
  notificationConfig: { ...usualNotices },
  sendCreateNotification: true,
  newCreater: [],
})

export type AppointmentTimes = Pick<AppointmentForm, 'startTime' | 'endTime' | 'allDay'>

const hour = 3600

/** Today it begins in the second half hour from now; on any other day at nine. */
function usualStart(day: Date, now: Date): number {
  const minutes = now.getHours() * 60 + now.getMinutes()
  const isToday = localDay(day) === localDay(now)
  return toSeconds(onDay(localDay(day), isToday ? minutes + 60 - (minutes % 30) : 9 * 60))
}

/** What the way to the form says of the time: a day, a moment of a day, or the very hours. */
export interface WantedTime {
  date?: string
  time?: string
  start?: string
  end?: string
  allDay?: string
  /** By a click on the calendar, which knows the start alone. */
  wasClick?: string
}

export const wantedDay = ({ date = '', time, start }: WantedTime): Date | undefined =>
  toDate(start) ?? toDate(time) ?? (getDateFromText(date) || undefined)

export function wantedTimes(wanted: WantedTime, now = new Date()): AppointmentTimes {
  const startTime = Number(wanted.start) || usualStart(wantedDay(wanted) ?? now, now)
  const endTime = Number(wanted.end) || startTime + hour
  return { startTime, endTime: Math.max(startTime, endTime), allDay: hasValue(wanted.allDay) }
}

type Undecided = Partial<AppointmentTimes & AppointmentForm['repeat']>

/** What a clock on the wall shows, in seconds. In the night of a change to summer time it goes faster. */
const wallTime = (time: number) => time - 60 * toDate(time)!.getTimezoneOffset()

/** The end once the start has changed. What lasts a day at most keeps its length, and no end lies before its start. */
export function endFor(start: number, end: number, formerStart: number | null): number {
  const length = wallTime(end) - wallTime(formerStart ?? end)
  if (length > 0 && length <= 24 * hour) return toSeconds(new Date(toDate(start)!.setSeconds(length)))
  return start >= end ? start + hour : end
}

/** Whether the times make sense yet. */
export const areDecided = ({ startTime, endTime, allDay, repeat }: AppointmentForm): boolean =>
  Boolean(startTime && (allDay || (endTime && endTime > startTime))) && !isEndWrong(repeat, startTime)

/** Times that make no sense yet are kept beside a draft's hidden entry, which can't hold them. */
export function undecidedTimes(form: AppointmentForm): Undecided {
  const { startTime, endTime, allDay, repeat } = form
  return areDecided(form) ? {} : { startTime, endTime, allDay, ...repeat }
}

export function withUndecided(form: AppointmentForm, { startTime, endTime, allDay, ...repeat }: Undecided = {}) {
  if (startTime === undefined) return form
  return {
    ...form,
    startTime,
    endTime: endTime ?? null,
    allDay: Boolean(allDay),
    repeat: { ...form.repeat, ...repeat },
  }
}

/** What a template says of the time: nothing that would grow old. */
export interface AppointmentTiming extends TemplateTiming {
  allDay?: boolean
  /** From start to end, in minutes. */
  timeUntilEnd?: number | string | null
  /** It leaves the time as it is. */
  ignoreTimeOptions?: boolean
}

export function appointmentTiming({ startTime, endTime, allDay, repeat }: AppointmentForm, now = new Date()) {
  if (!startTime) return {}
  const { timeUntilDeadline, daysUntilDeadline, ...rule } = templateTiming(startTime, repeat, now)
  const timing: AppointmentTiming = {
    ...rule,
    allDay,
    timeUntilStart: timeUntilDeadline,
    daysUntilStart: daysUntilDeadline,
    timeUntilEnd: Math.max(0, (endTime ?? startTime) - startTime) / 60,
  }
  return timing
}

/**
 * When something that is made of a template now begins and ends, and how it repeats. Whoever wanted a day gets that one,
 * or the next that fits the template's rule.
 */
export function templateTimes(options: AppointmentTiming, wanted: WantedTime, now = new Date()) {
  const day = hasValue(options.relativeHour) ? undefined : wantedDay(wanted)
  const from = day ? new Date(Math.max(now.getTime(), onDay(localDay(day)).getTime())) : now
  const hasDays = options.daysUntilStart !== undefined && options.daysUntilStart !== null
  const { deadline, repeat } = firstDate({ ...options, ...(day && hasDays && { daysUntilStart: 0 }) }, from)
  if (deadline === undefined || hasValue(options.ignoreTimeOptions)) return { times: wantedTimes(wanted, now), repeat }
  const startTime = Number(wanted.start) || deadline
  const length = Number(options.timeUntilEnd) * 60 || hour
  const endTime = (!hasValue(wanted.wasClick) && Number(wanted.end)) || startTime + length
  return { times: { startTime, endTime, allDay: hasValue(options.allDay) || hasValue(wanted.allDay) }, repeat }
}
