import { addMonths, dateDiffInDays, getDateFromFormat, dateToDay, dayToDate, parseDate } from '@/core/time/dates.ts'
import { today } from '@/core/timeZones/today.ts'
import { lang } from '@/i18n/lang.ts'
import { foldWords, plainDigits } from '@api/texts/words.ts'

/**
 * Returns the number of a month from its name, or the beginning of its name, in the language of the app or in English.
 * Returns 0 for any other word.
 */
function monthOf(word: string): number {
  const beginning = foldWords(word).join('')
  const monthIndex = lang.monthList().findIndex(name => foldWords(name).join('').startsWith(beginning))
  if (monthIndex >= 0) return monthIndex + 1
  const englishMonth = getDateFromFormat(word, 'MMM')
  return englishMonth && new Date(englishMonth).getMonth() + 1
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
  const distanceOf = (date: Date) => Math.abs(dateDiffInDays(center, date))
  const years = [center.getFullYear() - 1, center.getFullYear(), center.getFullYear() + 1]
  const dates = years.map(year => parseDate([...numbers, year].join('/'), isDayFirst))
  // 29 February doesn't exist in every year.
  const validDates = dates.filter(date => date !== undefined)
  return validDates.sort((a, b) => distanceOf(a) - distanceOf(b))[0]
}

/** Parses a day that was typed in the hotel's format or any other common one, with or without the year. */
export function parseTypedDay(text: string, format: string, isPlanned = false): Date | undefined {
  const isYearFirstInFormat = /^y/i.test(format)
  let isDayFirst = /^d/i.test(format)
  const textWithNumbers = text.trim().replace(/\p{L}{3,}/gu, (word, position: number) => {
    // "5 March" or "March 5", whatever the format says.
    isDayFirst = position > 0
    return String(monthOf(word))
  })
  const dateText = splitDigits(textWithNumbers, isYearFirstInFormat)
  const numbers = dateText.match(/\d+/g) ?? []
  const hasOtherCharacters = /[^\d\s.,/-]/.test(dateText)
  const hasValidLengths = numbers.every(({ length }) => [1, 2, 4].includes(length))
  if (hasOtherCharacters || !hasValidLengths) return undefined

  const hasYear = numbers.length !== 2
  if (!hasYear) return withoutTime(nearestDate(numbers, isDayFirst, isPlanned))
  const isYearFirst = numbers[0]?.length === 4 || isYearFirstInFormat
  const date = parseDate(numbers.join(isYearFirst ? '-' : '/'), isDayFirst)
  const isYearShort = numbers.every(({ length }) => length < 4)
  const latestDate = addMonths(dayToDate(today()), 12 * yearsAhead)
  if (date && isYearShort && date > latestDate) date.setFullYear(date.getFullYear() - 100)
  return withoutTime(date)
}

const withoutTime = (date: Date | undefined) => date && dayToDate(dateToDay(date))

export interface TimeOfDay {
  hours: number
  minutes: number
}

/** Parses "9", "930", "9.30", "09:30", "9:30 pm", "9 Uhr" and "17h30". */
export function readTime(text: string): TimeOfDay | undefined {
  // "17h30" is "17:30", and "9 Uhr" is "9".
  const timeText = text.replace(/\s*(uhr|h)\b\s*(?=\d)/i, ':').replace(/\s*(uhr|h)\s*$/i, '')
  const parts = /^\s*(\d{1,2})(?:\D?(\d{2}))?\s*(?:([ap])\.?m\.?)?\s*$/i.exec(timeText)
  if (!parts) return undefined
  const [, hourText, minuteText = '0', dayPeriod] = parts
  const typedHours = Number(hourText)
  const minutes = Number(minuteText)
  if (minutes > 59) return undefined
  if (!dayPeriod) return typedHours < 24 ? { hours: typedHours, minutes } : undefined

  if (typedHours > 12) return undefined
  // 12 am is midnight, and 12 pm is noon.
  const hoursAfterNoonOrMidnight = typedHours % 12
  const isAfternoon = dayPeriod.toLowerCase() === 'p'
  return { hours: isAfternoon ? hoursAfterNoonOrMidnight + 12 : hoursAfterNoonOrMidnight, minutes }
}

/**
 * Parses a number that was typed. Returns NaN if it is none, and null for an empty text. "58,500" is 58500 in English
 * and 58.5 in German. A comma or point that can't separate thousands is the decimal separator, in any language.
 */
export function parseTypedNumber(text: string, groupingSign = lang.groupingSign()): number | null {
  const numberText = plainDigits(text.trim()).replace(/^[−–]/, '-').replace('٫', '.')
  if (!numberText) return null
  const signs = numberText.match(/[.,]/g) ?? []
  // If there are several points or commas, the first one separates thousands, in any language.
  const separator = signs.length > 1 ? signs[0]! : groupingSign
  // In "0,500", the comma can't separate thousands.
  const isBelowOne = /^[-+]?0[.,]/.test(numberText)
  const ungrouped = isBelowOne ? numberText : removeThousandsSeparators(numberText, separator)
  const isNumber = /^[-+]?(\d+[.,]?\d*|[.,]\d+)$/.test(ungrouped)
  return isNumber ? Number(ungrouped.replace(',', '.')) : Number.NaN
}

/** Thousands separators are used from the first thousand on ("1,234,567"), or not at all. */
function removeThousandsSeparators(text: string, separator: string): string {
  const groups = new RegExp(`^([-+]?\\d{1,3})((?:[${separator}\\s'’]\\d{3})+)(?!\\d)`)
  return text.replace(groups, (_, first: string, rest: string) => first + rest.replace(/\D/g, ''))
}
