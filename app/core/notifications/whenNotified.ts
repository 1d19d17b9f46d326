import type { ItemRef } from '@api/entries/notifications.ts'
import { events } from '../events.ts'
import { notifications } from './notifications.ts'

/**
 * Calls `step` whenever a notification reports that a matching entry is new or has changed, until the component is
 * unmounted.
 */
export function whenNotified(matches: (entry: ItemRef) => boolean, step: () => unknown) {
  const latestTime = () => {
    const matching = notifications.get().filter(matches)
    return Math.max(0, ...matching.map(({ timestamp }) => timestamp))
  }
  let reportedTime = latestTime()
  events.on('notificationChange', ({ data }) => {
    if (data.change !== 'load' || latestTime() <= reportedTime) return
    reportedTime = latestTime()
    void step()
  })
}
