import { quorls } from '@/core/org/quorls.ts'
import { pollEachMinute } from '@/core/notifications/autoRefresh.ts'
import { ajax } from '@/core/requests/ajax.ts'
import { useAsyncData } from '@/core/requests/useAsyncData.ts'
import { membership } from '@/core/people/membership.ts'
import { sameId } from '@/core/text.ts'
import { openEntriesAt } from '@/tasks/taskLocation.ts'
import type { Id } from '@api/common.ts'
import type { ItemRef } from '@api/entries/notifications.ts'
import type { TaskEvent, TaskListAnswer, TaskListRequest } from '@api/tasks/tasks.ts'
import type { WorkDetails } from '@api/operations/works/records.ts'
import { computed } from 'vue'

/** Returns the paths of all lists that may contain entries about a room: repairs, guest requests and the hotel's tools. */
function listPathsOf(quorlID: Id): string[] {
  const paths: string[] = []
  if (membership.hasProduct('repairTool', quorlID)) paths.push('tasks2/repairs')
  if (membership.hasProduct('guestRequest', quorlID)) paths.push('guestRequest')
  const tools = Object.values(quorls.getTmTools(quorlID) ?? {})
  return [...paths, ...tools.flatMap(({ baseCtrl }) => baseCtrl ?? [])]
}

/** Returns the entries that were created from this work. Their role is "REPAIR/followUp", for example. */
function followUpsOf(work: WorkDetails | undefined): ItemRef[] {
  const attachments = work?.attachements ?? []
  const followUps = attachments.filter(({ role, item }) => role.endsWith('/followUp') && item)
  return followUps.map(({ item }) => item as ItemRef)
}

/** Loads the open entries of one list. */
async function loadList(path: string, request: TaskListRequest): Promise<TaskEvent[]> {
  try {
    const { events = [] } = await ajax(`${path}.json`, { quiet: true }).post<TaskListAnswer>(request)
    return events
  } catch {
    // These entries are only a hint, so ignore errors.
    return []
  }
}

/**
 * Loads the existing entries about a room, so that nothing is reported twice. `followUps` were created from this work,
 * `openEntries` elsewhere.
 */
export function useOpenEntries(work: () => WorkDetails | undefined) {
  async function loadEntries(): Promise<TaskEvent[]> {
    const currentWork = work()
    if (currentWork?.workUnit.type !== 'location') return []
    const request = openEntriesAt(currentWork.workUnit.objID)
    const lists = await Promise.all(listPathsOf(currentWork.quorlID).map(path => loadList(path, request)))
    return lists.flat()
  }
  const { data: entries, reload } = useAsyncData(loadEntries, () => work()?.workUnit.objID)
  // Other users may complete the entries while the page is open.
  pollEachMinute(reload)

  const followUps = computed(() => followUpsOf(work()))
  const isFollowUp = ({ taskID }: TaskEvent) => followUps.value.some(followUp => sameId(followUp.taskID, taskID))
  const openEntries = computed(() => (entries.value ?? []).filter(entry => !isFollowUp(entry)))
  return { followUps, openEntries }
}
