import { staysFresh } from '@/core/notices/staysFresh.ts'
import type { Answers } from '@/core/requests/follow.ts'
import { useReading } from '@/core/requests/useReading.ts'
import type { WatchSource } from 'vue'

/** What has been made, read anew as long as one looks at it: reports come by themselves, and nobody is told of them. */
export function useMade<T>(ask: () => Answers<T>, follows?: WatchSource) {
  const reading = useReading(ask, follows)
  staysFresh(reading.reload)
  return reading
}
