import type { LookUp } from '../texts/catalog.ts'
import type { StatColumn } from './columns.ts'

/** Whether a column counts people. Over several days, its sum is the number of days worked. */
const countsPeople = ({ keys: [key = ''] }: StatColumn) => /^num(Cleaners|Inspectors)$/.test(key)

/** Returns the unit of a column: two columns may only differ in that. */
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
      // Columns without comparison show a current state, not a sum over days.
      return isComparable ? t('Total', 'statistic') : ''
  }
  if (perQuorl) return forceTotal ? t('Total per hotel', 'statistic') : t('Average per day and hotel', 'statistic')
  return forceTotal ? t('Total', 'statistic') : t('Average per day', 'statistic')
}

/** Whether the column belongs to a label. Its name comes from the hotel and isn't translated. */
const isLabel = ({ uniqueId }: StatColumn) => uniqueId > 1000

/** Returns the headings of columns. A column without a name continues the previous one. */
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

/** The heading as one line. */
export const headingText = ({ name, group, measure }: ReturnType<typeof headingsOf>[number]) =>
  [group, name, measure && `(${measure})`].filter(Boolean).join(' ')
