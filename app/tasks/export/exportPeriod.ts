import { fixedDateText } from '@/core/time/dateTexts.ts'
import type { ChosenPeriod } from '@/ui/inputs/PeriodInput.vue'
import type { ChecklistExportRequest } from '@api/tasks/checklistStatistic.ts'

/** Periods for which checklists can be exported. */
export const exportPeriods = [
  'overall',
  'last7Days',
  'last30Days',
  'thisMonth',
  'lastMonth',
  'thisQuarter',
  'lastQuarter',
  'thisYear',
  'lastYear',
  'custom',
]

export const wholePeriod: ChosenPeriod = { name: 'overall', from: null, to: null }

/** Whether the period is complete: a custom one needs both dates. */
export const isPeriodComplete = ({ name, from, to }: ChosenPeriod) =>
  Boolean(name) && (name !== 'custom' || Boolean(from && to))

type PeriodParams = Pick<ChecklistExportRequest, 'duration' | 'minDate' | 'maxDate'>

/** Converts a period to the format of requests. */
export function periodParams({ name, from, to }: ChosenPeriod): PeriodParams {
  const params: PeriodParams = { duration: !name || name === 'overall' ? 'all' : name }
  if (from) params.minDate = fixedDateText(from)
  if (to) params.maxDate = fixedDateText(to)
  return params
}
