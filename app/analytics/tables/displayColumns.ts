import { minutesToString } from '@/core/time/dateTexts.ts'
import { timeSpan } from '@/core/time/relativeTime.ts'
import { lang } from '@/i18n/lang.ts'
import type { Cell, MetricTable } from '@api/analytics/calculateTable.ts'
import { headingsOf } from '@api/analytics/headings.ts'
import { formatPercent } from '@api/numbers.ts'

/** A column of a metrics table, with its texts and formats. */
export interface DisplayColumn {
  id: number
  name: string
  /** Describes the numbers in this column: their group and unit. */
  description: string
  /** `description` without the unit, for numbers that are shown with their unit. */
  shortDescription: string
  /** Whether this column is followed by one for the previous period. */
  isCompared: boolean
  cellOf(row: { cells: Cell[] }): Cell
  /** Formats a value for a table cell, whose column heading already shows the unit. */
  formatCell(value?: number): string
  /** Formats a value of the previous period, or returns an empty text if there is none. */
  formatPrevious(value?: number): string
  /** Formats a value with its unit, for use without a heading. */
  formatWithUnit(value?: number): string
}

/** Times above this limit, in minutes, are shown in hours and minutes. */
const maxMinutes = 120

/**
 * Formats a duration, such as "37 min" or "44:05h". Long durations aren't shown in days, since a working day doesn't
 * have 24 hours.
 */
function timeText(minutes: number): string {
  if (minutes < 60) return minutesToString(minutes)
  const rest = String(minutes % 60).padStart(2, '0')
  const hours = timeSpan(Math.floor(minutes / 60), 'hour', 'narrow')
  return hours.replace(/\d(?=\D*$)/, digit => `${digit}:${rest}`).replace(' ', '\u00a0')
}

const joined = (...parts: string[]) => parts.filter(Boolean).join(' · ')

export const signed = (value: number, text: string) => (value ? `${value > 0 ? '+' : '−'}${text}` : text)
const change = (write: (value: number) => string) => (value: number) => signed(value, write(Math.abs(value)))
const percent = (value: number) => formatPercent(value, lang.locale())

export function displayColumns({ columns, rows, total, isCompared }: MetricTable): DisplayColumn[] {
  const headings = headingsOf(columns, lang)
  return columns.map((column, at) => {
    const { formula, uniqueId, isComparable, forceTotal } = column
    const { name, group, measure } = headings[at]!
    const cellOf = (row: { cells: Cell[] }) => row.cells[at]!
    const isTime = formula === 'averageTimeInMinutes' || formula === 'totalTimeInMinutes'
    const isLong = isTime && [...rows, total].some(row => (cellOf(row).value ?? 0) > maxMinutes)
    const isChange = formula === 'avgTimeChangePercent'
    const isShare = formula === 'percent' || isChange
    const isOfDay = formula === 'totalTimeInMinutes' && !forceTotal
    /** The rest of the heading, if each number shows its unit. */
    const besideUnit = isOfDay ? lang.t('Average per day', 'statistic') : isTime || isShare ? '' : measure
    const number = (value: number) => lang.amount(value)
    const withUnit = isTime ? timeText : isShare ? percent : number
    const optional = (write: (value: number) => string) => (value?: number) =>
      value === undefined ? '-' : write(value)
    const write = optional(isLong ? timeText : isChange ? change(number) : number)
    return {
      id: uniqueId,
      name,
      description: joined(group, isLong ? besideUnit : measure),
      shortDescription: joined(group, besideUnit),
      isCompared: isCompared && isComparable === 'separate',
      cellOf,
      formatCell: write,
      formatPrevious: value => (value === undefined ? '' : write(value)),
      formatWithUnit: optional(isChange ? change(withUnit) : withUnit),
    }
  })
}

/** Sorts by a column: largest first, missing values last. */
export const sortDescending = <Row extends { cells: Cell[] }>(rows: Row[], { cellOf }: DisplayColumn): Row[] =>
  rows.toSorted((a, b) => (cellOf(b).value ?? -Infinity) - (cellOf(a).value ?? -Infinity) || 0)

/** Returns the change relative to the previous value, without a sign. */
export function relativeChange({ value, before }: Cell): number {
  if (value === undefined || before === undefined || value === before) return 0
  return Math.abs(value - before) / Math.abs(before)
}
