import { afterPaint } from '@/core/afterPaint.ts'
import { roomLocations } from '@/core/house/trees.ts'
import { ajax } from '@/core/requests/ajax.ts'
import { sameId } from '@/core/text.ts'
import type { TaskEvent, TaskListAnswer, TaskListRequest } from '@api/tasks/tasks.ts'
import { shallowRef, watch, type ShallowRef } from 'vue'

/** The open repairs that wait at the same place as this one: perhaps one of them is about the same thing. */
export function useSamePlace(entry: Readonly<ShallowRef<TaskEvent | undefined>>) {
  const others = shallowRef<TaskEvent[]>([])

  async function look(locationID: TaskEvent['locationID']) {
    if (!locationID || entry.value?.type !== 'REPAIR') return
    await afterPaint()
    await roomLocations.ready()
    // The quorl itself is no place.
    if (Number(roomLocations.find(locationID)?.level ?? 1) === 1) return
    const request: TaskListRequest = { filter: 'all', locationID, showDone: '0', sort: 'createTimeDesc' }
    const answer = await ajax('tasks2/repairs.json', { quiet: true }).post<TaskListAnswer>(request)
    others.value = (answer.events ?? []).filter(one => !sameId(one.taskID, entry.value?.taskID))
  }
  watch(
    () => entry.value?.locationID,
    // A hint that can't be had is none.
    locationID => void look(locationID).catch(() => undefined),
    { immediate: true },
  )
  return others
}
