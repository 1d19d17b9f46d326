import { staysFresh } from '@/core/notices/staysFresh.ts'
import type { Answers } from '@/core/requests/follow.ts'
import { useReading } from '@/core/requests/useReading.ts'
import type { WatchSource } from 'vue'

/** Loads reports or their documents, and refreshes them while the page is open: no notification announces new runs. */
export function useLiveData<T>(load: () => Answers<T>, follows?: WatchSource) {
  const reading = useReading(load, follows)
  staysFresh(reading.reload)
  return reading
}
