import { lazyModule } from '@/core/pages/lazy.ts'
import type { ChartDescription } from './chartDescription.ts'
import type { ChartModule } from './chartSettings.ts'
import { createDone } from './createDone.ts'
import { createHours, doneTime, priorityCount, tmStates } from './entryCharts.ts'

type Charts = Partial<Record<ChartModule, ChartDescription>>

const ofEntries: Charts = {
  priorityCountStatisticModule: priorityCount,
  createHoursStatisticModule: createHours,
  doneTimeStatisticModule: doneTime,
  tmStatesStatisticModule: tmStates,
  createDoneStatisticModule: createDone,
}
const ofRooms = lazyModule(() => import('./roomCharts.ts'))
const ofTrees = lazyModule(() => import('./treeCharts.ts'))

/** What not every board has comes when it is needed. */
export async function descriptionOf(module: ChartModule): Promise<ChartDescription> {
  const known = ofEntries[module]
  if (known) return known
  const { default: charts }: { default: Charts } = await (module === 'typeCountStatisticModule' ? ofTrees() : ofRooms())
  return charts[module]!
}
