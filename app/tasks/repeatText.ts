import { getDateText } from '@/core/time/dateTexts.ts'
import { endHere } from '@/entries/repeats/repeatRule.ts'
import { lang } from '@/i18n/lang.ts'
import type { Id } from '@api/common.ts'
import type { RepeatRule } from '@api/repeats.ts'
import { timezoneOf } from './form/dayEntries.ts'

interface Repeated {
  repeat?: RepeatRule
  deadline?: number
  /** Appointments have no deadline. */
  startTime?: number
  quorlID?: Id
}

/** Whole days are kept as midnight in UTC: the same day of the calendar, wherever the clocks stand. */
function dayOf(seconds: number): Date {
  const date = new Date(seconds * 1000)
  return new Date(date.getTime() + date.getTimezoneOffset() * 60_000)
}

function rhythm({ type, rate }: RepeatRule, date: Date): string {
  const count = { '%count': rate }
  const isEach = rate === 1
  const monthly = () => (isEach ? lang.t('monthly', 'tasks') : lang.t('every %count months', 'tasks', count))
  switch (type) {
    case 'noRepeat':
      return lang.t('No repeats', 'tasks')
    case 'daily':
      return isEach ? lang.t('daily', 'tasks') : lang.t('every %count days', 'tasks', count)
    case 'weekly':
      return isEach ? lang.t('weekly', 'tasks') : lang.t('every %count weeks', 'tasks', count)
    case 'monthly':
      return monthly()
    case 'monthCount': {
      const text = `${Math.ceil(date.getDate() / 7)}. ${lang.day(date.getDay())}`
      return `${monthly()}, ${lang.t('%text of the month', 'tasks', { '%text': text })}`
    }
    case 'annual':
      return isEach ? lang.t('annual', 'tasks') : lang.t('every %count years', 'tasks', count)
    default:
      return ''
  }
}

/** "every 2 months, 3. Tuesday of the month - ending 24.12.2026" */
export function repeat2Text({ repeat, deadline, startTime, quorlID = '' }: Repeated): string {
  if (!repeat) return ''
  const time = deadline || startTime || 0
  const text = rhythm(repeat, repeat.isAllDay ? dayOf(time) : new Date(time * 1000))
  if (!repeat.end || !text) return text
  const end = repeat.isAllDay ? dayOf(repeat.end) : endHere(repeat, time, timezoneOf(quorlID))
  return `${text} - ${lang.t('ending %text', 'tasks', { '%text': getDateText(end) })}`
}

export const repeats = ({ repeat }: Repeated) => Boolean(repeat) && repeat!.type !== 'noRepeat'
