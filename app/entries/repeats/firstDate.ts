import { dateToDay, dayToDate } from '@/core/time/dates.ts'
import { toDate, toSeconds } from '@/core/time/dateTexts.ts'
import { dateOf, dayOf, weekdayOf } from '@api/time/days.ts'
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
      const firstDay = weekdays.find(day => weekdayOf(day) === (numberOf(options.dayInWeekMonth) || 7))!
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
  const day = nextDay(series, dayToDate(today, minutes) > now ? today : today + 1)!
  return { deadline: toSeconds(dayToDate(day, minutes)), repeat: { dayInMonth: intendedDayOfMonth(series, day) } }
}

function firstDay(options: TemplateTiming, minutes: number, now: Date): FirstDate {
  if (options.prioritizeRepeatOptions) return nextByRule(options, minutes, now)
  const days = numberOf(options.daysUntilDeadline ?? options.daysUntilStart)
  if (days === undefined) return { repeat: {} }
  const day = dateToDay(now) + days
  // "In two hours" means two hours, even if the clocks change in between.
  if (!isSet(options.relativeHour)) return { deadline: toSeconds(dayToDate(day, minutes)), repeat: {} }
  const sameTime = dayToDate(day, now.getHours() * 60 + now.getMinutes())
  return { deadline: toSeconds(sameTime) + minutes * 60, repeat: {} }
}

/** Calculates the first deadline of an entry made from a template now, and how it repeats. */
export function firstDate(options: TemplateTiming, now = new Date()): FirstDate {
  const minutes = numberOf(options.timeUntilDeadline ?? options.timeUntilStart)
  if (minutes === undefined) return { repeat: {} }
  const { deadline, repeat } = firstDay(options, minutes, now)
  const chosen = new Set(options.dayOfWeek?.map(Number))
  const lastDay = options.hasRepeats && options.repetitionEnding ? numberOf(options.repeatEnd) : undefined
  const choice: RepeatValues = {
    ...defaultRepeat(),
    ...repeat,
    useRepeats: Boolean(options.hasRepeats),
    repeatType: repeatTypes[options.repeatType ?? ''] ?? 'weekly',
    repeatRate: numberOf(options.rate) || 1,
    repeatdays: weekdays.map(day => chosen.has(day)),
    monthType: options.monthType === 'monthlyCount' ? 'monthlyCount' : 'monthlyFix',
    repeatEnd: lastDay === undefined ? null : noonOf(dateToDay(toDate(deadline) ?? now) + lastDay),
  }
  const { repeatdays, ...rest } = adjustToDeadline(choice, deadline)
  // If the template has neither a date nor weekdays, the form keeps its own.
  return { deadline, repeat: deadline || options.dayOfWeek ? { ...rest, repeatdays } : rest }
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
  const first = dateToDay(date)
  const timeUntilDeadline = date.getHours() * 60 + date.getMinutes()
  if (!choice.useRepeats) return { timeUntilDeadline, daysUntilDeadline: Math.max(0, first - dateToDay(now)) }
  const { repeatType, repeatRate, repeatdays, monthType, repeatEnd, dayInMonth } = adjustToDeadline(choice, deadline)
  const end = toDate(repeatEnd)
  const dayOfMonth = dayInMonth ?? date.getDate()
  return {
    timeUntilDeadline,
    hasRepeats: true,
    prioritizeRepeatOptions: true,
    repeatType,
    rate: repeatRate,
    ...(repeatType === 'weekly' && { dayOfWeek: weekdays.filter(day => repeatdays[day]) }),
    ...(repeatType === 'monthly' && {
      monthType,
      dayInMonth: dayOfMonth,
      repeatNumber: Math.ceil(dayOfMonth / 7),
      dayInWeekMonth: weekdayOf(first),
    }),
    // The year is a leap year, so that 29 February is valid.
    ...(repeatType === 'annual' && { annualDate: noonOf(dayOf({ ...dateOf(first), year: 2024, dayOfMonth })) }),
    ...(end && { repetitionEnding: true, repeatEnd: Math.max(0, dateToDay(end) - first) }),
  }
}
