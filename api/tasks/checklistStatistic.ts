import type { LookUp } from '../texts/catalog.ts'
import type { Answer, Id } from '../common.ts'
import { parseDay, type Day } from '../time/days.ts'
import type { PdfRequest } from '../entries/pdf.ts'

/** An occurrence of a task or, with `taskGroupID`, the whole series. */
export interface ChecklistDays {
  taskID?: Id
  dayID?: Id
  taskGroupID?: Id
  quorlID?: Id
}

/** The period of a request: "all", "custom" or the name of a period, and its first and last day as "DD.MM.YYYY". */
interface RequestedPeriod {
  duration?: string
  minDate?: string
  maxDate?: string
}

/** POST tmExport/checklist */
export interface ChecklistExportRequest extends RequestedPeriod {
  subject: ChecklistDays
  withRepeats?: boolean
  /** Include other tasks that were created from the same template. */
  allFromTemplate?: boolean
  /** "csv" returns {csv}, otherwise the response is an XLSX file as base64. */
  format?: 'csv' | 'xlsx'
}

export const groupings = ['daily', 'weekly', 'monthly', 'quarterly', 'annual'] as const
export type Grouping = (typeof groupings)[number]

/** Whether skipped checkpoints and problems count as completed, too. */
interface CountedAsDone {
  countSkippedAsDone?: boolean
  countProblemAsDone?: boolean
}

/** POST tmExport/checklistCompletionStatistic */
export interface CompletionStatisticRequest extends RequestedPeriod {
  /** "auto" uses the interval in which the task repeats. */
  groupBy: Grouping | 'auto'
  subject: ChecklistDays
}

/** POST tmExport/checklistCompletionStatistic/pdf */
export interface CompletionPdfRequest extends PdfRequest {
  filters: ChecklistDays &
    Omit<CompletionStatisticRequest, 'subject'> &
    CountedAsDone & { errorSummary?: boolean; itemTitle?: string }
}

/** Completion of the checklists in one period, such as a day or a week. */
export interface CompletionStatisticRow {
  /** "2026-12-24" for a day, "52-2026" for a week, "12-2026" for a month, "quarter-4-2026", or "2026" */
  dateGroup: string
  /**
   * Number of expected answers: one per checkpoint or, if every recipient has to complete the task, one per checkpoint
   * and recipient.
   */
  questCount: number
  states: { done: number; skipped: number; problem: number; process: number }
  /** "YYYY-MM-DD", like `endDate`. */
  startDate: string
  endDate: string
  /** Only set if the row is a single occurrence, to link to it. */
  taskID?: Id
  dayID?: Id
}

/** A checkpoint that was reported as a problem, and how often. */
export interface ProblemCount {
  quest: string
  count: number
}

export interface CompletionStatisticAnswer extends Answer {
  /** Sorted by date, the latest first. */
  statistics: CompletionStatisticRow[]
  /** Sorted by `count`, the highest first. */
  errorSummary: ProblemCount[]
  /** The period that each row covers. */
  repeatType: Grouping
}

type CompletionCounts = Pick<CompletionStatisticRow, 'questCount' | 'states'>

export function completedCount({ states }: CompletionCounts, counted: CountedAsDone): number {
  let count = states.done
  if (counted.countSkippedAsDone) count += states.skipped
  if (counted.countProblemAsDone) count += states.problem
  return count
}

export type CellColors = {
  backgroundColor?: string
  /** Only set if the default text colour would be hard to read. */
  color?: string
}

const white = '#fff'
/** Colours of table cells for 0 to 100 % completion, in steps of 10 %. */
const completionColors: [backgroundColor: string, color?: string][] = [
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

/** Returns the cell colours for a share of completed answers, or no colours if there was nothing to answer. */
export function cellColorsOf(done: number, count: number): CellColors {
  if (!done && !count) return {}
  const tenths = Math.min(10, Math.round((done * 10) / count))
  const [backgroundColor, color] = completionColors[tenths]!
  return color ? { backgroundColor, color } : { backgroundColor }
}

/** Returns the average completion of all rows, weighted by number of checkpoints. Undefined if there are none. */
export function averageOf(rows: CompletionCounts[], counted: CountedAsDone) {
  const expectedCount = rows.reduce((sum, row) => sum + row.questCount, 0)
  const doneCount = rows.reduce((sum, row) => sum + completedCount(row, counted), 0)
  if (!expectedCount) return undefined
  return { percent: Math.round((doneCount * 100) / expectedCount), heat: cellColorsOf(doneCount, expectedCount) }
}

/** Formats days and months for the user. */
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

/** Formats the `dateGroup` of a row, such as "52-2026" for a week. */
export function groupLabel(dateGroup: string, grouping: Grouping, lang: LookUp, words: DateWords): string {
  const [first = '', second = '', third = ''] = dateGroup.split('-')
  switch (grouping) {
    case 'daily':
      return words.day(parseDay(dateGroup)!)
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

/** Returns as text how many answers are problems, skipped or in process. */
export function otherCounts({ states }: CompletionCounts, { tn }: LookUp) {
  const texts = {
    problem: (count: number) => tn('1 problem', '%number problems', count, 'tasks', { '%number': count }),
    skipped: (count: number) => tn('1 skipped', '%number skipped', count, 'tasks', { '%number': count }),
    process: (count: number) => tn('1 in process', '%number in process', count, 'tasks', { '%number': count }),
  }
  return (['problem', 'skipped', 'process'] as const)
    .filter(kind => states[kind] > 0)
    .map(kind => ({ kind, text: texts[kind](states[kind]) }))
}
