import { dateToDay, dayToDate } from '@/core/time/dates.ts'
import { toDate, toSeconds } from '@/core/time/dateTexts.ts'
import { deviceTimezone } from '@/core/timeZones/timeZones.ts'
import type { Day } from '@api/time/days.ts'
import { localTime, toUnixTime } from '@api/time/localTime.ts'
import { startsOnIntendedDay, type RepeatRule } from '@api/time/repeats.ts'
import type { EditMode, TaskEditRequest } from '@api/tasks/taskEditing.ts'

/** The repeat settings in a form, in this device's time zone. */
export interface RepeatValues {
  useRepeats: boolean
  repeatType: 'daily' | 'weekly' | 'monthly' | 'annual'
  /** Every n-th day, week, month or year. */
  repeatRate: number
  /** One flag per weekday, from Sunday to Saturday. */
  repeatdays: boolean[]
  /** Whether the entry repeats on the same day of the month, or on the same weekday, such as the second Monday. */
  monthType: 'monthlyFix' | 'monthlyCount'
  /** Any time on the last day, in Unix seconds. Null without an end. */
  repeatEnd: number | null
  /** The intended day of the month, as in `RepeatRule`. */
  dayInMonth?: number
  /** Only set if this occurrence was moved: any time on its original date in the series, on which the rule is based. */
  planned?: number
}

export const weekdays = [0, 1, 2, 3, 4, 5, 6]

/** The initial settings, with repeating switched off. */
export const defaultRepeat = (): RepeatValues => ({
  useRepeats: false,
  repeatType: 'weekly',
  repeatRate: 1,
  repeatdays: weekdays.map(() => false),
  monthType: 'monthlyFix',
  repeatEnd: null,
})

const noonSeconds = 12 * 3600

/** By how many days (-1 to 1) the hotel's date is ahead of this device's date at the deadline. */
const daysAhead = (deadline: number, timezone: string) =>
  localTime(deadline, timezone).day - dateToDay(new Date(deadline * 1000))

/** Noon of a day in this device's time zone, in Unix seconds. */
export const noonOf = (day: Day): number => toSeconds(dayToDate(day, 12 * 60))

/**
 * Converts a date of a rule to this device's time zone, for an entry that is due at `time`. `timezone` is the hotel's.
 */
function toDeviceDate(date: number, time: number | null | undefined, timezone: string): number {
  const ahead = time ? daysAhead(time, timezone) : 0
  return noonOf(localTime(date, 'UTC').day - ahead)
}

/** Any time on the last day of a rule, in this device's time zone. */
export const endOnDevice = (
  { end }: RepeatRule,
  time: number | null | undefined,
  timezone = deviceTimezone(),
): number | null => (end ? toDeviceDate(end, time, timezone) : null)

/** The weekdays of a rule in this device's time zone. Sunday is 0. */
export function weekdaysOnDevice(
  { dayOfWeek = [] }: RepeatRule,
  time: number | null | undefined,
  timezone = deviceTimezone(),
): number[] {
  const ahead = time ? daysAhead(time, timezone) : 0
  return dayOfWeek.map(day => (day - ahead + 7) % 7)
}

/** Converts an entry's repeat rule to form values. `timezone` is the hotel's. */
export function repeatFromEntry(
  repeat: RepeatRule | undefined,
  deadline: number | null | undefined,
  timezone = deviceTimezone(),
  editMode?: EditMode,
): RepeatValues {
  if (!repeat || repeat.type === 'noRepeat') return adjustToDeadline(defaultRepeat(), deadline)
  const { type, rate, dayInMonth, planned } = repeat
  const selectedWeekdays = weekdaysOnDevice(repeat, deadline, timezone)
  const values: RepeatValues = {
    // If the user edits only this occurrence, it doesn't repeat.
    useRepeats: editMode !== 'onlyMe',
    repeatType: type === 'monthCount' ? 'monthly' : type,
    repeatRate: Number(rate) || 1,
    repeatdays: weekdays.map(day => selectedWeekdays.includes(day)),
    monthType: type === 'monthCount' ? 'monthlyCount' : 'monthlyFix',
    repeatEnd: endOnDevice(repeat, deadline, timezone),
  }
  if (!deadline) return values

  // A moved occurrence no longer falls on the planned day of the month.
  const firstDay = localTime(deadline, timezone).day
  if (dayInMonth && startsOnIntendedDay({ type, firstDay, dayInMonth })) values.dayInMonth = dayInMonth

  // If this occurrence was moved, the later ones still follow the rule of its planned date.
  const plannedDate = planned && editMode === 'future' ? toDeviceDate(planned, deadline, timezone) : undefined
  const isOnPlannedDate = plannedDate === noonOf(dateToDay(new Date(deadline * 1000)))
  if (plannedDate && !isOnPlannedDate) return { ...values, planned: plannedDate }
  return adjustToDeadline(values, deadline)
}

type RepeatRequest = Pick<
  TaskEditRequest['timeOptions'],
  'repeatType' | 'rate' | 'dayOfWeek' | 'repeatEndDate' | 'dayInMonth'
>

/** Converts the repeat settings of a form to a request. `timezone` is the hotel's. */
export function repeatToRequest(
  choice: RepeatValues,
  deadline: number | null | undefined,
  timezone = deviceTimezone(),
): RepeatRequest {
  if (!choice.useRepeats || !deadline) return { repeatType: 'noRepeat' }
  const { repeatType, repeatRate, repeatdays, monthType, dayInMonth } = adjustToDeadline(choice, deadline)
  const ahead = daysAhead(deadline, timezone)
  const request: RepeatRequest = { repeatType, rate: repeatRate }

  if (repeatType === 'monthly' && monthType === 'monthlyCount') request.repeatType = 'monthCount'
  if (repeatType === 'weekly') {
    const selectedWeekdays = weekdays.filter(day => repeatdays[day])
    // In requests, Monday is 1 and Sunday 7.
    request.dayOfWeek = selectedWeekdays.map(day => ((day + ahead + 6) % 7) + 1)
  }
  const end = toDate(choice.repeatEnd)
  if (end) {
    const endTime = toUnixTime({ day: dateToDay(end) + ahead, seconds: noonSeconds }, timezone)
    request.repeatEndDate = `@${endTime}`
  }
  if (dayInMonth) request.dayInMonth = dayInMonth
  return request
}

/**
 * Adjusts the repeat settings to a new deadline. Its weekday is always selected, unless only this occurrence was moved
 * there. If the weekday changes, the other selected weekdays are dropped, or kept with `othersStay`.
 */
export function adjustToDeadline(
  choice: RepeatValues,
  deadline: number | null | undefined,
  previousDeadline?: number | null,
  othersStay = false,
): RepeatValues {
  const due = toDate(deadline)
  const previousDue = toDate(previousDeadline)
  if (!due) return choice
  const keepsWeekday = !previousDue || previousDue.getDay() === due.getDay()
  const keepsDate = !previousDue || dateToDay(previousDue) === dateToDay(due)
  const planned = keepsDate ? choice.planned : undefined
  const wasMovedAlone = Boolean(planned)

  const isSelected = (day: number) => {
    if (day === due.getDay() && !wasMovedAlone) return true
    const staysSelected = keepsWeekday || (othersStay && day !== previousDue.getDay())
    return staysSelected && Boolean(choice.repeatdays[day])
  }
  return {
    ...choice,
    repeatdays: weekdays.map(isSelected),
    dayInMonth: keepsDate ? choice.dayInMonth : undefined,
    planned,
  }
}

/** Whether the last day is invalid, or before the first one. */
export function isEndInvalid(choice: RepeatValues, deadline: number | null | undefined): boolean {
  const { useRepeats, repeatEnd, planned } = choice
  if (!useRepeats || repeatEnd == null) return false
  const lastDate = toDate(repeatEnd)
  if (!lastDate) return true
  const firstDate = toDate(planned ?? deadline)
  return firstDate !== undefined && dateToDay(lastDate) < dateToDay(firstDate)
}
