import type { CustomField, CustomFieldValue } from '../../../../api/tasks/customFields.ts'
import type { ReadCell } from '../../../core/paper/readSheet.ts'
import { escapeHtml } from '../../../core/requests/pages.ts'
import { dayOf, type DateOrder } from '../../../core/time/dayOf.ts'
import { momentOf, writeDay, type Day } from '../../../core/time/localTime.ts'

// What people write into tables. `undefined` is what nobody can read.

export interface CellContext {
  /** Where "1.234" is more than a thousand, the sign is a comma. */
  decimalSign: string
  /** What the file counts as day 0. */
  firstDay: Day
  /** Which day "04/05/2027" is. */
  order: DateOrder
  timezone: string
  /** In the person's language. */
  yes: string
  no: string
}

export const decimalSignOf = (locale: string) => (new Intl.NumberFormat(locale).format(0.5).includes(',') ? ',' : '.')

/** "1.234,50 €", "CHF 1'234.50" and "1.234,-" are amounts as well. */
export function readNumber(cell: ReadCell, decimalSign: string): number | undefined {
  if (typeof cell === 'number') return cell
  const text = cell
    .replace(/[\s'’]|\p{Sc}/gu, '')
    .replace(/^[A-Z]{3}|[A-Z]{3}$/g, '')
    .replace(/(?<=[.,])[-–—]+$/, '00')
  const signs = text.match(/[.,]/g) ?? []
  const last = signs.at(-1)
  const isDecimal =
    new Set(signs).size === 2 || (signs.length === 1 && (last === decimalSign || !/[.,]\d{3}$/.test(text)))
  const end = isDecimal ? text.lastIndexOf(last!) : text.length
  const [whole, rest] = [text.slice(0, end), text.slice(end + 1)]
  if (!/^-?(\d+|\d{1,3}(([.,])\d{3})(\3\d{3})*)$/.test(whole) || !/^\d*$/.test(rest)) return undefined
  return Number(`${whole.replace(/[.,]/g, '')}.${rest || 0}`)
}

interface Clock {
  day: Day
  seconds: number
}

const latestYear = 9999 * 366
/** Often nobody knows more than the year. As a day it would be one of 1905. */
const isYear = (cell: number) => cell >= 1900 && cell < 2100
/** As where somebody types a date. */
const yearsAhead = 25
const secondsOfDay = 86_400

/** "24.12.2026", "24/12/2026", "2026-12-24", each also with a time. */
export function readClock(
  cell: ReadCell,
  { firstDay, order }: Pick<CellContext, 'firstDay' | 'order'>,
): Clock | undefined {
  if (typeof cell === 'number') {
    const day = Math.floor(cell)
    return day > 0 && day < latestYear && !isYear(cell)
      ? { day: day + firstDay, seconds: Math.round((cell - day) * secondsOfDay) }
      : undefined
  }
  const [, date = '', hours = 0, minutes = 0] = /^(\S+?)(?:[ T]+(\d{1,2}):(\d\d)(?::\d\d)?)?$/.exec(cell.trim()) ?? []
  const day = dayOf(date, order, new Date().getFullYear() + yearsAhead)
  const seconds = Number(hours) * 3600 + Number(minutes) * 60
  return day === undefined || seconds >= secondsOfDay ? undefined : { day, seconds }
}

const same = (one: string, other: string) => one.trim().toLowerCase() === other.trim().toLowerCase()

/** What one of the hotel's own fields holds then. */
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
      const clock = readClock(cell, context)
      return clock && { dateValue: writeDay(clock.day) }
    }
    case 'datetime': {
      const clock = readClock(cell, context)
      return clock && { datetimeValue: momentOf(clock, context.timezone) }
    }
    case 'bool':
      if (['1', 'x', 'true', 'yes', context.yes].some(word => same(word, text))) return { booleanValue: 1 }
      return ['0', 'false', 'no', context.no].some(word => same(word, text)) ? { booleanValue: 0 } : undefined
    case 'select':
    case 'radio': {
      const option = meta?.options?.find(({ label, value }) => same(label, text) || same(value, text))
      return option && { stringValue: option.value }
    }
    case 'text':
      // Such a field holds markup.
      return { textValue: escapeHtml(text).replace(/\r?\n/g, '<br>') }
    case 'string':
      return text.length > 1000 ? undefined : { stringValue: text }
  }
}
