/*
 * Finds the description that loads and renders a chart, given the module name from its settings.
 * Entry charts are imported directly, while those for rooms and category trees come from modules
 * that are imported when first asked for.
 */
import { lazyModule } from '@/core/pages/lazy.ts'
import type { ChartDescription } from './chartDescription.ts'
import type { ChartModule } from './chartSettings.ts'
import { createDone } from './createDone.ts'
import { createHours, doneTime, priorityCount, tmStates } from './entryCharts.ts'

// Loaded on demand, since not every dashboard has these charts.
const rooms = lazyModule(() => import('./roomCharts.ts'))
const trees = lazyModule(() => import('./treeCharts.ts'))

/**
 * The `Record` type demands an entry for each `ChartModule`, so a new name doesn't compile until
 * it is added here.
 */
const charts: Record<ChartModule, () => ChartDescription | Promise<ChartDescription>> = {
  priorityCountStatisticModule: () => priorityCount,
  createHoursStatisticModule: () => createHours,
  doneTimeStatisticModule: () => doneTime,
  tmStatesStatisticModule: () => tmStates,
  createDoneStatisticModule: () => createDone,
  typeCountStatisticModule: async () => (await trees()).default.typeCount,
  housekeepingWorkStatisticModule: async () => (await rooms()).default.workStatus,
  housekeepingWorkTimeStatisticModule: async () => (await rooms()).default.workTime,
  housekeepingAccuracyRateStatisticModule: async () => (await rooms()).default.accuracyRate,
  housekeepingCleanedInspectedStatisticModule: async () => (await rooms()).default.cleanedInspected,
}

/**
 * Being async, it hides from callers whether a description was at hand or had to be loaded.
 */
export const descriptionOf = async (module: ChartModule): Promise<ChartDescription> => charts[module]()
