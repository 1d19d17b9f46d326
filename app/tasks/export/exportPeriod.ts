import { getDateText } from '@/core/time/dateTexts.ts'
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

export const periodParams = ({
  name,
  from,
  to,
}: ChosenPeriod): Pick<ChecklistExportRequest, 'duration' | 'minDate' | 'maxDate'> => ({
  duration: !name || name === 'overall' ? 'all' : name,
  ...(from && { minDate: getDateText(from, '', true) }),
  ...(to && { maxDate: getDateText(to, '', true) }),
})
