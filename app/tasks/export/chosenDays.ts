/*
 * Checks and converts the span of days that somebody picks: `isChosen` tells whether the choice is
 * complete, `spanOf` turns it into request fields.
 */
import { getDateText } from '@/core/time/dateTexts.ts'
import type { ChosenPeriod } from '@/ui/inputs/PeriodInput.vue'
import type { ChecklistExportRequest } from '@api/tasks/checklistStatistic.ts'

/** What checklists are looked through by. */
export const durations = [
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

export const always: ChosenPeriod = { name: 'overall', from: null, to: null }

/** Whoever chooses the days herself has to name both. */
export const isChosen = ({ name, from, to }: ChosenPeriod) =>
  Boolean(name) && (name !== 'custom' || Boolean(from && to))

/**
 * An empty name counts like `overall`, and both become `all`. A null date is left out instead of
 * being sent as null: `last7Days` without dates gives just `{ duration: 'last7Days' }`.
 */
export const spanOf = ({
  name,
  from,
  to,
}: ChosenPeriod): Pick<ChecklistExportRequest, 'duration' | 'minDate' | 'maxDate'> => ({
  duration: !name || name === 'overall' ? 'all' : name,
  ...(from && { minDate: getDateText(from, '', true) }),
  ...(to && { maxDate: getDateText(to, '', true) }),
})
