import { events } from '@/core/events.ts'
import { newMemory, type ListMemory } from '@/ui/list/listMemory.ts'
import type { Id } from '@api/common.ts'
import type { Flavour } from '@api/operations/works/rooms.ts'
import { reactive, ref, shallowRef, type Ref, type ShallowRef } from 'vue'
import type { DayAnswers, DayFilter } from './dayModel.ts'

export interface ReadDay extends DayAnswers {
  /** Which day of which quorl it is. */
  key: string
}

/** How the table of rooms is sorted. */
export interface TableOrder {
  by: 'workName' | 'eta' | 'housekeepingWork' | 'inspectionWork'
  isReversed: boolean
}

/** An overview as somebody left it to look into a room. */
export interface OverviewMemory {
  flavour: Flavour
  answers: ShallowRef<ReadDay | undefined>
  filter: DayFilter
  /** The people whose rooms are unfolded; 0 for what nobody has. */
  unfolded: Set<Id>
  order: Ref<TableOrder>
  /** Which rooms and people were in sight. */
  drawn: ListMemory<never>
}

const kept = 5
/** By the place in the browser's history, the latest last. */
const memories = new Map<number, OverviewMemory>()
events.on('logoutComplete', () => memories.clear())

export const noFilter = (): DayFilter => ({ search: '', settingGroup: '', frontOfficeStatus: '' })

export function recallOverview(flavour: Flavour): OverviewMemory {
  const place = Number(window.history.state?.position ?? 0)
  const known = memories.get(place)
  const memory: OverviewMemory =
    known?.flavour === flavour
      ? known
      : {
          flavour,
          answers: shallowRef(),
          filter: reactive(noFilter()),
          unfolded: reactive(new Set<Id>()),
          order: ref({ by: 'workName', isReversed: false }),
          drawn: newMemory(),
        }
  memories.delete(place)
  memories.set(place, memory)
  if (memories.size > kept) memories.delete(memories.keys().next().value!)
  return memory
}
