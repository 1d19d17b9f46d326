import { getDateText } from '@/core/time/dateTexts.ts'
import { lang } from '@/i18n/lang.ts'
import { formatPercent } from '@api/numbers.ts'
import {
  averageOf,
  completedCount,
  groupLabel,
  cellColorsOf,
  otherCounts,
  type ChecklistDays,
  type CompletionStatisticAnswer,
  type CompletionStatisticRow,
  type DateWords,
  type Grouping,
} from '@api/tasks/checklistStatistic.ts'
import type { Id } from '@api/common.ts'
import { dateOf } from '@api/time/days.ts'
import type { RepeatRule } from '@api/time/repeats.ts'

/** What the statistic covers: the occurrences of an entry, or a group of entries. */
export interface StatisticSubject {
  subject: ChecklistDays
  quorlID: Id
  title: string
  taskGroupID?: Id
  repeatType?: RepeatRule['type']
}

type CountOptions = Parameters<typeof completedCount>[1]

const words: DateWords = {
  day(day) {
    const { year, month, dayOfMonth } = dateOf(day)
    const date = new Date(year, month - 1, dayOfMonth)
    return `${lang.dayShort(date.getDay())} ${getDateText(date)}`
  },
  month: index => lang.month(index) ?? '',
}

/** Returns the rows as they are displayed, and their average. */
export function statisticRows(answer: CompletionStatisticAnswer, countOptions: CountOptions) {
  const { statistics, repeatType: grouping } = answer
  const rows = statistics.map(row => {
    const completed = completedCount(row, countOptions)
    return {
      row,
      label: groupLabel(row.dateGroup, grouping, lang, words),
      share: `${completed}/${row.questCount}`,
      style: cellColorsOf(completed, row.questCount),
      remarks: otherCounts(row, lang),
    }
  })
  return { rows, average: displayedAverage(statistics, countOptions) }
}

/** Returns the average completion as it is displayed. Undefined if there was nothing to answer. */
function displayedAverage(statistics: CompletionStatisticRow[], countOptions: CountOptions) {
  const average = averageOf(statistics, countOptions)
  if (!average) return undefined
  const percent = formatPercent(average.percent, lang.locale())
  return { label: lang.t('Average %percent', 'tasks', { '%percent': percent }), style: average.heat }
}

/** Returns the default grouping: by the entry's own repeat rule, if there is one. */
export function firstGrouping(type?: RepeatRule['type']): Grouping | 'auto' {
  if (!type || type === 'noRepeat') return 'auto'
  // Such as "every second Friday of the month".
  if (type === 'monthCount') return 'monthly'
  return type
}

/** Converts "2026-12-24" to "24.12.2026". */
const toRequestDate = (date: string) => date.split('-').reverse().join('.')

/**
 * Returns the query that opens the entries of a row: the single one, or a list of that period. Undefined for a day with
 * several entries.
 */
export function sourceOf(row: CompletionStatisticRow, grouping: Grouping, { taskGroupID }: StatisticSubject) {
  const { taskID, dayID, startDate, endDate } = row
  if (grouping === 'daily') {
    const isSingleEntry = taskID && dayID
    return isSingleEntry ? { taskID, dayID, singleItem: 1 } : undefined
  }
  return {
    periodStart: toRequestDate(startDate),
    periodEnd: toRequestDate(endDate),
    taskGroupID,
    showDone: 1,
    showExpired: 0,
  }
}
