import { dateOf, dayOf, weekdayOf, weekOf, type Day } from '@api/time/days.ts'

// Names of months and days. Always in English, since date patterns use them in all languages of the app.
const shortMonths = 'Jan Feb Mar Apr May Jun Jul Aug Sep Oct Nov Dec'.split(' ')
const shortDays = 'Sun Mon Tue Wed Thu Fri Sat'.split(' ')
const MONTH_NAMES = [
  ...'January February March April May June July August September October November December'.split(' '),
  ...shortMonths,
]
const DAY_NAMES = [...'Sunday Monday Tuesday Wednesday Thursday Friday Saturday'.split(' '), ...shortDays]

/** Splits a pattern such as "DD.MM." into "DD", ".", "MM", ".". Repeated characters form a single token. */
const tokensOf = (pattern: string) => pattern.match(/(.)\1*/gsu) ?? []

type Formatter = (date: Date) => string | number | undefined

const twoDigits =
  (write: (date: Date) => number): Formatter =>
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

const formatters: Partial<Record<string, Formatter>> = {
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
  return tokensOf(pattern)
    .map(token => formatters[token]?.(date) ?? token)
    .join('')
}

interface Fields {
  year: number
  month: number
  day: number
  hour: number
  minute: number
  second: number
  dayPeriod?: string
}

interface FieldParser {
  finds: RegExp
  /** Writes the parsed value into `fields`. Returns false if it is out of range. */
  apply(fields: Fields, found: string): boolean | void
}

const numberParser = (
  field: Exclude<keyof Fields, 'dayPeriod'>,
  lowest: number,
  highest: number,
  shift = 0,
): FieldParser => ({
  finds: /^\d{1,2}/,
  apply(fields, found) {
    fields[field] = Number(found) + shift
    return Number(found) >= lowest && Number(found) <= highest
  },
})

const yearParser = (finds: RegExp): FieldParser => ({
  finds,
  apply(fields, found) {
    const number = Number(found)
    const isComplete = found.length > 2
    // Of two digits, 71 to 99 are in the last century.
    const century = number > 70 ? 1900 : 2000
    fields.year = isComplete ? number : century + number
  },
})

const monthParser = (names: string[]): FieldParser => ({
  finds: new RegExp(`^(${names.join('|')})`, 'i'),
  apply(fields, found) {
    fields.month = shortMonths.findIndex(name => found.toLowerCase().startsWith(name.toLowerCase())) + 1
  },
})

const dayParser: FieldParser = { finds: new RegExp(`^(${DAY_NAMES.join('|')})?`, 'i'), apply() {} }

const anyYearParser = yearParser(/^\d{2,4}/)
const parsers: Partial<Record<string, FieldParser>> = {
  y: anyYearParser,
  yyyy: anyYearParser,
  YYYY: anyYearParser,
  yy: yearParser(/^\d{2}/),
  M: numberParser('month', 1, 12),
  MM: numberParser('month', 1, 12),
  MMM: monthParser(MONTH_NAMES),
  NNN: monthParser(shortMonths),
  d: numberParser('day', 1, 31),
  dd: numberParser('day', 1, 31),
  DD: numberParser('day', 1, 31),
  E: dayParser,
  EE: dayParser,
  H: numberParser('hour', 0, 23),
  HH: numberParser('hour', 0, 23),
  h: numberParser('hour', 1, 12),
  hh: numberParser('hour', 1, 12),
  K: numberParser('hour', 0, 11),
  KK: numberParser('hour', 0, 11),
  k: numberParser('hour', 1, 24, -1),
  kk: numberParser('hour', 1, 24, -1),
  m: numberParser('minute', 0, 59),
  mm: numberParser('minute', 0, 59),
  s: numberParser('second', 0, 59),
  ss: numberParser('second', 0, 59),
  a: {
    finds: /^[ap]m/i,
    apply(fields, found) {
      fields.dayPeriod = found.toLowerCase()
    },
  },
}

/**
 * Parses a date with a pattern. Returns milliseconds since 1970, or 0 if the text doesn't match. Parts that are missing
 * in the pattern are taken from the current time, except the day, which is the first of the month.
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
  let remainingText = text
  for (const token of tokensOf(pattern)) {
    const parser = parsers[token]
    const found = findToken(remainingText, token)
    if (found === undefined || parser?.apply(fields, found) === false) return 0
    remainingText = remainingText.slice(found.length)
  }
  const dayExists = fields.day <= getDaysInMonth(new Date(fields.year, fields.month - 1))
  if (remainingText || !dayExists) return 0
  if (fields.dayPeriod === 'pm' && fields.hour < 12) fields.hour += 12
  if (fields.dayPeriod === 'am' && fields.hour > 11) fields.hour -= 12
  return new Date(fields.year, fields.month - 1, fields.day, fields.hour, fields.minute, fields.second).getTime()
}

/** Returns the beginning of the text that matches a token of the pattern: a field, or characters such as ".". */
function findToken(text: string, token: string): string | undefined {
  const parser = parsers[token]
  if (parser) return parser.finds.exec(text)?.[0]
  return text.startsWith(token) ? token : undefined
}

const commonPatterns = ['y-M-d', 'MMM d, y', 'MMM d,y', 'y-MMM-d', 'd-MMM-y', 'MMM d']
const monthFirstPatterns = ['M/d/y', 'M-d-y', 'M.d.y', 'MMM-d', 'M/d', 'M-d']
const dayFirstPatterns = ['d/M/y', 'd-M-y', 'd.M.y', 'd-MMM', 'd/M', 'd-M']

/** Parses a date in any common format. `preferDayFirst` decides whether 03/04 is the 3rd of April. */
export function parseDate(text: string, preferDayFirst = false): Date | undefined {
  const patterns = preferDayFirst ? [dayFirstPatterns, monthFirstPatterns] : [monthFirstPatterns, dayFirstPatterns]
  for (const pattern of [commonPatterns, ...patterns].flat()) {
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

/** Returns the same day and time in another month, or the last day of a month that is shorter. */
export function addMonths(date: Date, months: number): Date {
  const lastDay = getDaysInMonth(new Date(date.getFullYear(), date.getMonth() + months))
  const moved = new Date(date)
  // Change month and day in a single step: an intermediate date could fall on a clock change, which would move the
  // hour.
  moved.setMonth(date.getMonth() + months, Math.min(date.getDate(), lastDay))
  return moved
}

/** Converts a date to a day in the calendar of this device. */
export const dateToDay = (date: Date): Day =>
  dayOf({ year: date.getFullYear(), month: date.getMonth() + 1, dayOfMonth: date.getDate() })

/**
 * Returns the date of a day on this device. `minutes` is the time on the clock, in minutes after midnight, even if the
 * clocks change that night.
 */
export function dayToDate(day: Day, minutes = 0): Date {
  const { year, month, dayOfMonth } = dateOf(day)
  return new Date(year, month - 1, dayOfMonth, 0, minutes)
}

/**
 * Returns the number of calendar days between two dates, whatever the time of day. Negative if `to` is before `from`.
 */
export const dateDiffInDays = (from: Date, to: Date): number => dateToDay(to) - dateToDay(from)

/** Returns the calendar week of a date, and the year that it belongs to, which is the year of its Thursday. */
export function weekOfDate(date: Date): { week: number; year: number } {
  const { week, year } = weekOf(dateToDay(date))
  return { week, year }
}

/**
 * Returns the six weeks that contain a month, so that all months have the same height in a calendar. `month` is 0 for
 * January.
 */
export function monthWeeks(year: number, month: number): Date[][] {
  const first = dateToDay(new Date(year, month, 1))
  const monday = first - weekdayOf(first) + 1
  return Array.from({ length: 6 }, (_, week) =>
    Array.from({ length: 7 }, (_, day) => dayToDate(monday + 7 * week + day)),
  )
}

/**
 * Returns midnight, on this device, of the current date in another time zone. `seconds` and the result are Unix
 * seconds.
 */
export function localMidnight(seconds: number, timeZone?: string): number {
  const formatThere = new Intl.DateTimeFormat('en-US', { timeZone, year: 'numeric', month: 'numeric', day: 'numeric' })
  const parts = new Map(formatThere.formatToParts(seconds * 1000).map(({ type, value }) => [type, Number(value)]))
  return new Date(parts.get('year')!, parts.get('month')! - 1, parts.get('day')).getTime() / 1000
}
