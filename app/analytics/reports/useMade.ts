import { events } from '@/core/events.ts'
import type { UpdatePromise } from '@/core/requests/DeferredWithUpdate.ts'
import { useReading } from '@/core/requests/useReading.ts'
import { followEntries } from '@/ui/list/followEntries.ts'
import type { WatchSource } from 'vue'

/** What has been made, read anew as long as one looks at it: reports come by themselves, and nobody is told of them. */
export function useMade<T>(ask: () => UpdatePromise<T>, follows?: WatchSource) {
  const reading = useReading(ask, follows)
  const { reload } = reading
  followEntries(() => false, { reload, look: reload })
  events.on('resumeApp', () => void reload())
  return reading
}
