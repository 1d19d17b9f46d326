import { afterPaint } from '@/core/afterPaint.ts'
import { roomLocations } from '@/core/org/trees.ts'
import { ajax } from '@/core/requests/ajax.ts'
import { sameId } from '@/core/text.ts'
import type { TaskEvent, TaskListAnswer } from '@api/tasks/tasks.ts'
import { shallowRef, watch, type ShallowRef } from 'vue'
import { openEntriesAt } from '../taskLocation.ts'

/** Returns open repairs at the same location: one of them may be about the same problem. */
export function useRepairsAtLocation(entry: Readonly<ShallowRef<TaskEvent | undefined>>) {
  const otherRepairs = shallowRef<TaskEvent[]>([])

  async function loadRepairs(locationID: TaskEvent['locationID']) {
    if (!locationID || entry.value?.type !== 'REPAIR') return
    // Show the entry first.
    await afterPaint()
    await roomLocations.ready()
    // Level 1 is the hotel itself, not a location in it.
    const level = Number(roomLocations.find(locationID)?.level ?? 1)
    if (level === 1) return

    const request = openEntriesAt(locationID)
    const answer = await ajax('tasks2/repairs.json', { quiet: true }).post<TaskListAnswer>(request)
    const repairs = answer.events ?? []
    otherRepairs.value = repairs.filter(({ taskID }) => !sameId(taskID, entry.value?.taskID))
  }

  watch(
    () => entry.value?.locationID,
    locationID => {
      // Ignore errors: the other repairs are only a hint.
      loadRepairs(locationID).catch(() => undefined)
    },
    { immediate: true },
  )
  return otherRepairs
}
