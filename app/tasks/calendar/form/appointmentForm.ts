import { getDateFromText, toDate, toSeconds } from '@/core/time/dateTexts.ts'
import { dateToDay, dayToDate } from '@/core/time/dates.ts'
import type { TagInputItem } from '@/core/people/recipients.ts'
import { hasValue } from '@/core/text.ts'
import { firstDate, templateTiming, type TemplateTiming } from '@/entries/repeats/firstDate.ts'
import { adjustToDeadline, isEndInvalid, defaultRepeat, type RepeatValues } from '@/entries/repeats/repeatRule.ts'

/** Values of the appointment form. */
export interface AppointmentForm {
  headline: string
  /** HTML. */
  body: string
  /** ID as text; null until a calendar is selected. */
  calendarID: string | null
  /** Unix seconds. All-day appointments take place on the local dates of these times. */
  startTime: number | null
  endTime: number | null
  allDay: boolean
  repeat: RepeatValues
  recipientList: TagInputItem[]
  /** Whether everybody in the hotel is invited. */
  toAll: boolean
  /** Whether participants are asked if they will attend. */
  participation: boolean
  /** Whether all users may read the appointment; null until the author has decided that. */
  public: boolean | null
  recipientEdit: boolean
  location: TagInputItem[]
  tags: TagInputItem[]
  /** When to remind the recipients: minutes before the start, or "no". */
  remindRecipients: string
  remindCreater: string
  remindSubscriber: string
  /** Can't be edited in this form. Saving sends it back unchanged. */
  finishType: string
  notificationConfig: Record<string, boolean>
  sendCreateNotification: boolean
  newCreater: TagInputItem[]
}

export const defaultNotifications: AppointmentForm['notificationConfig'] = {
  commentCreater: true,
  commentSubscriber: false,
  commentRecipient: true,
  // The author needs no notification about their own entry.
  createCreater: false,
  createSubscriber: false,
  createRecipient: true,
}

/** Returns the values of an empty form. Without `times`, the appointment starts within the next hour and a half. */
export const newAppointmentForm = (times: AppointmentTimes = requestedTimes({})): AppointmentForm => ({
  headline: '',
  body: '',
  calendarID: null,
  ...times,
  repeat: adjustToDeadline(defaultRepeat(), times.startTime),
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
  notificationConfig: { ...defaultNotifications },
  sendCreateNotification: true,
  newCreater: [],
})

export type AppointmentTimes = Pick<AppointmentForm, 'startTime' | 'endTime' | 'allDay'>

const secondsPerHour = 3600

/** Default start: today the second half hour from now (10:10 → 11:00), on other days 9:00. */
function defaultStart(date: Date, now: Date): number {
  const day = dateToDay(date)
  if (day !== dateToDay(now)) return toSeconds(dayToDate(day, 9 * 60))
  const minutes = now.getHours() * 60 + now.getMinutes()
  return toSeconds(dayToDate(day, minutes + 60 - (minutes % 30)))
}

/** Time parameters of the form's URL: a day (`date`, or the date of `time`), or exact times. */
export interface RequestedTime {
  date?: string
  time?: string
  start?: string
  end?: string
  allDay?: string
  /** Set if the user clicked on the calendar: only the start is known then. */
  wasClick?: string
}

export const requestedDay = ({ date = '', time, start }: RequestedTime): Date | undefined =>
  toDate(start) ?? toDate(time) ?? (getDateFromText(date) || undefined)

export function requestedTimes(requested: RequestedTime, now = new Date()): AppointmentTimes {
  const startTime = Number(requested.start) || defaultStart(requestedDay(requested) ?? now, now)
  const endTime = Number(requested.end) || startTime + secondsPerHour
  return { startTime, endTime: Math.max(startTime, endTime), allDay: hasValue(requested.allDay) }
}

type InvalidTimes = Partial<AppointmentTimes & AppointmentForm['repeat']>

/** Local clock time in seconds, without the jumps of daylight saving time. */
const wallTime = (time: number) => time - 60 * toDate(time)!.getTimezoneOffset()

/**
 * Returns the new end after the start has changed. An appointment of up to a day keeps its length, and the end never
 * precedes the start.
 */
export function adjustedEnd(start: number, end: number, previousStart: number | null): number {
  const length = wallTime(end) - wallTime(previousStart ?? end)
  const keepsLength = length > 0 && length <= 24 * secondsPerHour
  // `setSeconds()` counts in local clock time, like `length`.
  if (keepsLength) return toSeconds(new Date(toDate(start)!.setSeconds(length)))
  return start >= end ? start + secondsPerHour : end
}

/** Whether start, end and repeat rule are complete and consistent. */
export function areTimesValid({ startTime, endTime, allDay, repeat }: AppointmentForm): boolean {
  if (!startTime || isEndInvalid(repeat, startTime)) return false
  // Only the dates of an all-day appointment count, so its end may be at the same time as its start.
  return allDay || Boolean(endTime && endTime > startTime)
}

/**
 * Returns the times of the form if they are inconsistent. They are stored beside the draft, because its hidden entry
 * can't hold them.
 */
export function invalidTimes(form: AppointmentForm): InvalidTimes {
  const { startTime, endTime, allDay, repeat } = form
  return areTimesValid(form) ? {} : { startTime, endTime, allDay, ...repeat }
}

/** Returns the form with the inconsistent times that `invalidTimes()` has stored beside the draft, if there are any. */
export function withInvalidTimes(form: AppointmentForm, { startTime, endTime, allDay, ...repeat }: InvalidTimes = {}) {
  if (startTime === undefined) return form
  return {
    ...form,
    startTime,
    endTime: endTime ?? null,
    allDay: Boolean(allDay),
    repeat: { ...form.repeat, ...repeat },
  }
}

/** Times of a template. They are relative, since dates would become outdated. */
export interface AppointmentTiming extends TemplateTiming {
  allDay?: boolean
  /** Minutes from start to end. */
  timeUntilEnd?: number | string | null
  /** Whether the template leaves the time of the appointment unchanged. */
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
 * Returns start, end and repeat rule of an appointment that is created from a template now. If a day was requested, it
 * begins on that day, or on the next one that fits the template's repeat rule.
 */
export function templateTimes(options: AppointmentTiming, requested: RequestedTime, now = new Date()) {
  const { deadline: templateStart, repeat } = firstDateOn(options, requested, now)
  if (templateStart === undefined || hasValue(options.ignoreTimeOptions)) {
    return { times: requestedTimes(requested, now), repeat }
  }

  const startTime = Number(requested.start) || templateStart
  const length = Number(options.timeUntilEnd) * 60 || secondsPerHour
  // After a click on the calendar, only the start is known.
  const requestedEnd = hasValue(requested.wasClick) ? 0 : Number(requested.end)
  const endTime = requestedEnd || startTime + length
  const allDay = hasValue(options.allDay) || hasValue(requested.allDay)
  return { times: { startTime, endTime, allDay }, repeat }
}

/** Returns the values of a new appointment with the content of a template, whose times are calculated from now. */
export function valuesFromTemplate(
  content: AppointmentForm,
  options: AppointmentTiming,
  requested: RequestedTime,
): AppointmentForm {
  const { times, repeat } = templateTimes(options, requested)
  return { ...content, ...times, repeat: { ...content.repeat, ...repeat } }
}

/** Returns the values of a template that is edited. If it has no time, the user has to select one. */
export function valuesOfEditedTemplate(
  content: AppointmentForm,
  options: AppointmentTiming,
  requested: RequestedTime,
): AppointmentForm {
  const values = valuesFromTemplate(content, options, requested)
  const hasTime = 'timeUntilStart' in options
  return hasTime ? values : { ...values, startTime: null, endTime: null }
}

/** Returns the first date by the rule of a template, counted from the requested day, or else from now. */
function firstDateOn(options: AppointmentTiming, requested: RequestedTime, now: Date) {
  // A template for "in two hours" always counts from now.
  const date = hasValue(options.relativeHour) ? undefined : requestedDay(requested)
  if (!date) return firstDate(options, now)

  const startOfDay = dayToDate(dateToDay(date))
  const from = startOfDay > now ? startOfDay : now
  const countsDays = options.daysUntilStart !== undefined && options.daysUntilStart !== null
  // The requested day replaces the number of days until the start.
  return firstDate(countsDays ? { ...options, daysUntilStart: 0 } : options, from)
}
