import { ajax } from '@/core/requests/ajax.ts'
import type { Id } from '@api/common.ts'
import type { TaskEvent, TaskListAnswer, TaskListRequest } from '@api/tasks.ts'
import { shallowRef, watch } from 'vue'
import { isTask } from './taskForm.ts'
import type { TaskFormApi } from './useTaskForm.ts'

const paths: Record<string, string> = { REPAIR: 'tasks2/repairs.json', GUEST: 'guestRequest.json' }

/** What is reported at this place already, of the same kind if there is any: nobody has to write it once more. */
export function useSameEntries({ form: { values }, type, kind, isNew }: TaskFormApi) {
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
    () => [values.location.findLast(({ ID }) => ID)?.ID, values.category.findLast(({ ID }) => ID)?.ID] as const,
    async ([locationID, categoryID]) => {
      const own = ++latest
      if (!isNew || !locationID || isTask(type.value)) {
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
