import { getDateText } from '@/core/time/dateTexts.ts'
import { everyText, weeklyText } from '@/entries/repeats/everyText.ts'
import { weekdayInMonthText } from '@/entries/repeats/monthTexts.ts'
import { endOnDevice, weekdays, weekdaysOnDevice, type RepeatValues } from '@/entries/repeats/repeatRule.ts'
import { lang } from '@/i18n/lang.ts'
import type { Id } from '@api/common.ts'
import type { RepeatRule } from '@api/time/repeats.ts'
import { timezoneOf } from './occurrenceEntries.ts'

interface Repeated {
  repeat?: RepeatRule
  deadline?: number
  /** Start of an appointment, which has no deadline. */
  startTime?: number
  quorlID?: Id
}

/** Returns the date of an all-day appointment in the local time zone. Such appointments are stored as midnight UTC. */
function dayOf(seconds: number): Date {
  const date = new Date(seconds * 1000)
  return new Date(date.getTime() + date.getTimezoneOffset() * 60_000)
}

function ruleText({ type, rate, dayInMonth, dayOfWeek = [] }: RepeatRule, date: Date): string {
  if (type === 'noRepeat') return lang.t('No repeats', 'tasks')
  // A single weekday is part of the date, which is shown as well.
  if (type === 'weekly' && dayOfWeek.length > 1) return weeklyText(rate, dayOfWeek)
  if (type !== 'monthCount') return everyText(type, rate)
  return lang.list([everyText('monthly', rate), weekdayInMonthText(dayInMonth ?? date.getDate(), date.getDay())])
}

const withEnd = (text: string, end: Parameters<typeof getDateText>[0]) =>
  `${text} - ${lang.t('ending %text', 'tasks', { '%text': getDateText(end) })}`

/** Describes a repeat rule, such as "Every 2 months, on the third Tuesday - ending 24.12.2026". */
export function repeat2Text({ repeat, deadline, startTime, quorlID = '' }: Repeated): string {
  if (!repeat) return ''
  const time = deadline || startTime || 0
  const timezone = timezoneOf(quorlID)
  const text = repeat.isAllDay
    ? ruleText(repeat, dayOf(time))
    : ruleText({ ...repeat, dayOfWeek: weekdaysOnDevice(repeat, time, timezone) }, new Date(time * 1000))
  if (!repeat.end || !text) return text
  const end = repeat.isAllDay ? dayOf(repeat.end) : endOnDevice(repeat, time, timezone)
  return withEnd(text, end)
}

/** Describes the repeat rule of a form. */
export function repeatChoiceText(choice: RepeatValues, time: number) {
  const { useRepeats, repeatType, monthType, repeatRate, repeatdays, repeatEnd, dayInMonth } = choice
  const firstDate = new Date(time * 1000)
  if (!useRepeats) return ruleText({ type: 'noRepeat', rate: repeatRate }, firstDate)

  // On a weekday such as the second Friday, not on a day of the month.
  const isByWeekday = repeatType === 'monthly' && monthType === 'monthlyCount'
  const type = isByWeekday ? 'monthCount' : repeatType
  const dayOfWeek = weekdays.filter(day => repeatdays[day])
  const text = ruleText({ type, rate: repeatRate, dayInMonth, dayOfWeek }, firstDate)
  return repeatEnd ? withEnd(text, new Date(repeatEnd * 1000)) : text
}

export const isRepeating = ({ repeat }: Repeated) => Boolean(repeat) && repeat!.type !== 'noRepeat'
