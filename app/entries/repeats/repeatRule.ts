import { localDay, onDay } from '@/core/time/dates.ts'
import { toDate, toSeconds } from '@/core/time/dateTexts.ts'
import { deviceTimezone } from '@/core/timeZones/timeZones.ts'
import type { Day } from '@api/time/days.ts'
import { localTime, momentOf } from '@api/time/localTime.ts'
import { isMeant, type RepeatRule } from '@api/time/repeats.ts'
import type { EditMode, TaskEditRequest } from '@api/tasks/taskEditing.ts'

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
  /** Where the day was moved alone: some time of the date that it stands for in its series, by which the rule goes. */
  planned?: number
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

/** By how many days the hotel's calendar is ahead of this device's when the entry is due. */
const daysAhead = (deadline: number, timezone: string) =>
  localTime(deadline, timezone).day - localDay(new Date(deadline * 1000))

/** The middle of a day on this device. */
export const noonHere = (day: Day): number => toSeconds(onDay(day, 12 * 60))

/** A date of a rule as this device's calendar has it, for what is due at this time. `timezone` is the hotel's. */
function dateHere(date: number, time: number | null | undefined, timezone: string): number {
  const ahead = time ? daysAhead(time, timezone) : 0
  return noonHere(localTime(date, 'UTC').day - ahead)
}

/** Some time of a rule's last day. */
export const endHere = (
  { end }: RepeatRule,
  time: number | null | undefined,
  timezone = deviceTimezone(),
): number | null => (end ? dateHere(end, time, timezone) : null)

/** The weekdays of a rule, likewise. Sunday is 0. */
export function weekdaysHere(
  { dayOfWeek = [] }: RepeatRule,
  time: number | null | undefined,
  timezone = deviceTimezone(),
): number[] {
  const ahead = time ? daysAhead(time, timezone) : 0
  return dayOfWeek.map(day => (day - ahead + 7) % 7)
}

/** What a form shows of an entry's rule, whichever of its days are changed. `timezone` is the hotel's. */
export function repeatFromEntry(
  repeat: RepeatRule | undefined,
  deadline: number | null | undefined,
  timezone = deviceTimezone(),
  editMode?: EditMode,
): RepeatChoice {
  if (!repeat || repeat.type === 'noRepeat') return daysFollowDeadline(noRepeat(), deadline)
  const { type, rate, dayInMonth, planned } = repeat
  // A day that was moved has left the one that its series is meant for.
  const hasMoved = !deadline || !isMeant({ type, firstDay: localTime(deadline, timezone).day, dayInMonth })
  const chosen = new Set(weekdaysHere(repeat, deadline, timezone))
  const choice: RepeatChoice = {
    // One day alone doesn't repeat.
    useRepeats: editMode !== 'onlyMe',
    repeatType: type === 'monthCount' ? 'monthly' : type,
    repeatRate: Number(rate) || 1,
    repeatdays: weekdays.map(day => chosen.has(day)),
    monthType: type === 'monthCount' ? 'monthlyCount' : 'monthlyFix',
    repeatEnd: endHere(repeat, deadline, timezone),
    ...(dayInMonth && !hasMoved && { dayInMonth }),
  }
  if (planned && deadline && editMode === 'future') {
    const date = dateHere(planned, deadline, timezone)
    if (date !== noonHere(localDay(new Date(deadline * 1000)))) return { ...choice, planned: date }
  }
  return daysFollowDeadline(choice, deadline)
}

/** The form's choice as it travels. `timezone` is the hotel's. */
export function repeatToRequest(
  choice: RepeatChoice,
  deadline: number | null | undefined,
  timezone = deviceTimezone(),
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
 * The weekday on which the entry is due is always among the chosen ones, unless it was moved there alone. When the deadline
 * moves to another one, those that were chosen beside the `former` go, unless the others stay with what moves.
 */
export function daysFollowDeadline(
  choice: RepeatChoice,
  deadline: number | null | undefined,
  former?: number | null,
  othersStay = false,
): RepeatChoice {
  const [due, before] = [toDate(deadline), toDate(former)]
  if (!due) return choice
  const keepsWeekday = !before || before.getDay() === due.getDay()
  const keepsDate = !before || localDay(before) === localDay(due)
  const planned = keepsDate ? choice.planned : undefined
  const stays = (day: number) => keepsWeekday || (othersStay && day !== before.getDay())
  return {
    ...choice,
    repeatdays: weekdays.map(
      day => (!planned && day === due.getDay()) || (stays(day) && Boolean(choice.repeatdays[day])),
    ),
    dayInMonth: keepsDate ? choice.dayInMonth : undefined,
    planned,
  }
}

/** The last day can't be read, or lies before the first one. */
export function isEndWrong(choice: RepeatChoice, deadline: number | null | undefined): boolean {
  const { useRepeats, repeatEnd, planned } = choice
  if (!useRepeats || repeatEnd == null) return false
  const [end, first] = [toDate(repeatEnd), toDate(planned ?? deadline)]
  return !end || Boolean(first && localDay(end) < localDay(first))
}
