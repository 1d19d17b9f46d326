import type { LookUp } from '../texts/catalog.ts'
import type { StatColumn } from './columns.ts'

/** Who comes on two days counts twice. */
const isOfPeople = ({ keys: [key = ''] }: StatColumn) => /^num(Cleaners|Inspectors)$/.test(key)

/** What a column's numbers are: they look the same otherwise. */
function measureOf(column: StatColumn, { t }: LookUp): string {
  const { formula, forceTotal, perQuorl, isComparable } = column
  if (isOfPeople(column) && (forceTotal || !formula)) {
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
      // What is known by itself is no sum of days.
      return isComparable ? t('Total', 'statistic') : ''
  }
  if (perQuorl) return forceTotal ? t('Total per hotel', 'statistic') : t('Average per day and hotel', 'statistic')
  return forceTotal ? t('Total', 'statistic') : t('Average per day', 'statistic')
}

/** Labels bear the names that a hotel gave them. */
const isLabel = ({ uniqueId }: StatColumn) => uniqueId > 1000

/** What stands over columns. One without a name belongs to the column before it. */
export function headingsOf(columns: StatColumn[], lang: LookUp) {
  let name = ''
  return columns.map(column => {
    const { headerText, group } = column
    if (headerText) name = isLabel(column) ? headerText : lang.t(headerText, 'statistic')
    return {
      name,
      /** What it is one of, where others have the same name. */
      group: group ? lang.t(group, 'statistic') : '',
      measure: measureOf(column, lang),
    }
  })
}

/** The same in one line. */
export const headingText = ({ name, group, measure }: ReturnType<typeof headingsOf>[number]) =>
  [group, name, measure && `(${measure})`].filter(Boolean).join(' ')
