import { minutesToString } from '@/core/time/dateTexts.ts'
import { timeSpan } from '@/core/time/relativeTime.ts'
import { lang } from '@/i18n/lang.ts'
import type { Cell, FigureTable } from '@api/analytics/calculateTable.ts'
import { headingsOf } from '@api/analytics/headings.ts'
import { percentText } from '@api/numbers.ts'

/** A column as people read it. */
export interface ShownColumn {
  id: number
  name: string
  /** What its numbers are. */
  about: string
  /** The same, as far as the numbers don't say it themselves where they have their unit. */
  aboutTold: string
  /** Whether the range before stands beside it. */
  isCompared: boolean
  cellOf(row: { cells: Cell[] }): Cell
  /** Under the heading. */
  write(value?: number): string
  /** Beside it, where the range before is known. */
  writeBefore(value?: number): string
  /** Where no heading says what it is. */
  tell(value?: number): string
}

/** From here on nobody thinks in minutes. */
const manyMinutes = 120

/** "37 min", "44:05h": hours don't become days, since nobody works around the clock. */
function timeText(minutes: number): string {
  if (minutes < 60) return minutesToString(minutes)
  const rest = String(minutes % 60).padStart(2, '0')
  const hours = timeSpan(Math.floor(minutes / 60), 'hour', 'narrow')
  return hours.replace(/\d(?=\D*$)/, digit => `${digit}:${rest}`).replace(' ', '\u00a0')
}

const joined = (...parts: string[]) => parts.filter(Boolean).join(' · ')

export const signed = (value: number, text: string) => (value ? `${value > 0 ? '+' : '−'}${text}` : text)
const change = (write: (value: number) => string) => (value: number) => signed(value, write(Math.abs(value)))
const percent = (value: number) => percentText(value, lang.locale())

export function shownColumns({ columns, rows, total, isCompared }: FigureTable): ShownColumn[] {
  const headings = headingsOf(columns, lang)
  return columns.map((column, at) => {
    const { formula, uniqueId, isComparable, forceTotal } = column
    const { name, group, measure } = headings[at]!
    const cellOf = (row: { cells: Cell[] }) => row.cells[at]!
    const isTime = formula === 'averageTimeInMinutes' || formula === 'totalTimeInMinutes'
    const isLong = isTime && [...rows, total].some(row => (cellOf(row).value ?? 0) > manyMinutes)
    const isChange = formula === 'avgTimeChangePercent'
    const isShare = formula === 'percent' || isChange
    const isOfDay = formula === 'totalTimeInMinutes' && !forceTotal
    /** What is left of it to say beside numbers that have their unit. */
    const besideUnit = isOfDay ? lang.t('Average per day', 'statistic') : isTime || isShare ? '' : measure
    const number = (value: number) => lang.amount(value)
    const told = isTime ? timeText : isShare ? percent : number
    const written = (write: (value: number) => string) => (value?: number) => (value === undefined ? '-' : write(value))
    const write = written(isLong ? timeText : isChange ? change(number) : number)
    return {
      id: uniqueId,
      name,
      about: joined(group, isLong ? besideUnit : measure),
      aboutTold: joined(group, besideUnit),
      isCompared: isCompared && isComparable === 'separate',
      cellOf,
      write,
      writeBefore: value => (value === undefined ? '' : write(value)),
      tell: written(isChange ? change(told) : told),
    }
  })
}

/** The largest first, and last what can't be told. */
export const fromLargest = <Row extends { cells: Cell[] }>(rows: Row[], { cellOf }: ShownColumn): Row[] =>
  rows.toSorted((a, b) => (cellOf(b).value ?? -Infinity) - (cellOf(a).value ?? -Infinity) || 0)

/** How much of its former size a value has won or lost. */
export function growthOf({ value, before }: Cell): number {
  if (value === undefined || before === undefined || value === before) return 0
  return Math.abs(value - before) / Math.abs(before)
}
