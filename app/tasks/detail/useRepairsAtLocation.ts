import { afterPaint } from '@/core/afterPaint.ts'
import { roomLocations } from '@/core/org/trees.ts'
import { ajax } from '@/core/requests/ajax.ts'
import { sameId } from '@/core/text.ts'
import type { TaskEvent, TaskListAnswer, TaskListRequest } from '@api/tasks/tasks.ts'
import { shallowRef, watch, type ShallowRef } from 'vue'

/** Returns open repairs at the same location: one of them may be about the same problem. */
export function useRepairsAtLocation(entry: Readonly<ShallowRef<TaskEvent | undefined>>) {
  const otherRepairs = shallowRef<TaskEvent[]>([])

  async function load(locationID: TaskEvent['locationID']) {
    if (!locationID || entry.value?.type !== 'REPAIR') return
    await afterPaint()
    await roomLocations.ready()
    // The first level of the tree is the hotel itself, not a location in it.
    if (Number(roomLocations.find(locationID)?.level ?? 1) === 1) return
    const request: TaskListRequest = { filter: 'all', locationID, showDone: '0', sort: 'createTimeDesc' }
    const answer = await ajax('tasks2/repairs.json', { quiet: true }).post<TaskListAnswer>(request)
    otherRepairs.value = (answer.events ?? []).filter(repair => !sameId(repair.taskID, entry.value?.taskID))
  }
  watch(
    () => entry.value?.locationID,
    // Ignore errors: the other repairs at this location are only shown as a hint.
    locationID => void load(locationID).catch(() => undefined),
    { immediate: true },
  )
  return otherRepairs
}
