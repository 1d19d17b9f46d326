import { minutesToString } from '@/core/time/dateTexts.ts'
import { timeSpan } from '@/core/time/relativeTime.ts'
import { lang } from '@/i18n/lang.ts'
import type { Cell, MetricTable } from '@api/analytics/calculateTable.ts'
import type { StatColumn } from '@api/analytics/columns.ts'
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

/** Adds a plus or minus to the formatted amount of a change. */
export const signed = (value: number, amount: string) => (value ? `${value > 0 ? '+' : '−'}${amount}` : amount)
type Format = (value: number) => string

const amountText: Format = value => lang.amount(value)
const percentText: Format = value => formatPercent(value, lang.locale())
const withSign =
  (format: Format): Format =>
  value =>
    signed(value, format(Math.abs(value)))

interface ColumnFormat {
  withUnit: Format
  /** For cells below a heading that shows the unit. */
  withoutUnit: Format
  /** The measure in the heading, if each number shows its unit. */
  measureBesideUnit: string
}

/** Returns how to format the values of a column. `measure` describes them, with their unit. */
function formatOf({ formula, forceTotal }: StatColumn, measure: string): ColumnFormat {
  switch (formula) {
    case 'averageTimeInMinutes':
      return { withUnit: timeText, withoutUnit: amountText, measureBesideUnit: '' }
    case 'totalTimeInMinutes': {
      const measureBesideUnit = forceTotal ? '' : lang.t('Average per day', 'statistic')
      return { withUnit: timeText, withoutUnit: amountText, measureBesideUnit }
    }
    case 'percent':
      return { withUnit: percentText, withoutUnit: amountText, measureBesideUnit: '' }
    case 'avgTimeChangePercent':
      return { withUnit: withSign(percentText), withoutUnit: withSign(amountText), measureBesideUnit: '' }
    default:
      return { withUnit: amountText, withoutUnit: amountText, measureBesideUnit: measure }
  }
}

export function displayColumns({ columns, rows, total, isCompared }: MetricTable): DisplayColumn[] {
  const headings = headingsOf(columns, lang)
  return columns.map((column, index) => {
    const { name, group, measure } = headings[index]!
    const { withUnit, withoutUnit, measureBesideUnit } = formatOf(column, measure)
    const cellOf = (row: { cells: Cell[] }) => row.cells[index]!
    const isTime = withUnit === timeText
    const isLong = isTime && [...rows, total].some(row => (cellOf(row).value ?? 0) > maxMinutes)
    // Long times show their unit in each cell, so the heading doesn't have to.
    const formatKnown = isLong ? withUnit : withoutUnit
    const cellMeasure = isLong ? measureBesideUnit : measure
    return {
      id: column.uniqueId,
      name,
      description: joinTexts(group, cellMeasure),
      shortDescription: joinTexts(group, measureBesideUnit),
      isCompared: isCompared && column.isComparable === 'separate',
      cellOf,
      formatCell: value => (value === undefined ? '-' : formatKnown(value)),
      formatPrevious: value => (value === undefined ? '' : formatKnown(value)),
      formatWithUnit: value => (value === undefined ? '-' : withUnit(value)),
    }
  })
}

const joinTexts = (...texts: string[]) => texts.filter(Boolean).join(' · ')

/** Sorts by a column: largest first, missing values last. */
export const sortDescending = <Row extends { cells: Cell[] }>(rows: Row[], { cellOf }: DisplayColumn): Row[] =>
  rows.toSorted((a, b) => (cellOf(b).value ?? -Infinity) - (cellOf(a).value ?? -Infinity) || 0)

/** Returns the change relative to the previous value, without a sign. */
export function relativeChange({ value, before }: Cell): number {
  if (value === undefined || before === undefined || value === before) return 0
  return Math.abs(value - before) / Math.abs(before)
}
