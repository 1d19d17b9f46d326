import type { LookUp } from '../texts/catalog.ts'
import type { Answer, Id } from '../common.ts'
import { readDay, type Day } from '../time/days.ts'
import type { PdfRequest } from '../entries/pdf.ts'

/** A day of an entry, or all days of a series. */
export interface ChecklistDays {
  taskID?: Id
  dayID?: Id
  taskGroupID?: Id
  quorlID?: Id
}

/** "all", "custom", or the name of a period. The two days, "DD.MM.YYYY", tell what it comes to. */
interface Span {
  duration?: string
  minDate?: string
  maxDate?: string
}

/** POST tmExport/checklist */
export interface ChecklistExportRequest extends Span {
  subject: ChecklistDays
  withRepeats?: boolean
  /** Also the other entries that were made from the same template. */
  allFromTemplate?: boolean
  /** "csv" asks for {csv}; without it the answer is an XLSX file as base64 text. */
  format?: 'csv' | 'xlsx'
}

export const groupings = ['daily', 'weekly', 'monthly', 'quarterly', 'annual'] as const
export type Grouping = (typeof groupings)[number]

/** What counts as done besides what is. */
interface CountedAsDone {
  countSkippedAsDone?: boolean
  countProblemAsDone?: boolean
}

/** POST tmExport/checklistCompletionStatistic */
export interface CompletionStatisticRequest extends Span {
  /** "auto" follows the entry's own repeats. */
  groupBy: Grouping | 'auto'
  subject: ChecklistDays
}

/** POST tmExport/checklistCompletionStatistic/pdf */
export interface CompletionPdfRequest extends PdfRequest {
  filters: ChecklistDays &
    Omit<CompletionStatisticRequest, 'subject'> &
    CountedAsDone & { errorSummary?: boolean; itemTitle?: string }
}

/** How the checklists of some time were answered. */
export interface CompletionStatisticRow {
  /** "2026-12-24", "52-2026" for a week, "12-2026" for a month, "quarter-4-2026", "2026" */
  dateGroup: string
  /** How many answers were wanted. */
  questCount: number
  states: { done: number; skipped: number; problem: number; process: number }
  /** "YYYY-MM-DD", as `endDate`. */
  startDate: string
  endDate: string
  /** Of a single day, for a link to it. */
  taskID?: Id
  dayID?: Id
}

/** An item that was a problem, and how often. */
export interface ProblemCount {
  quest: string
  count: number
}

export interface CompletionStatisticAnswer extends Answer {
  /** The latest first. */
  statistics: CompletionStatisticRow[]
  /** The most frequent first. */
  errorSummary: ProblemCount[]
  /** How the rows are grouped. */
  repeatType: Grouping
}

type Counted = Pick<CompletionStatisticRow, 'questCount' | 'states'>

export const doneOf = ({ states }: Counted, counted: CountedAsDone): number =>
  states.done + (counted.countSkippedAsDone ? states.skipped : 0) + (counted.countProblemAsDone ? states.problem : 0)

export type Heat = {
  backgroundColor?: string
  /** Only where the usual text would be hard to read. */
  color?: string
}

const white = '#fff'
/** From nothing done to all of it. */
const heats: [backgroundColor: string, color?: string][] = [
  ['#8e0000', white],
  ['#ce2b2e', white],
  ['#ea2428', white],
  ['#ea7f24'],
  ['#f1a833'],
  ['#fecf3c'],
  ['#e1eb50'],
  ['#b4dd71'],
  ['#6cc663'],
  ['#33ab65'],
  ['#30846f', white],
]

/** Without anything to answer there is no colour. */
export function heatOf(done: number, count: number): Heat {
  if (!done && !count) return {}
  const [backgroundColor, color] = heats[Math.min(10, Math.round((done * 10) / count))]!
  return { backgroundColor, ...(color && { color }) }
}

/** Over all answers that were wanted: a day with a long checklist weighs more. Nothing where none was. */
export function averageOf(rows: Counted[], counted: CountedAsDone) {
  const count = rows.reduce((sum, row) => sum + row.questCount, 0)
  const done = rows.reduce((sum, row) => sum + doneOf(row, counted), 0)
  return count ? { percent: Math.round((done * 100) / count), heat: heatOf(done, count) } : undefined
}

/** How days and months are written for the reader. */
export interface DateWords {
  day(day: Day): string
  /** January is 0. */
  month(index: number): string
}

type Year = { '%yearNumber': string }
const quarters: ((lang: LookUp, year: Year) => string)[] = [
  ({ t }, year) => t('1st quarter %yearNumber', 'tasks', year),
  ({ t }, year) => t('2nd quarter %yearNumber', 'tasks', year),
  ({ t }, year) => t('3rd quarter %yearNumber', 'tasks', year),
  ({ t }, year) => t('4th quarter %yearNumber', 'tasks', year),
]

export function groupLabel(dateGroup: string, grouping: Grouping, lang: LookUp, words: DateWords): string {
  const [first = '', second = '', third = ''] = dateGroup.split('-')
  switch (grouping) {
    case 'daily':
      return words.day(readDay(dateGroup)!)
    case 'weekly':
      return lang.t('Week %weekNumber %yearNumber', 'tasks', { '%weekNumber': first, '%yearNumber': second })
    case 'monthly':
      return lang.t('%month %yearNumber', 'tasks', { '%month': words.month(Number(first) - 1), '%yearNumber': second })
    case 'quarterly':
      return quarters[Number(second) - 1]!(lang, { '%yearNumber': third })
    case 'annual':
      return dateGroup
  }
}

/** What else there is to say of a row, the most pressing first. */
export function remarksOf({ states }: Counted, { tn }: LookUp) {
  const texts = {
    problem: (count: number) => tn('1 problem', '%number problems', count, 'tasks', { '%number': count }),
    skipped: (count: number) => tn('1 skipped', '%number skipped', count, 'tasks', { '%number': count }),
    process: (count: number) => tn('1 in process', '%number in process', count, 'tasks', { '%number': count }),
  }
  return (['problem', 'skipped', 'process'] as const)
    .filter(kind => states[kind] > 0)
    .map(kind => ({ kind, text: texts[kind](states[kind]) }))
}
