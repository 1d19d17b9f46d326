/*
 * Reads the first entries of a list through a chain of computed values: the settings and the day
 * give the query, the query gives the request, and the URL with the request gives the name of the
 * answer. A new name or a matching event leads to a new reading.
 */
import { events } from '@/core/events.ts'
import { isOfType, staysFresh } from '@/core/notices/staysFresh.ts'
import { ajax } from '@/core/requests/ajax.ts'
import { fromLastAnswer } from '@/core/requests/lastAnswers.ts'
import { useReading } from '@/core/requests/useReading.ts'
import { today } from '@/core/timeZones/today.ts'
import type { DashboardListConfig } from '@api/dashboard/records.ts'
import type { ItemRef } from '@api/entries/notifications.ts'
import { computed } from 'vue'
import type { BoardList } from './boardList.ts'

type ListAnswer = Record<string, unknown>

/** The first entries of a module's list. They follow its settings, the day, and what anybody does with them. */
export function useListReading(list: () => BoardList | undefined, config: () => DashboardListConfig) {
  const query = computed(() => list()?.query(config(), today()) ?? {})
  const request = computed(() => list()?.request(query.value, config()) ?? {})
  // The URL is part of the name, so that two lists with equal requests don't share an answer.
  const name = computed(() => JSON.stringify([list()?.url, request.value]))

  async function read(): Promise<ListAnswer> {
    // Without a list there is no URL, and the answer is an empty object without any request.
    const url = list()?.url
    return url ? ajax(url).post<ListAnswer>(request.value) : {}
  }
  const reading = useReading(() => fromLastAnswer(name.value, read), name)
  const { reload } = reading

  /** Whatever happens is an activity. */
  const isOurs = (one: ItemRef) => !list()?.type || isOfType(one, list()!.type)
  staysFresh(reload, isOurs)
  for (const happening of ['itemCreated', 'itemUpdated', 'itemRemoved'] as const) {
    // The promise of `reload` is dropped on purpose with `void`, since the handler doesn't wait
    // for it.
    events.on(happening, ({ data }) => isOurs(data.item) && void reload())
  }
  return { reading, query }
}
