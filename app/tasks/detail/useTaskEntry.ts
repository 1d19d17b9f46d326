import { ajax } from '@/core/requests/ajax.ts'
import { pendingChanges } from '@/core/offline/pendingChanges.ts'
import { useEntry } from '@/entries/useEntry.ts'
import type { Id } from '@api/common.ts'
import type { StatusActionAnswer, TaskDetailAnswer, TaskDetailRequest, TaskEvent } from '@api/tasks/tasks.ts'
import { tappedEntry } from './tappedEntry.ts'
import { computed, onScopeDispose } from 'vue'
import { taskChangeKey, withPendingActions } from '../statusAction.ts'
import { pinOccurrence } from './pinOccurrence.ts'

const path = 'tasks2/detail'
const countSteps = (entry?: TaskEvent) => entry?.history.length ?? 0

/** Loads one occurrence of an entry. */
export function useTaskEntry({ taskID, dayID }: { taskID: Id; dayID: Id }) {
  const body: TaskDetailRequest = { taskID, dayID }
  const row = tappedEntry(taskID, dayID)
  // Entries with a new notification are prefetched, so the cached details may be newer than the tapped row.
  const cachedEntry = ajax(path).getStored<TaskDetailAnswer>(body)?.event
  const isRowOutdated = countSteps(row) < countSteps(cachedEntry)
  const resource = useEntry<TaskDetailAnswer, 'event'>({
    path,
    body,
    key: 'event',
    row: isRowOutdated ? undefined : row,
    // Keep the cached files: those of a list row lack the entries that they link to.
    mergeRow: (cached, row) => ({ ...cached, ...row, attachements: cached.attachements }),
    nameOf: entry => ({
      itemType: 'tmEvent',
      itemID: { taskID, dayID: entry?.dayID ?? dayID, eventID: entry?.eventID },
    }),
    maxAgeMs: 300_000,
  })
  pinOccurrence(body, resource.entry)
  // Show the response of a queued action at once: on a bad connection, reloading may take long.
  onScopeDispose(
    pendingChanges.onResult(({ about }, reply) => {
      const current = resource.entry.value
      if (reply && current && about === taskChangeKey(current)) resource.show((reply as StatusActionAnswer).event)
    }),
  )
  return { ...resource, entry: computed(() => resource.entry.value && withPendingActions(resource.entry.value)) }
}
