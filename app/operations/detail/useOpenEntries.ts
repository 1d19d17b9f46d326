import { quorls } from '@/core/org/quorls.ts'
import { pollEachMinute } from '@/core/notifications/autoRefresh.ts'
import { ajax } from '@/core/requests/ajax.ts'
import { useAsyncData } from '@/core/requests/useAsyncData.ts'
import { membership } from '@/core/people/membership.ts'
import { sameId } from '@/core/text.ts'
import type { ItemRef } from '@api/entries/notifications.ts'
import type { TaskEvent, TaskListAnswer, TaskListRequest } from '@api/tasks/tasks.ts'
import type { WorkDetails } from '@api/operations/works/records.ts'
import { computed } from 'vue'

function listsFor({ quorlID }: WorkDetails): string[] {
  const tools = Object.values(quorls.getTmTools(quorlID) ?? {})
  return [
    ...(membership.hasProduct('repairTool', quorlID) ? ['tasks2/repairs'] : []),
    ...(membership.hasProduct('guestRequest', quorlID) ? ['guestRequest'] : []),
    ...tools.flatMap(({ baseCtrl }) => baseCtrl ?? []),
  ]
}

const followUpsOf = (work: WorkDetails | undefined) =>
  (work?.attachements ?? []).flatMap(({ role, item }) => (role.endsWith('/followUp') && item ? [item as ItemRef] : []))

/**
 * Loads the existing entries about a room, so that nothing is reported twice. `followUps` were created from this work,
 * `openEntries` elsewhere.
 */
export function useOpenEntries(work: () => WorkDetails | undefined) {
  async function loadEntries(): Promise<TaskEvent[]> {
    const currentWork = work()
    if (currentWork?.workUnit.type !== 'location') return []
    const locationID = currentWork.workUnit.objID
    const request: TaskListRequest = { filter: 'all', locationID, showDone: '0', sort: 'createTimeDesc' }
    const answers = await Promise.all(
      listsFor(currentWork).map(path =>
        ajax(`${path}.json`, { quiet: true })
          .post<TaskListAnswer>(request)
          // These entries are only a hint, so ignore errors.
          .then(
            ({ events = [] }) => events,
            (): TaskEvent[] => [],
          ),
      ),
    )
    return answers.flat()
  }
  const { data: entries, reload } = useAsyncData(loadEntries, () => work()?.workUnit.objID)
  // Other users may complete the entries while the page is open.
  pollEachMinute(reload)

  const followUps = computed(() => followUpsOf(work()))
  const isFollowUp = ({ taskID }: TaskEvent) => followUps.value.some(one => sameId(one.taskID, taskID))
  return { followUps, openEntries: computed(() => (entries.value ?? []).filter(one => !isFollowUp(one))) }
}
