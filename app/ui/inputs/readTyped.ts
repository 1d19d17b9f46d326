import { addMonths, dateDiffInDays, getDateFromFormat, localDay, onDay, parseDate } from '@/core/time/dates.ts'
import { today } from '@/core/timeZones/today.ts'
import { lang } from '@/i18n/lang.ts'
import { foldWords, plainDigits } from '@api/texts/words.ts'

/** The month that somebody names or abbreviates, in the app's language or in English; 0 for any other word. */
function monthOf(word: string): number {
  const typed = foldWords(word).join('')
  const isMeant = (name: string) => foldWords(name).join('').startsWith(typed)
  const at = lang.monthList().findIndex(isMeant)
  if (at >= 0) return at + 1
  const english = getDateFromFormat(word, 'MMM')
  return english && new Date(english).getMonth() + 1
}

/** "150127" and "15012027" are day, month and year, in the order of the format. */
const parted = (digits: string, isYearFirst: boolean) =>
  digits.replace(isYearFirst ? /^(\d\d|\d{4})(\d\d)(\d\d)$/ : /^(\d\d)(\d\d)(\d\d|\d{4})$/, '$1-$2-$3')

/** What is planned lies ahead, or a little back at most. */
const monthsAhead = 4
/** Colleagues were born in "62", and nobody plans for that year. */
const yearsAhead = 25

/** This day of the year that brings it nearest. */
function nearest(numbers: string[], isDayFirst: boolean, isPlanned: boolean): Date | undefined {
  const middle = addMonths(onDay(today()), isPlanned ? monthsAhead : 0)
  const away = (date: Date) => Math.abs(dateDiffInDays(middle, date))
  return [-1, 0, 1]
    .flatMap(years => parseDate([...numbers, middle.getFullYear() + years].join('/'), isDayFirst) ?? [])
    .sort((one, other) => away(one) - away(other))[0]
}

/** The day that somebody typed, in the quorl's format or any other usual one, with or without its year. */
export function readDay(text: string, format: string, isPlanned = false): Date | undefined {
  let isDayFirst = /^d/i.test(format)
  const withoutNames = text.trim().replace(/\p{L}{3,}/gu, (word, at: number) => {
    isDayFirst = at > 0
    return String(monthOf(word))
  })
  const typed = parted(withoutNames, /^y/i.test(format))
  const numbers = typed.match(/\d+/g) ?? []
  if (/[^\d\s.,/-]/.test(typed) || !numbers.every(({ length }) => [1, 2, 4].includes(length))) return undefined
  const isYearFirst = numbers[0]?.length === 4 || /^y/i.test(format)
  const date =
    numbers.length === 2
      ? nearest(numbers, isDayFirst, isPlanned)
      : parseDate(numbers.join(isYearFirst ? '-' : '/'), isDayFirst)
  const isYearShort = numbers.every(({ length }) => length < 4)
  if (date && isYearShort && date > addMonths(onDay(today()), 12 * yearsAhead))
    date.setFullYear(date.getFullYear() - 100)
  return date && onDay(localDay(date))
}

export interface TimeOfDay {
  hours: number
  minutes: number
}

/** "9", "930", "9.30", "09:30", "9:30 pm", "9 Uhr" and "17h30". */
export function readTime(text: string): TimeOfDay | undefined {
  const typed = text.replace(/\s*(uhr|h)\b\s*(?=\d)/i, ':').replace(/\s*(uhr|h)\s*$/i, '')
  const [, first, second = '0', half] = /^\s*(\d{1,2})(?:\D?(\d{2}))?\s*(?:([ap])\.?m\.?)?\s*$/i.exec(typed) ?? []
  if (!first) return undefined
  const clock = Number(first)
  const hours = half ? (clock % 12) + (half.toLowerCase() === 'p' ? 12 : 0) : clock
  const minutes = Number(second)
  return hours < 24 && minutes < 60 && (!half || clock <= 12) ? { hours, minutes } : undefined
}

/**
 * The number that somebody typed, NaN when it is none, null when there is nothing. "58,500" is many in English and few
 * in German. What can't group digits is the decimal sign, whichever of the two it is.
 */
export function readNumber(text: string, groupingSign = lang.groupingSign()): number | null {
  const typed = plainDigits(text.trim()).replace(/^[−–]/, '-').replace('٫', '.')
  if (!typed) return null
  const signs = typed.match(/[.,]/g) ?? []
  // The first of several can only group, in any language.
  const grouping = signs.length > 1 ? signs[0] : groupingSign
  const isBelowOne = /^[-+]?0[.,]/.test(typed)
  // Whoever groups does so from the first thousand on.
  const groups = new RegExp(`^([-+]?\\d{1,3})((?:[${grouping}\\s'’]\\d{3})+)(?!\\d)`)
  const plain = isBelowOne ? typed : typed.replace(groups, (_, first, rest) => first + rest.replace(/\D/g, ''))
  return /^[-+]?(\d+[.,]?\d*|[.,]\d+)$/.test(plain) ? Number(plain.replace(',', '.')) : Number.NaN
}
