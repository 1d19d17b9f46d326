import { useAutoRefresh } from '@/core/notifications/autoRefresh.ts'
import type { CachedResponse } from '@/core/requests/cachedResponse.ts'
import { useAsyncData } from '@/core/requests/useAsyncData.ts'
import type { WatchSource } from 'vue'

/** Loads reports or their documents, and refreshes them while the page is open: no notification announces new runs. */
export function useLiveData<T>(load: () => CachedResponse<T>, follows?: WatchSource) {
  const resource = useAsyncData(load, follows)
  useAutoRefresh(resource.reload)
  return resource
}
