import { ajax } from '@/core/requests/ajax.ts'
import { useAsyncData } from '@/core/requests/useAsyncData.ts'
import type { Id } from '@api/common.ts'
import type { TaskEvent, TaskListAnswer } from '@api/tasks/tasks.ts'
import { watch } from 'vue'
import { openEntriesAt } from '../taskLocation.ts'
import { isTask } from './taskForm.ts'
import type { TaskFormApi } from './useTaskForm.ts'

/** Request paths of the lists. Tools have their own. */
const listPaths: Record<string, string> = { REPAIR: 'tasks2/repairs.json', GUEST: 'guestRequest.json' }

/**
 * Returns open entries at the same location, and if possible of the same type. The form shows them, so that users don't
 * report something twice.
 */
export function usePossibleDuplicates({ form: { values }, type, kind, isNew }: TaskFormApi) {
  /** Loads open entries with this location and category. If there are none, the category doesn't matter. */
  async function load(locationID: Id, categoryID?: Id): Promise<TaskEvent[]> {
    const { tool } = kind.value
    const request = openEntriesAt(locationID)
    if (categoryID) {
      request.categoryID = categoryID
      if (tool?.categoryTreeKey) request[`${tool.categoryTreeKey}ID`] = categoryID
    }
    const path = listPaths[type.value] ?? `${tool?.baseCtrl}.json`
    const { events = [] } = await ajax(path, { quiet: true }).post<TaskListAnswer>(request)
    if (!events.length && categoryID) return load(locationID)
    return events
  }

  const selectedLocation = () => values.location.findLast(({ ID }) => ID)?.ID
  const selectedCategory = () => values.category.findLast(({ ID }) => ID)?.ID
  const { data, reload } = useAsyncData(async () => {
    const locationID = selectedLocation()
    if (!isNew || !locationID || isTask(type.value)) return []
    // Errors are ignored, since this is only a hint.
    return load(locationID, selectedCategory() ?? undefined).catch(() => [])
  })
  // While the entries of another location or category are loading, the previous ones stay visible.
  watch([selectedLocation, selectedCategory], () => void reload())
  return data
}
