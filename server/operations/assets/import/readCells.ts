import type { CustomField, CustomFieldValue } from '../../../../api/tasks/customFields.ts'
import type { ReadCell } from '../../../core/documents/readSheet.ts'
import { escapeHtml } from '../../../core/requests/pages.ts'
import { parseTypedDate, type DateOrder } from '../../../core/time/parseTypedDate.ts'
import { toUnixTime, formatDay, type Day } from '../../../core/time/localTime.ts'

// Functions that read the cells of a table. They return undefined for what they can't read.

export interface CellContext {
  /** If it is a comma, "1.234" is more than a thousand. */
  decimalSign: string
  /** The day that 0 stands for in the file's date cells. */
  firstDay: Day
  /** Order of day and month: "04/05/2027" is in April or in May. */
  order: DateOrder
  timezone: string
  /** The words for "yes" and "no" in the user's language. */
  yes: string
  no: string
}

export const decimalSignOf = (locale: string) => (new Intl.NumberFormat(locale).format(0.5).includes(',') ? ',' : '.')

/** Converts a cell to a number. Also reads amounts such as "1.234,50 €", "CHF 1'234.50" and "1.234,-". */
export function readNumber(cell: ReadCell, decimalSign: string): number | undefined {
  if (typeof cell === 'number') return cell
  const text = cell
    // Remove spaces, apostrophes, and signs such as "€".
    .replace(/[\s'’]|\p{Sc}/gu, '')
    // Remove codes such as "CHF".
    .replace(/^[A-Z]{3}|[A-Z]{3}$/g, '')
    // "1.234,-" means "1.234,00".
    .replace(/(?<=[.,])[-–—]+$/, '00')

  const separators = text.match(/[.,]/g) ?? []
  const lastSeparator = separators.at(-1)
  const hasBothSeparators = new Set(separators).size === 2
  // A single separator before three digits separates the thousands, unless it is the decimal sign of the language.
  const separatesThousands = /[.,]\d{3}$/.test(text) && lastSeparator !== decimalSign
  const hasDecimals = hasBothSeparators || (separators.length === 1 && !separatesThousands)

  const wholeLength = hasDecimals ? text.lastIndexOf(lastSeparator!) : text.length
  const whole = text.slice(0, wholeLength)
  const decimals = text.slice(wholeLength + 1)
  // Only digits, or groups of three digits with the same separator between them.
  const isWholeNumber = /^-?(\d+|\d{1,3}(([.,])\d{3})(\3\d{3})*)$/.test(whole)
  if (!isWholeNumber || !/^\d*$/.test(decimals)) return undefined
  return Number(`${whole.replace(/[.,]/g, '')}.${decimals || 0}`)
}

interface DateAndTime {
  day: Day
  seconds: number
}

/** The largest number of days that a date cell can contain: the year 9999. */
const maxDays = 9999 * 366
/** Whether a date cell contains only a year. Read as a number of days, it would be a day in 1905. */
const isYear = (cell: number) => cell >= 1900 && cell < 2100
/** The maximum number of years that a date can be ahead, as in date inputs. */
const yearsAhead = 25
const secondsOfDay = 86_400

/** Reads "24.12.2026", "24/12/2026" and "2026-12-24", each also with a time. */
export function parseDateAndTime(
  cell: ReadCell,
  { firstDay, order }: Pick<CellContext, 'firstDay' | 'order'>,
): DateAndTime | undefined {
  if (typeof cell === 'number') {
    const day = Math.floor(cell)
    // False for NaN, too: some files have number cells with other content.
    const isDay = day > 0 && day < maxDays && !isYear(cell)
    if (!isDay) return undefined
    return { day: day + firstDay, seconds: Math.round((cell - day) * secondsOfDay) }
  }
  const dateAndTime = /^(\S+?)(?:[ T]+(\d{1,2}):(\d\d)(?::\d\d)?)?$/.exec(cell.trim())
  const [, date = '', hours = 0, minutes = 0] = dateAndTime ?? []
  const day = parseTypedDate(date, order, new Date().getFullYear() + yearsAhead)
  const seconds = Number(hours) * 3600 + Number(minutes) * 60
  if (day === undefined || seconds >= secondsOfDay) return undefined
  return { day, seconds }
}

const isSameText = (a: string, b: string) => a.trim().toLowerCase() === b.trim().toLowerCase()

/** Converts a cell to the value of a custom field. */
export function readFieldValue(
  { fieldType, meta }: CustomField,
  cell: ReadCell,
  context: CellContext,
): Omit<CustomFieldValue, 'customFieldID'> | undefined {
  const text = String(cell).trim()
  switch (fieldType) {
    case 'number': {
      const numberValue = readNumber(cell, context.decimalSign)
      return numberValue === undefined ? undefined : { numberValue }
    }
    case 'date': {
      const parsed = parseDateAndTime(cell, context)
      return parsed && { dateValue: formatDay(parsed.day) }
    }
    case 'datetime': {
      const parsed = parseDateAndTime(cell, context)
      return parsed && { datetimeValue: toUnixTime(parsed, context.timezone) }
    }
    case 'bool':
      if (['1', 'x', 'true', 'yes', context.yes].some(word => isSameText(word, text))) return { booleanValue: 1 }
      if (['0', 'false', 'no', context.no].some(word => isSameText(word, text))) return { booleanValue: 0 }
      return undefined
    case 'select':
    case 'radio': {
      const option = meta?.options?.find(({ label, value }) => isSameText(label, text) || isSameText(value, text))
      return option && { stringValue: option.value }
    }
    case 'text':
      // Fields of type "text" contain HTML.
      return { textValue: escapeHtml(text).replace(/\r?\n/g, '<br>') }
    case 'string':
      return text.length > 1000 ? undefined : { stringValue: text }
  }
}
