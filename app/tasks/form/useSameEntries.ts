import { ajax } from '@/core/ajax.ts'
import type { TagInputItem } from '@/core/recipients.ts'
import type { Id } from '@api/common.ts'
import type { TaskEvent, TaskListAnswer, TaskListRequest } from '@api/tasks.ts'
import { shallowRef, watch, type Ref } from 'vue'
import { isTask } from './taskForm.ts'
import type { TaskKind } from '../taskKinds.ts'

const paths: Record<string, string> = { REPAIR: 'tasks2/repairs.json', GUEST: 'guestRequest.json' }

interface Asked {
  type: Readonly<Ref<string>>
  kind: Readonly<Ref<TaskKind>>
  category: () => TagInputItem[]
  location: () => TagInputItem[]
}

/** What is reported at this place already, of the same kind if there is any: nobody has to write it once more. */
export function useSameEntries({ type, kind, category, location }: Asked) {
  const found = shallowRef<TaskEvent[]>([])
  let latest = 0

  async function ask(locationID: Id, categoryID?: Id): Promise<TaskEvent[]> {
    const { tool } = kind.value
    const request: TaskListRequest = { filter: 'all', locationID, showDone: '0', sort: 'createTimeDesc' }
    if (categoryID) request.categoryID = categoryID
    if (categoryID && tool?.categoryTreeKey) request[`${tool.categoryTreeKey}ID`] = categoryID
    const path = paths[type.value] ?? `${tool?.baseCtrl}.json`
    const { events = [] } = await ajax(path).post<TaskListAnswer>(request, false)
    return events.length || !categoryID ? events : ask(locationID)
  }

  watch(
    () => [location().findLast(({ ID }) => ID)?.ID, category().findLast(({ ID }) => ID)?.ID] as const,
    async ([locationID, categoryID]) => {
      const own = ++latest
      if (!locationID || isTask(type.value)) {
        found.value = []
        return
      }
      // A hint that can't be had is none.
      const events = await ask(locationID, categoryID ?? undefined).catch(() => [])
      if (own === latest) found.value = events
    },
    { immediate: true },
  )
  return found
}
