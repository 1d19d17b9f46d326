import { localDay, onDay } from '@/core/time/dates.ts'
import { toDate, toSeconds } from '@/core/time/dateTexts.ts'
import { dateOf, dayOf, weekdayOf } from '@api/time/days.ts'
import { meantDay, nextDay, type Series } from '@api/time/repeats.ts'
import { daysFollowDeadline, noonHere, noRepeat, weekdays, type RepeatChoice } from './repeatRule.ts'

type Count = number | string | null

/** What a template says of the time: nothing that would grow old. Appointments have a start in place of a deadline. */
export interface TemplateTiming {
  /** Minutes after midnight, or from now on with `relativeHour`. */
  timeUntilDeadline?: Count
  timeUntilStart?: Count
  daysUntilDeadline?: Count
  daysUntilStart?: Count
  relativeHour?: boolean | Count
  /** The next day on which it repeats is the first one. */
  prioritizeRepeatOptions?: boolean
  hasRepeats?: boolean
  repeatType?: string
  rate?: Count
  /** Sunday is 0. */
  dayOfWeek?: (number | string)[]
  monthType?: string
  dayInMonth?: Count
  /** 1 to 5: which one of the month's weekdays. */
  repeatNumber?: Count
  /** Monday is 1, Sunday 7. */
  dayInWeekMonth?: Count
  /** Any year's, in unix seconds. */
  annualDate?: Count
  repetitionEnding?: boolean
  /** In days after the first one. */
  repeatEnd?: Count
}

export interface FirstDate {
  /** In unix seconds. Missing where the template leaves it to its content. */
  deadline?: number
  repeat: Partial<RepeatChoice>
}

const isSet = (value: unknown) => value !== undefined && value !== null && value !== '' && value !== false
/** What is stored may hold numbers as texts. */
const numberOf = (value: unknown) => (isSet(value) && Number.isFinite(Number(value)) ? Number(value) : undefined)

const repeatTypes: Record<string, RepeatChoice['repeatType']> = {
  daily: 'daily',
  weekly: 'weekly',
  monthly: 'monthly',
  annual: 'annual',
}

/** The template's rule as a series that has always been there, so that its next day can be asked for. */
function seriesOf(options: TemplateTiming): Series {
  const usual: Series = { type: 'daily', rate: 1, dayOfWeek: [], firstDay: 0, lastDay: null }
  const dayInMonth = numberOf(options.dayInMonth) ?? 1
  switch (options.repeatType) {
    case 'weekly': {
      const dayOfWeek = (options.dayOfWeek ?? []).map(day => Number(day) || 7)
      return dayOfWeek.length ? { ...usual, type: 'weekly', dayOfWeek } : usual
    }
    case 'monthly': {
      if (options.monthType !== 'monthlyCount') return { ...usual, type: 'monthly', dayInMonth }
      const firstDay = weekdays.find(day => weekdayOf(day) === (numberOf(options.dayInWeekMonth) || 7))!
      return { ...usual, type: 'monthCount', firstDay, dayInMonth: 7 * (numberOf(options.repeatNumber) ?? 1) }
    }
    case 'annual': {
      const date = toDate(numberOf(options.annualDate)) ?? new Date()
      // A leap year has every date.
      return { ...usual, type: 'annual', firstDay: dayOf({ ...dateOf(localDay(date)), year: 1972 }) }
    }
    default:
      return usual
  }
}

/** The next day of the template's rule on which this time is still to come. */
function nextOfRule(options: TemplateTiming, minutes: number, now: Date): FirstDate {
  const series = seriesOf(options)
  const today = localDay(now)
  const day = nextDay(series, onDay(today, minutes) > now ? today : today + 1)!
  return { deadline: toSeconds(onDay(day, minutes)), repeat: { dayInMonth: meantDay(series, day) } }
}

function firstDay(options: TemplateTiming, minutes: number, now: Date): FirstDate {
  if (options.prioritizeRepeatOptions) return nextOfRule(options, minutes, now)
  const days = numberOf(options.daysUntilDeadline ?? options.daysUntilStart)
  if (days === undefined) return { repeat: {} }
  const day = localDay(now) + days
  // Two hours from now are two hours, even when the clocks change in between.
  if (!isSet(options.relativeHour)) return { deadline: toSeconds(onDay(day, minutes)), repeat: {} }
  const sameTime = onDay(day, now.getHours() * 60 + now.getMinutes())
  return { deadline: toSeconds(sameTime) + minutes * 60, repeat: {} }
}

/** When something that is made of a template now is due for the first time, and how it repeats. */
export function firstDate(options: TemplateTiming, now = new Date()): FirstDate {
  const minutes = numberOf(options.timeUntilDeadline ?? options.timeUntilStart)
  if (minutes === undefined) return { repeat: {} }
  const { deadline, repeat } = firstDay(options, minutes, now)
  const chosen = new Set(options.dayOfWeek?.map(Number))
  const lastDay = options.hasRepeats && options.repetitionEnding ? numberOf(options.repeatEnd) : undefined
  const choice: RepeatChoice = {
    ...noRepeat(),
    ...repeat,
    useRepeats: Boolean(options.hasRepeats),
    repeatType: repeatTypes[options.repeatType ?? ''] ?? 'weekly',
    repeatRate: numberOf(options.rate) || 1,
    repeatdays: weekdays.map(day => chosen.has(day)),
    monthType: options.monthType === 'monthlyCount' ? 'monthlyCount' : 'monthlyFix',
    repeatEnd: lastDay === undefined ? null : noonHere(localDay(toDate(deadline) ?? now) + lastDay),
  }
  const { repeatdays, ...rest } = daysFollowDeadline(choice, deadline)
  // Nothing is known of the weekdays where both are left to the content.
  return { deadline, repeat: deadline || options.dayOfWeek ? { ...rest, repeatdays } : rest }
}

/** What a template keeps of a form's time: of a series its rule, otherwise the time of day and how many days are left. */
export function templateTiming(
  deadline: number | null | undefined,
  choice: RepeatChoice,
  now = new Date(),
): TemplateTiming {
  const date = toDate(deadline)
  if (!date) return {}
  const first = localDay(date)
  const timeUntilDeadline = date.getHours() * 60 + date.getMinutes()
  if (!choice.useRepeats) return { timeUntilDeadline, daysUntilDeadline: Math.max(0, first - localDay(now)) }
  const { repeatType, repeatRate, repeatdays, monthType, repeatEnd, dayInMonth } = daysFollowDeadline(choice, deadline)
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
    // In a leap year, which has every date.
    ...(repeatType === 'annual' && { annualDate: noonHere(dayOf({ ...dateOf(first), year: 2024, dayOfMonth })) }),
    ...(end && { repetitionEnding: true, repeatEnd: Math.max(0, localDay(end) - first) }),
  }
}
