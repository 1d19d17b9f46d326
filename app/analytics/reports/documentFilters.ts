import { lcfirst } from '@/core/text.ts'
import { today } from '@/core/timeZones/today.ts'
import { lang } from '@/i18n/lang.ts'
import type { Choice } from '@/ui/forms/formFields.ts'
import { choice, type FilterField, type Texts } from '@/ui/list/filterFields.ts'
import { stretchOf } from '@api/analytics/stretches.ts'
import { figurePeriod } from '@api/time/periods.ts'
import { periods } from '../choice/choiceFields.ts'
import { periodName } from '../choice/dayWords.ts'
import { daysBetween, oneOf } from '../choice/inputs.ts'

const usual = 'lastDays_30'

/** The days whose documents are wanted. They stand in the address as those of figures do, so that both are of the same. */
export function documentDays({ dateRange = usual, start, end }: Texts) {
  if (dateRange === 'custom') return { reportDateFrom: start, reportDateTo: end }
  if (dateRange === 'overall') return {}
  const { first, last } = figurePeriod(dateRange, today(), 0) ?? figurePeriod(usual, today(), 0)!
  return { reportDateFrom: stretchOf('day', first), reportDateTo: stretchOf('day', last) }
}

/** `typesOf` gives the types of report that have made any. */
export const documentFilters = (typesOf: (texts: Texts) => Choice<string>[]): FilterField[] => [
  { params: { reportTool: '' }, isApart: true },
  {
    params: { dateRange: usual },
    input({ dateRange = usual }) {
      const options = periods.map(value => ({ value, label: periodName(value) }))
      const field = { name: 'dateRange', label: lang.t('Period', 'statistic'), options }
      return oneOf(field, dateRange, next => ({ dateRange: next }))
    },
    summary: ({ dateRange = usual, start, end }) =>
      dateRange === 'custom' ? [start, end].join(' – ') : lcfirst(periodName(dateRange)),
  },
  { ...daysBetween(['start', 'end'], ({ dateRange }) => dateRange === 'custom'), params: { start: '', end: '' } },
  choice({
    name: 'reportType',
    label: lang.t('Type', 'report'),
    options: texts => [{ value: '', label: lang.t('All', 'tasks') }, ...typesOf(texts)],
  }),
]
