import { addMonths, dateDiffInDays, getDateFromFormat, dateToDay, dayToDate, parseDate } from '@/core/time/dates.ts'
import { today } from '@/core/timeZones/today.ts'
import { lang } from '@/i18n/lang.ts'
import { foldWords, plainDigits } from '@api/texts/words.ts'

/**
 * Returns the number of a month from its name, or the beginning of its name, in the language of the app or in English.
 * Returns 0 for any other word.
 */
function monthOf(word: string): number {
  const typed = foldWords(word).join('')
  const isMeant = (name: string) => foldWords(name).join('').startsWith(typed)
  const at = lang.monthList().findIndex(isMeant)
  if (at >= 0) return at + 1
  const english = getDateFromFormat(word, 'MMM')
  return english && new Date(english).getMonth() + 1
}

/** Splits "150127" or "15012027" into day, month and year, in the order of the format. */
const splitDigits = (digits: string, isYearFirst: boolean) =>
  digits.replace(isYearFirst ? /^(\d\d|\d{4})(\d\d)(\d\d)$/ : /^(\d\d)(\d\d)(\d\d|\d{4})$/, '$1-$2-$3')

/**
 * If a planned date has no year, choose the year that brings it closest to this many months from now. Planned dates are
 * in the future, or just a little in the past.
 */
const monthsAhead = 4
/**
 * Maximum number of years that a two-digit year can be ahead. Beyond that, it means the previous century: colleagues
 * were born in "62", but nobody plans for 2062.
 */
const yearsAhead = 25

/**
 * Returns the date with this day and month that is closest to today. Planned dates are closest to `monthsAhead` months
 * from now.
 */
function nearestDate(numbers: string[], isDayFirst: boolean, isPlanned: boolean): Date | undefined {
  const center = addMonths(dayToDate(today()), isPlanned ? monthsAhead : 0)
  const away = (date: Date) => Math.abs(dateDiffInDays(center, date))
  return [-1, 0, 1]
    .flatMap(years => parseDate([...numbers, center.getFullYear() + years].join('/'), isDayFirst) ?? [])
    .sort((one, other) => away(one) - away(other))[0]
}

/** Parses a day that was typed in the hotel's format or any other common one, with or without the year. */
export function parseTypedDay(text: string, format: string, isPlanned = false): Date | undefined {
  let isDayFirst = /^d/i.test(format)
  const withoutNames = text.trim().replace(/\p{L}{3,}/gu, (word, at: number) => {
    isDayFirst = at > 0
    return String(monthOf(word))
  })
  const typed = splitDigits(withoutNames, /^y/i.test(format))
  const numbers = typed.match(/\d+/g) ?? []
  if (/[^\d\s.,/-]/.test(typed) || !numbers.every(({ length }) => [1, 2, 4].includes(length))) return undefined
  const isYearFirst = numbers[0]?.length === 4 || /^y/i.test(format)
  const date =
    numbers.length === 2
      ? nearestDate(numbers, isDayFirst, isPlanned)
      : parseDate(numbers.join(isYearFirst ? '-' : '/'), isDayFirst)
  const isYearShort = numbers.every(({ length }) => length < 4)
  if (date && isYearShort && date > addMonths(dayToDate(today()), 12 * yearsAhead))
    date.setFullYear(date.getFullYear() - 100)
  return date && dayToDate(dateToDay(date))
}

export interface TimeOfDay {
  hours: number
  minutes: number
}

/** Parses "9", "930", "9.30", "09:30", "9:30 pm", "9 Uhr" and "17h30". */
export function readTime(text: string): TimeOfDay | undefined {
  const typed = text.replace(/\s*(uhr|h)\b\s*(?=\d)/i, ':').replace(/\s*(uhr|h)\s*$/i, '')
  const [, first, second = '0', dayPeriod] = /^\s*(\d{1,2})(?:\D?(\d{2}))?\s*(?:([ap])\.?m\.?)?\s*$/i.exec(typed) ?? []
  if (!first) return undefined
  const clock = Number(first)
  const hours = dayPeriod ? (clock % 12) + (dayPeriod.toLowerCase() === 'p' ? 12 : 0) : clock
  const minutes = Number(second)
  return hours < 24 && minutes < 60 && (!dayPeriod || clock <= 12) ? { hours, minutes } : undefined
}

/**
 * Parses a number that was typed. Returns NaN if it is none, and null for an empty text. "58,500" is 58500 in English
 * and 58.5 in German. A comma or point that can't separate thousands is the decimal separator, in any language.
 */
export function parseTypedNumber(text: string, groupingSign = lang.groupingSign()): number | null {
  const typed = plainDigits(text.trim()).replace(/^[−–]/, '-').replace('٫', '.')
  if (!typed) return null
  const signs = typed.match(/[.,]/g) ?? []
  // If there are several points or commas, the first one separates thousands, in any language.
  const grouping = signs.length > 1 ? signs[0] : groupingSign
  const isBelowOne = /^[-+]?0[.,]/.test(typed)
  // Remove thousands separators. They are used from the first thousand on ("1,234,567"), or not at all.
  const groups = new RegExp(`^([-+]?\\d{1,3})((?:[${grouping}\\s'’]\\d{3})+)(?!\\d)`)
  const plain = isBelowOne ? typed : typed.replace(groups, (_, first, rest) => first + rest.replace(/\D/g, ''))
  return /^[-+]?(\d+[.,]?\d*|[.,]\d+)$/.test(plain) ? Number(plain.replace(',', '.')) : Number.NaN
}
