import type { ChartDescription } from './chartDescription.ts'
import type { ChartModule } from './chartSettings.ts'
import { createDone } from './createDone.ts'
import { createHours, doneTime, priorityCount, tmStates } from './entryCharts.ts'
import { accuracyRate, cleanedInspected, workStatus, workTime } from './roomCharts.ts'
import { typeCount } from './typeCount.ts'

export const charts: Record<ChartModule, ChartDescription> = {
  typeCountStatisticModule: typeCount,
  priorityCountStatisticModule: priorityCount,
  createHoursStatisticModule: createHours,
  doneTimeStatisticModule: doneTime,
  tmStatesStatisticModule: tmStates,
  createDoneStatisticModule: createDone,
  housekeepingWorkStatisticModule: workStatus,
  housekeepingWorkTimeStatisticModule: workTime,
  housekeepingAccuracyRateStatisticModule: accuracyRate,
  housekeepingCleanedInspectedStatisticModule: cleanedInspected,
}
