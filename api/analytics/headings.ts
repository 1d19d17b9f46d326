import type { LookUp } from '../texts/catalog.ts'
import type { StatColumn } from './columns.ts'

/** Whether a column counts people. Over several days, its sum is the number of days worked. */
const countsPeople = ({ keys: [key = ''] }: StatColumn) => /^num(Cleaners|Inspectors)$/.test(key)

/** Returns what a column measures, such as days worked. Two columns may differ only in this. */
function measureOf(column: StatColumn, { t }: LookUp): string {
  const { formula, forceTotal, perQuorl, isComparable } = column
  if (countsPeople(column) && (forceTotal || !formula)) {
    return perQuorl ? t('Days worked per hotel', 'statistic') : t('Days worked', 'statistic')
  }
  switch (formula) {
    case 'averageTimeInMinutes':
      return t('Minutes', 'statistic')
    case 'totalTimeInMinutes':
      return forceTotal ? t('Minutes', 'statistic') : t('Average minutes per day', 'statistic')
    case 'avgTimeChangePercent':
      return t('Change in %', 'statistic')
    case 'percent':
      return t('Share in %', 'statistic')
    case 'ratio':
      return t('Average', 'statistic')
    case undefined:
      // These columns show a current state, not a sum over days.
      return isComparable ? t('Total', 'statistic') : ''
  }
  if (perQuorl) return forceTotal ? t('Total per hotel', 'statistic') : t('Average per day and hotel', 'statistic')
  return forceTotal ? t('Total', 'statistic') : t('Average per day', 'statistic')
}

/** Whether the column is about a label. Hotels name their labels themselves, so these names aren't translated. */
const isLabel = ({ uniqueId }: StatColumn) => uniqueId > 1000

/** Returns the headings of table columns. A column without a name continues the name of the previous one. */
export function headingsOf(columns: StatColumn[], lang: LookUp) {
  let name = ''
  return columns.map(column => {
    const { headerText, group } = column
    if (headerText) name = isLabel(column) ? headerText : lang.t(headerText, 'statistic')
    return {
      name,
      /** Distinguishes columns of the same name. */
      group: group ? lang.t(group, 'statistic') : '',
      measure: measureOf(column, lang),
    }
  })
}

/** Returns the heading of a column as a single line. */
export const headingText = ({ name, group, measure }: ReturnType<typeof headingsOf>[number]) =>
  [group, name, measure && `(${measure})`].filter(Boolean).join(' ')
