import { dateToDay, dayToDate } from '@/core/time/dates.ts'
import { toDate, toSeconds } from '@/core/time/dateTexts.ts'
import { dateOf, dayOf, weekdayOf, type Day } from '@api/time/days.ts'
import { intendedDayOfMonth, nextDay, type Series } from '@api/time/repeats.ts'
import { adjustToDeadline, noonOf, defaultRepeat, weekdays, type RepeatValues } from './repeatRule.ts'

type StoredNumber = number | string | null

/**
 * When entries made from a template are due, relative to the day of their creation. Appointments have a start instead
 * of a deadline.
 */
export interface TemplateTiming {
  /** Minutes after midnight. With `relativeHour`, minutes from now. */
  timeUntilDeadline?: StoredNumber
  timeUntilStart?: StoredNumber
  daysUntilDeadline?: StoredNumber
  daysUntilStart?: StoredNumber
  relativeHour?: boolean | StoredNumber
  /** Whether the repeat rule determines the first date. */
  prioritizeRepeatOptions?: boolean
  hasRepeats?: boolean
  repeatType?: string
  rate?: StoredNumber
  /** Sunday is 0. */
  dayOfWeek?: (number | string)[]
  monthType?: string
  dayInMonth?: StoredNumber
  /** Which of these weekdays in the month, from 1 to 5: 2 means the second Monday, for example. */
  repeatNumber?: StoredNumber
  /** Monday is 1, Sunday 7. */
  dayInWeekMonth?: StoredNumber
  /** Date of a yearly repetition, in Unix seconds. The year doesn't matter. */
  annualDate?: StoredNumber
  repetitionEnding?: boolean
  /** Last date of the repetition, in days after the first one. */
  repeatEnd?: StoredNumber
}

export interface FirstDate {
  /** Unix seconds. Undefined if the template doesn't set a date. */
  deadline?: number
  repeat: Partial<RepeatValues>
}

const isSet = (value: unknown) => value !== undefined && value !== null && value !== '' && value !== false
/** Parses a stored number, which may be a string. */
const numberOf = (value: unknown) => (isSet(value) && Number.isFinite(Number(value)) ? Number(value) : undefined)

const repeatTypes: Record<string, RepeatValues['repeatType']> = {
  daily: 'daily',
  weekly: 'weekly',
  monthly: 'monthly',
  annual: 'annual',
}

/** Converts the template's rule to a series without a start, to calculate its next date. */
function seriesOf(options: TemplateTiming): Series {
  const defaults: Series = { type: 'daily', rate: 1, dayOfWeek: [], firstDay: 0, lastDay: null }
  const dayInMonth = numberOf(options.dayInMonth) ?? 1
  switch (options.repeatType) {
    case 'weekly': {
      const dayOfWeek = (options.dayOfWeek ?? []).map(day => Number(day) || 7)
      return dayOfWeek.length ? { ...defaults, type: 'weekly', dayOfWeek } : defaults
    }
    case 'monthly': {
      if (options.monthType !== 'monthlyCount') return { ...defaults, type: 'monthly', dayInMonth }
      // The series has the weekday of its first day. The n-th weekday of a month is on day 7 * n at the latest.
      const weekday = numberOf(options.dayInWeekMonth) || 7
      const firstDay = weekdays.find(day => weekdayOf(day) === weekday)!
      return { ...defaults, type: 'monthCount', firstDay, dayInMonth: 7 * (numberOf(options.repeatNumber) ?? 1) }
    }
    case 'annual': {
      const date = toDate(numberOf(options.annualDate)) ?? new Date()
      // The year is a leap year, so that 29 February is valid.
      return { ...defaults, type: 'annual', firstDay: dayOf({ ...dateOf(dateToDay(date)), year: 1972 }) }
    }
    default:
      return defaults
  }
}

/** Returns the next date of a template's repetition whose time isn't past yet. */
function nextByRule(options: TemplateTiming, minutes: number, now: Date): FirstDate {
  const series = seriesOf(options)
  const today = dateToDay(now)
  const isPossibleToday = dayToDate(today, minutes) > now
  const day = nextDay(series, isPossibleToday ? today : today + 1)!
  return { deadline: toSeconds(dayToDate(day, minutes)), repeat: { dayInMonth: intendedDayOfMonth(series, day) } }
}

/** Returns the first date, and what the template's rule says about its day of the month. */
function firstDay(options: TemplateTiming, minutes: number, now: Date): FirstDate {
  if (options.prioritizeRepeatOptions) return nextByRule(options, minutes, now)
  const daysFromNow = numberOf(options.daysUntilDeadline ?? options.daysUntilStart)
  if (daysFromNow === undefined) return { repeat: {} }
  const day = dateToDay(now) + daysFromNow
  const isTimeOfDay = !isSet(options.relativeHour)
  if (isTimeOfDay) return { deadline: toSeconds(dayToDate(day, minutes)), repeat: {} }

  // "In two hours" means two hours, even if the clocks change in between.
  const currentTimeOnDay = dayToDate(day, now.getHours() * 60 + now.getMinutes())
  return { deadline: toSeconds(currentTimeOnDay) + minutes * 60, repeat: {} }
}

/** Calculates the first deadline of an entry made from a template now, and how it repeats. */
export function firstDate(options: TemplateTiming, now = new Date()): FirstDate {
  const minutes = numberOf(options.timeUntilDeadline ?? options.timeUntilStart)
  if (minutes === undefined) return { repeat: {} }
  const { deadline, repeat } = firstDay(options, minutes, now)
  const selectedWeekdays = (options.dayOfWeek ?? []).map(Number)
  const values: RepeatValues = {
    ...defaultRepeat(),
    ...repeat,
    useRepeats: Boolean(options.hasRepeats),
    repeatType: repeatTypes[options.repeatType ?? ''] ?? 'weekly',
    repeatRate: numberOf(options.rate) || 1,
    repeatdays: weekdays.map(day => selectedWeekdays.includes(day)),
    monthType: options.monthType === 'monthlyCount' ? 'monthlyCount' : 'monthlyFix',
    repeatEnd: lastDateOf(options, toDate(deadline) ?? now),
  }
  const { repeatdays, ...otherValues } = adjustToDeadline(values, deadline)
  // If the template has neither a date nor weekdays, the form keeps its own.
  const hasWeekdays = Boolean(deadline || options.dayOfWeek)
  return { deadline, repeat: hasWeekdays ? { ...otherValues, repeatdays } : otherValues }
}

/** Returns when the repetition ends, in Unix seconds. Null if it doesn't. */
function lastDateOf({ hasRepeats, repetitionEnding, repeatEnd }: TemplateTiming, start: Date): number | null {
  if (!hasRepeats || !repetitionEnding) return null
  const daysAfterStart = numberOf(repeatEnd)
  return daysAfterStart === undefined ? null : noonOf(dateToDay(start) + daysAfterStart)
}

/**
 * Returns the timing to store in a template that is made from a form: the rule of a series, otherwise the time of day
 * and the number of days until then.
 */
export function templateTiming(
  deadline: number | null | undefined,
  choice: RepeatValues,
  now = new Date(),
): TemplateTiming {
  const date = toDate(deadline)
  if (!date) return {}
  const firstDay = dateToDay(date)
  const timeUntilDeadline = date.getHours() * 60 + date.getMinutes()
  if (!choice.useRepeats) {
    const daysUntilDeadline = Math.max(0, firstDay - dateToDay(now))
    return { timeUntilDeadline, daysUntilDeadline }
  }

  const values = adjustToDeadline(choice, deadline)
  const timing: TemplateTiming = {
    timeUntilDeadline,
    hasRepeats: true,
    prioritizeRepeatOptions: true,
    repeatType: values.repeatType,
    rate: values.repeatRate,
    ...repeatedDays(values, firstDay),
  }
  const end = toDate(values.repeatEnd)
  if (end) {
    timing.repetitionEnding = true
    timing.repeatEnd = Math.max(0, dateToDay(end) - firstDay)
  }
  return timing
}

/** Returns on which days of the week, month or year a series repeats. */
function repeatedDays({ repeatType, repeatdays, monthType, dayInMonth }: RepeatValues, firstDay: Day): TemplateTiming {
  const dayOfMonth = dayInMonth ?? dateOf(firstDay).dayOfMonth
  switch (repeatType) {
    case 'weekly':
      return { dayOfWeek: weekdays.filter(day => repeatdays[day]) }
    case 'monthly':
      return {
        monthType,
        dayInMonth: dayOfMonth,
        repeatNumber: Math.ceil(dayOfMonth / 7),
        dayInWeekMonth: weekdayOf(firstDay),
      }
    case 'annual':
      // The year is a leap year, so that 29 February is valid.
      return { annualDate: noonOf(dayOf({ ...dateOf(firstDay), year: 2024, dayOfMonth })) }
    case 'daily':
      return {}
  }
}
