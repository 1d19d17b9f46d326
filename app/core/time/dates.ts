import { dateOf, dayOf, weekdayOf, weekOf as weekOfDay, type Day } from '@api/time/days.ts'

// English on purpose: patterns read and write these names whatever the language of the app.
const shortMonths = 'Jan Feb Mar Apr May Jun Jul Aug Sep Oct Nov Dec'.split(' ')
const shortDays = 'Sun Mon Tue Wed Thu Fri Sat'.split(' ')
const MONTH_NAMES = [
  ...'January February March April May June July August September October November December'.split(' '),
  ...shortMonths,
]
const DAY_NAMES = [...'Sunday Monday Tuesday Wednesday Thursday Friday Saturday'.split(' '), ...shortDays]

/** "DD.MM." is "DD", ".", "MM", ".": only a whole run of one character is a token. */
const runs = (pattern: string) => pattern.match(/(.)\1*/gsu) ?? []

type Writer = (date: Date) => string | number | undefined

const twoDigits =
  (write: (date: Date) => number): Writer =>
  date =>
    String(write(date)).padStart(2, '0')

const year = (date: Date) => date.getFullYear()
const month = (date: Date) => date.getMonth() + 1
const day = (date: Date) => date.getDate()
const hour = (date: Date) => date.getHours()
const hourFrom1 = (date: Date) => date.getHours() + 1
const halfDayHour = (date: Date) => date.getHours() % 12
const clockHour = (date: Date) => halfDayHour(date) || 12
const minute = (date: Date) => date.getMinutes()
const second = (date: Date) => date.getSeconds()

const writers: Partial<Record<string, Writer>> = {
  y: year,
  yyyy: year,
  YYYY: year,
  yy: date => String(year(date)).slice(2, 4),
  M: month,
  MM: twoDigits(month),
  MMM: date => MONTH_NAMES[date.getMonth()],
  NNN: date => shortMonths[date.getMonth()],
  d: day,
  D: day,
  dd: twoDigits(day),
  DD: twoDigits(day),
  E: date => shortDays[date.getDay()],
  EE: date => DAY_NAMES[date.getDay()],
  H: hour,
  HH: twoDigits(hour),
  h: clockHour,
  hh: twoDigits(clockHour),
  K: halfDayHour,
  KK: twoDigits(halfDayHour),
  k: hourFrom1,
  kk: twoDigits(hourFrom1),
  m: minute,
  mm: twoDigits(minute),
  s: second,
  ss: twoDigits(second),
  a: date => (hour(date) < 12 ? 'AM' : 'PM'),
}

export function formatDate(date: Date, pattern: string): string {
  return runs(pattern)
    .map(run => writers[run]?.(date) ?? run)
    .join('')
}

interface Fields {
  year: number
  month: number
  day: number
  hour: number
  minute: number
  second: number
  half?: string
}

interface Reader {
  finds: RegExp
  /** Gives false when what was found can't be. */
  take(fields: Fields, found: string): boolean | void
}

const number = (field: Exclude<keyof Fields, 'half'>, lowest: number, highest: number, shift = 0): Reader => ({
  finds: /^\d{1,2}/,
  take(fields, found) {
    fields[field] = Number(found) + shift
    return Number(found) >= lowest && Number(found) <= highest
  },
})

const yearOf = (finds: RegExp): Reader => ({
  finds,
  take(fields, found) {
    const century = found.length > 2 ? 0 : Number(found) > 70 ? 1900 : 2000
    fields.year = century + Number(found)
  },
})

const monthName = (names: string[]): Reader => ({
  finds: new RegExp(`^(${names.join('|')})`, 'i'),
  take(fields, found) {
    fields.month = shortMonths.findIndex(name => found.toLowerCase().startsWith(name.toLowerCase())) + 1
  },
})

const dayName: Reader = { finds: new RegExp(`^(${DAY_NAMES.join('|')})?`, 'i'), take() {} }

const anyYear = yearOf(/^\d{2,4}/)
const readers: Partial<Record<string, Reader>> = {
  y: anyYear,
  yyyy: anyYear,
  YYYY: anyYear,
  yy: yearOf(/^\d{2}/),
  M: number('month', 1, 12),
  MM: number('month', 1, 12),
  MMM: monthName(MONTH_NAMES),
  NNN: monthName(shortMonths),
  d: number('day', 1, 31),
  dd: number('day', 1, 31),
  DD: number('day', 1, 31),
  E: dayName,
  EE: dayName,
  H: number('hour', 0, 23),
  HH: number('hour', 0, 23),
  h: number('hour', 1, 12),
  hh: number('hour', 1, 12),
  K: number('hour', 0, 11),
  KK: number('hour', 0, 11),
  k: number('hour', 1, 24, -1),
  kk: number('hour', 1, 24, -1),
  m: number('minute', 0, 59),
  mm: number('minute', 0, 59),
  s: number('second', 0, 59),
  ss: number('second', 0, 59),
  a: {
    finds: /^[ap]m/i,
    take(fields, found) {
      fields.half = found.toLowerCase()
    },
  },
}

/**
 * Milliseconds since the epoch, or 0 when the text does not fit. What the pattern leaves out is taken from now, the
 * day from the first of the month.
 */
export function getDateFromFormat(text: string, pattern: string): number {
  const now = new Date()
  const fields: Fields = {
    year: year(now),
    month: month(now),
    day: 1,
    hour: hour(now),
    minute: minute(now),
    second: second(now),
  }
  let rest = text
  for (const run of runs(pattern)) {
    const reader = readers[run]
    const found = reader ? reader.finds.exec(rest)?.[0] : rest.startsWith(run) ? run : undefined
    if (found === undefined || reader?.take(fields, found) === false) return 0
    rest = rest.slice(found.length)
  }
  if (rest || fields.day > getDaysInMonth(new Date(fields.year, fields.month - 1))) return 0
  if (fields.half === 'pm' && fields.hour < 12) fields.hour += 12
  if (fields.half === 'am' && fields.hour > 11) fields.hour -= 12
  return new Date(fields.year, fields.month - 1, fields.day, fields.hour, fields.minute, fields.second).getTime()
}

const general = ['y-M-d', 'MMM d, y', 'MMM d,y', 'y-MMM-d', 'd-MMM-y', 'MMM d']
const monthFirst = ['M/d/y', 'M-d-y', 'M.d.y', 'MMM-d', 'M/d', 'M-d']
const dayFirst = ['d/M/y', 'd-M-y', 'd.M.y', 'd-MMM', 'd/M', 'd-M']

/** Reads a date in any of the usual forms; `preferDayFirst` decides what 03/04 is. */
export function parseDate(text: string, preferDayFirst = false): Date | undefined {
  const patterns = preferDayFirst ? [dayFirst, monthFirst] : [monthFirst, dayFirst]
  for (const pattern of [general, ...patterns].flat()) {
    const time = getDateFromFormat(text, pattern)
    if (time) return new Date(time)
  }
}

function isLeapYear(year: number): boolean {
  return (year % 4 === 0 && year % 100 !== 0) || year % 400 === 0
}

export function getDaysInMonth(date: Date): number {
  if (date.getMonth() === 1) return isLeapYear(date.getFullYear()) ? 29 : 28
  return [3, 5, 8, 10].includes(date.getMonth()) ? 30 : 31
}

/** The same day and time in another month; its last day where it is shorter. */
export function addMonths(date: Date, months: number): Date {
  const lastDay = getDaysInMonth(new Date(date.getFullYear(), date.getMonth() + months))
  const moved = new Date(date)
  // In one step: on the way over another day, the clock change of that day could move the hour.
  moved.setMonth(date.getMonth() + months, Math.min(date.getDate(), lastDay))
  return moved
}

/** The day of the calendar that this device shows. */
export const localDay = (date: Date): Day =>
  dayOf({ year: date.getFullYear(), month: date.getMonth() + 1, dayOfMonth: date.getDate() })

/** A day at a time of this device's clocks, whatever they do in that night. */
export function onDay(day: Day, minutes = 0): Date {
  const { year, month, dayOfMonth } = dateOf(day)
  return new Date(year, month - 1, dayOfMonth, 0, minutes)
}

/** Calendar days, whatever the time of day; negative when `to` lies before `from`. */
export const dateDiffInDays = (from: Date, to: Date): number => localDay(to) - localDay(from)

/** The calendar week that holds this day, and the year to which that belongs. It is the year of its Thursday. */
export function weekOf(date: Date): { week: number; year: number } {
  const { week, year } = weekOfDay(localDay(date))
  return { week, year }
}

/** The six weeks in which a month lies, so that every month takes the same room. January is 0. */
export function monthWeeks(year: number, month: number): Date[][] {
  const first = localDay(new Date(year, month, 1))
  const monday = first - weekdayOf(first) + 1
  return Array.from({ length: 6 }, (_, week) => Array.from({ length: 7 }, (_, day) => onDay(monday + 7 * week + day)))
}

/** The beginning of the day, on this device, that clocks in another time zone show at a moment. Both in unix seconds. */
export function sameDayHere(seconds: number, timeZone?: string): number {
  const there = new Intl.DateTimeFormat('en-US', { timeZone, year: 'numeric', month: 'numeric', day: 'numeric' })
  const parts = new Map(there.formatToParts(seconds * 1000).map(({ type, value }) => [type, Number(value)]))
  return new Date(parts.get('year')!, parts.get('month')! - 1, parts.get('day')).getTime() / 1000
}
