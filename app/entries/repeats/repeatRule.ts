import { localDay, onDay } from '@/core/time/dates.ts'
import { toDate, toSeconds } from '@/core/time/dateTexts.ts'
import type { Day } from '@api/days.ts'
import { localTime, momentOf } from '@api/localTime.ts'
import { isMeant, type RepeatRule } from '@api/repeats.ts'
import type { TaskEditRequest } from '@api/taskEditing.ts'

/** How an entry repeats, as its form holds it: by the calendar of this device. */
export interface RepeatChoice {
  useRepeats: boolean
  repeatType: 'daily' | 'weekly' | 'monthly' | 'annual'
  /** Every n-th day, week, month or year. */
  repeatRate: number
  /** Sunday is 0. */
  repeatdays: boolean[]
  /** On the same day of the month, or on the same weekday, such as the second Monday. */
  monthType: 'monthlyFix' | 'monthlyCount'
  /** Some time of the last day, in unix seconds; null without an end. */
  repeatEnd: number | null
  /** As in a `RepeatRule`. */
  dayInMonth?: number
}

export const weekdays = [0, 1, 2, 3, 4, 5, 6]

/** What is offered to whoever switches repeats on. */
export const noRepeat = (): RepeatChoice => ({
  useRepeats: false,
  repeatType: 'weekly',
  repeatRate: 1,
  repeatdays: weekdays.map(() => false),
  monthType: 'monthlyFix',
  repeatEnd: null,
})

const noon = 12 * 3600
const deviceZone = () => Intl.DateTimeFormat().resolvedOptions().timeZone

/** By how many days the hotel's calendar is ahead of this device's when the entry is due. */
const daysAhead = (deadline: number, timezone: string) =>
  localTime(deadline, timezone).day - localDay(new Date(deadline * 1000))

/** The middle of a day on this device. */
export const noonHere = (day: Day): number => toSeconds(onDay(day, 12 * 60))

/** Some time of a rule's last day, as this device's calendar has it. `timezone` is the hotel's. */
export function endHere({ end }: RepeatRule, time: number | null | undefined, timezone = deviceZone()): number | null {
  const ahead = time ? daysAhead(time, timezone) : 0
  return end ? noonHere(localTime(end, 'UTC').day - ahead) : null
}

/** What a form shows of an entry's rule. `timezone` is the hotel's. */
export function repeatFromEntry(
  repeat: RepeatRule | undefined,
  deadline: number | null | undefined,
  timezone = deviceZone(),
): RepeatChoice {
  if (!repeat || repeat.type === 'noRepeat') return daysFollowDeadline(noRepeat(), deadline)
  const { type, rate, dayOfWeek = [], dayInMonth } = repeat
  const ahead = deadline ? daysAhead(deadline, timezone) : 0
  // A day that was moved has left the one that its series is meant for.
  const hasMoved = !deadline || !isMeant({ type, firstDay: localTime(deadline, timezone).day, dayInMonth })
  const chosen = new Set(dayOfWeek.map(day => (day - ahead + 7) % 7))
  const choice: RepeatChoice = {
    useRepeats: true,
    repeatType: type === 'monthCount' ? 'monthly' : type,
    repeatRate: Number(rate) || 1,
    repeatdays: weekdays.map(day => chosen.has(day)),
    monthType: type === 'monthCount' ? 'monthlyCount' : 'monthlyFix',
    repeatEnd: endHere(repeat, deadline, timezone),
    ...(dayInMonth && !hasMoved && { dayInMonth }),
  }
  return daysFollowDeadline(choice, deadline)
}

/** The form's choice as it travels. `timezone` is the hotel's. */
export function repeatToRequest(
  choice: RepeatChoice,
  deadline: number | null | undefined,
  timezone = deviceZone(),
): Pick<TaskEditRequest['timeOptions'], 'repeatType' | 'rate' | 'dayOfWeek' | 'repeatEndDate' | 'dayInMonth'> {
  if (!choice.useRepeats || !deadline) return { repeatType: 'noRepeat' }
  const { repeatType, repeatRate, repeatdays, monthType, dayInMonth } = daysFollowDeadline(choice, deadline)
  const ahead = daysAhead(deadline, timezone)
  const end = toDate(choice.repeatEnd)
  return {
    repeatType: repeatType === 'monthly' && monthType === 'monthlyCount' ? 'monthCount' : repeatType,
    rate: repeatRate,
    ...(repeatType === 'weekly' && {
      dayOfWeek: weekdays.filter(day => repeatdays[day]).map(day => ((day + ahead + 6) % 7) + 1),
    }),
    ...(end && { repeatEndDate: `@${momentOf({ day: localDay(end) + ahead, seconds: noon }, timezone)}` }),
    ...(dayInMonth && { dayInMonth }),
  }
}

/**
 * The weekday on which the entry is due is always among the chosen ones. When the deadline moves to another one, those
 * that were chosen beside the `former` go, unless the others stay with what moves.
 */
export function daysFollowDeadline(
  choice: RepeatChoice,
  deadline: number | null | undefined,
  former?: number | null,
  othersStay = false,
): RepeatChoice {
  const [date, before] = [toDate(deadline), toDate(former)]
  if (!date) return choice
  const keepsWeekday = !before || before.getDay() === date.getDay()
  const keepsDate = !before || localDay(before) === localDay(date)
  const stays = (day: number) => keepsWeekday || (othersStay && day !== before.getDay())
  return {
    ...choice,
    repeatdays: weekdays.map(day => day === date.getDay() || (stays(day) && Boolean(choice.repeatdays[day]))),
    dayInMonth: keepsDate ? choice.dayInMonth : undefined,
  }
}

/** The last day can't be read, or lies before the first one. */
export function isEndWrong({ useRepeats, repeatEnd }: RepeatChoice, deadline: number | null | undefined): boolean {
  if (!useRepeats || repeatEnd == null) return false
  const [end, first] = [toDate(repeatEnd), toDate(deadline)]
  return !end || Boolean(first && localDay(end) < localDay(first))
}
