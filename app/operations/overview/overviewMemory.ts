import { events } from '@/core/events.ts'
import { newMemory, type ListMemory } from '@/ui/list/listMemory.ts'
import type { Id } from '@api/common.ts'
import type { Flavour } from '@api/operations/works/rooms.ts'
import { reactive, ref, shallowRef, type Ref, type ShallowRef } from 'vue'
import type { DayAnswers, DayFilter } from './dayModel.ts'

export interface LoadedDay extends DayAnswers {
  /** Identifies the day and the hotel. */
  key: string
}

export interface TableOrder {
  by: 'workName' | 'eta' | 'housekeepingWork' | 'inspectionWork'
  isReversed: boolean
}

/** The state of an overview, which is restored when the user returns from a room. */
export interface OverviewMemory {
  flavour: Flavour
  /** The hotel whose rooms were shown last. */
  quorlID?: Id
  answers: ShallowRef<LoadedDay | undefined>
  filter: DayFilter
  /** Users whose rooms are expanded. 0 stands for unassigned work. */
  unfolded: Set<Id>
  order: Ref<TableOrder>
  /** Which blocks of rooms and users have been rendered. */
  drawn: ListMemory<never>
}

const maxMemories = 5
/** The last few overviews by position in the browser history, the latest last. */
const memories = new Map<number, OverviewMemory>()
events.on('logoutComplete', () => memories.clear())

export const emptyFilter = (): DayFilter => ({
  search: '',
  states: undefined,
  chosen: undefined,
  settingGroup: '',
  frontOfficeStatus: '',
  userID: undefined,
})

const newOverviewMemory = (flavour: Flavour): OverviewMemory => ({
  flavour,
  answers: shallowRef(),
  filter: reactive(emptyFilter()),
  unfolded: reactive(new Set<Id>()),
  order: ref({ by: 'workName', isReversed: false }),
  drawn: newMemory(),
})

/** Returns the state that the overview had at this position in the browser history, or a new one. */
export function restoreOverview(flavour: Flavour): OverviewMemory {
  const historyPosition = Number(window.history.state?.position ?? 0)
  const existing = memories.get(historyPosition)
  const memory = existing?.flavour === flavour ? existing : newOverviewMemory(flavour)
  // Delete it first, so that it is the latest one.
  memories.delete(historyPosition)
  memories.set(historyPosition, memory)
  const [oldestPosition] = memories.keys()
  if (memories.size > maxMemories) memories.delete(oldestPosition!)
  return memory
}
