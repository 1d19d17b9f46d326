import { lang } from '@/i18n/lang.ts'
import { parseDay } from '@api/time/days.ts'
import type { DateFormatSetting } from '@api/org/directory.ts'
import { getDateFormat } from '../org/quorlGlobals.ts'
import { formatDate, dateToDay, dayToDate } from './dates.ts'
import { relativeTime } from './relativeTime.ts'

/** Unix seconds, as a number or text, or a date. */
export type Time = number | string | Date | null | undefined

/** A date pattern, such as "DD.MM.YYYY". `true` selects the fixed formats below, undefined those of the hotel. */
type Format = string | true

const fixedFormats = { date: 'DD.MM.YYYY', time: 'HH:mm', datetime: 'DD.MM.YYYY HH:mm' }

export function toDate(time: Time): Date | undefined {
  if (time instanceof Date) return time
  const seconds = Number(time)
  return seconds ? new Date(seconds * 1000) : undefined
}

export const toSeconds = (date: Date) => Math.round(date.getTime() / 1000)

function formatTime(time: Time, emptyText: string, part: keyof typeof fixedFormats, format?: Format) {
  const date = toDate(time)
  if (!date) return emptyText
  const formats: DateFormatSetting['formats'] = getDateFormat().formats
  return formatDate(date, format === true ? fixedFormats[part] : format || formats[part])
}

export const getDateText = (time: Time, emptyText = '', format?: Format) => formatTime(time, emptyText, 'date', format)
/** Formats a date as "24.12.2026", as requests and URLs need it. Returns an empty text if there is no time. */
export const fixedDateText = (time: Time) => formatTime(time, '', 'date', true)
export const getTimeText = (time: Time, format?: Format) => formatTime(time, '', 'time', format)
export const getDateTimeText = (time: Time, emptyText = '', format?: Format) =>
  formatTime(time, emptyText, 'datetime', format)

/** Parses "24.12.2026", "2026-12-24", or "@" followed by Unix seconds. A day becomes its midnight on this device. */
export function getDateFromText(text: string): Date | false {
  if (text.startsWith('@')) return new Date(Number(text.slice(1)) * 1000)
  const day = parseDay(text)
  return day !== undefined && dayToDate(day)
}

/** Returns Unix seconds, or an empty string if there is no date. */
export function getTimeStamp(value: Date | string | null | undefined): number | '' {
  const date = typeof value === 'string' ? getDateFromText(value) : value
  return date ? Math.max(0, toSeconds(date)) : ''
}

const minute = 60
const hour = 60 * minute
const day = 24 * hour

/**
 * Formats a time as "5 minutes ago", or as a date after two weeks. Pages use `timeAgo()`, which respects the user's
 * setting.
 */
export function agoInWords(time: Time, now = Date.now()): string {
  const date = toDate(time)
  if (!date) return ''
  const ago = Math.floor((now - date.getTime()) / 1000)
  if (ago < -2 * minute || ago >= 14 * day) return getDateTimeText(date)
  if (ago < 2 * minute) return lang.t('just now', 'mobileApp')
  if (ago < hour) return relativeTime(-Math.round(ago / minute), 'minute')
  if (ago < day) return relativeTime(-Math.round(ago / hour), 'hour')
  // "Yesterday" depends on midnight, not on 24 hours.
  return relativeTime(dateToDay(date) - dateToDay(new Date(now)), 'day')
}

const units = [
  { seconds: day, unit: 'day' },
  { seconds: hour, unit: 'hour' },
  { seconds: minute, unit: 'minute' },
  { seconds: 1, unit: 'second' },
] as const

/** Formats a future time, such as "in 3 days". Rounded up, so that it is never less than the real time. */
export function timeToGo(time: Time, now = Date.now()) {
  const date = toDate(time)
  if (!date) return ''
  const left = Math.ceil((date.getTime() - now) / 1000)
  if (left < -2 * minute) return getDateTimeText(date)
  if (left <= 0) return lang.t('just now', 'mobileApp')
  // Only use a unit if there are at least two of it: "in 1 day" would be too imprecise.
  const largestUnit = units.find(({ seconds }) => left >= 2 * seconds) ?? units[3]
  return relativeTime(Math.ceil(left / largestUnit.seconds), largestUnit.unit)
}

/** Formats minutes as "1 h, 30 min". A text that isn't a number is returned unchanged. */
export function minutesToString(value: number | string): string {
  const minutes = parseInt(String(value), 10)
  if (Number.isNaN(minutes)) return String(value)
  if (minutes <= 60) return lang.t('%countMinutes min', 'mobileApp', { '%countMinutes': minutes })
  const counts = { '%countHours': Math.floor(minutes / 60), '%countMinutes': minutes % 60 }
  if (minutes <= 1440) return lang.t('%countHours h, %countMinutes min', 'mobileApp', counts)
  return lang.t('%countDays d, %countHours h, %countMinutes min', 'mobileApp', {
    ...counts,
    '%countDays': Math.floor(minutes / 1440),
    '%countHours': Math.floor((minutes % 1440) / 60),
  })
}
