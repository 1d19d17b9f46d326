import { quorls } from '@/core/house/quorls.ts'
import { ajax } from '@/core/requests/ajax.ts'
import { user } from '@/core/session/user.ts'
import type { TaskEvent, TaskListAnswer, TaskListRequest } from '@api/tasks.ts'
import type { WorkDetails } from '@api/works/records.ts'
import { shallowRef, watch } from 'vue'

function listsFor({ quorlID }: WorkDetails): string[] {
  const tools = Object.values(quorls.getTmTools(quorlID) ?? {})
  return [
    ...(user.hasProduct('repairTool', quorlID) ? ['tasks2/repairs'] : []),
    ...(user.hasProduct('guestRequest', quorlID) ? ['guestRequest'] : []),
    ...tools.flatMap(({ baseCtrl }) => baseCtrl ?? []),
  ]
}

/** What is reported in the room already, so that nobody does it twice. */
export function useOpenEntries(work: () => WorkDetails | undefined) {
  const entries = shallowRef<TaskEvent[]>([])
  let latest = 0

  async function ask(own: number, shown: WorkDetails) {
    const locationID = shown.workUnit.objID
    const request: TaskListRequest = { filter: 'all', locationID, showDone: '0', sort: 'createTimeDesc' }
    const answers = await Promise.all(
      listsFor(shown).map(path =>
        ajax(`${path}.json`)
          .post<TaskListAnswer>(request, false)
          // A hint that can't be had is none.
          .then(
            ({ events = [] }) => events,
            (): TaskEvent[] => [],
          ),
      ),
    )
    if (own === latest) entries.value = answers.flat()
  }
  watch(
    () => work()?.workUnit.objID,
    () => {
      const shown = work()
      if (shown?.workUnit.type === 'location') void ask(++latest, shown)
    },
    { immediate: true },
  )
  return entries
}
