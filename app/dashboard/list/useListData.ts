import { events } from '@/core/events.ts'
import { isOfType, useAutoRefresh } from '@/core/notifications/autoRefresh.ts'
import { ajax } from '@/core/requests/ajax.ts'
import { withLastResponse } from '@/core/requests/memoryCache.ts'
import { useAsyncData } from '@/core/requests/useAsyncData.ts'
import { today } from '@/core/timeZones/today.ts'
import type { DashboardListConfig } from '@api/dashboard/records.ts'
import type { ItemRef } from '@api/entries/notifications.ts'
import { computed } from 'vue'
import { listRequest, pageFilters, type BoardList } from './boardList.ts'

type ListAnswer = Record<string, unknown>

/** Loads the first entries of a module's list. Reloads them when its settings, the date or the entries change. */
export function useListData(list: () => BoardList | undefined, config: () => DashboardListConfig) {
  const filters = computed(() => {
    const currentList = list()
    return currentList ? pageFilters(currentList, config(), today()) : {}
  })
  const request = computed(() => {
    const currentList = list()
    return currentList ? listRequest(currentList, filters.value, config()) : {}
  })
  const requestKey = computed(() => JSON.stringify([list()?.url, request.value]))

  async function loadList(): Promise<ListAnswer> {
    const url = list()?.url
    return url ? ajax(url).post<ListAnswer>(request.value) : {}
  }
  const resource = useAsyncData(() => withLastResponse(requestKey.value, loadList), requestKey)
  const { reload } = resource

  /**
   * Whether a change to this entry concerns the list. A list without a type contains activities, so every change does.
   */
  const isInList = (item: ItemRef) => !list()?.type || isOfType(item, list()!.type)
  useAutoRefresh(reload, isInList)
  for (const eventName of ['itemCreated', 'itemUpdated', 'itemRemoved'] as const) {
    events.on(eventName, ({ data }) => {
      if (isInList(data.item)) void reload()
    })
  }
  return { resource, filters }
}
