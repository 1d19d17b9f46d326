import type { LookUp } from '../catalog.ts'
import type { StatColumn } from './columns.ts'

/** What a column's numbers are: they look the same otherwise. */
function measure({ formula, forceTotal, perQuorl }: StatColumn, { t }: LookUp): string {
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
      return t('Total', 'statistic')
  }
  if (perQuorl) return forceTotal ? t('Total per hotel', 'statistic') : t('Average per day and hotel', 'statistic')
  return forceTotal ? t('Total', 'statistic') : t('Average per day', 'statistic')
}

/** Labels bear the names that a hotel gave them. */
const isLabel = ({ uniqueId }: StatColumn) => uniqueId > 1000

/** What stands over a column, and below it in a quiet line. */
export function headingOf(column: StatColumn, lang: LookUp): { name: string; about: string } {
  const { headerText, group } = column
  const name = isLabel(column) ? headerText : headerText && lang.t(headerText, 'statistic')
  const about = measure(column, lang)
  return { name, about: group ? `${lang.t(group, 'statistic')} · ${about}` : about }
}
