import type { ItemRef } from '@api/entries/notifications.ts'
import { events } from '../events.ts'
import { notifications } from './notifications.ts'

/**
 * Calls `step` whenever a notification reports that a matching entry is new or has changed, until the component is
 * unmounted.
 */
export function whenNotified(matches: (one: ItemRef) => boolean, step: () => unknown) {
  const newest = () =>
    notifications.get().reduce((time, one) => (matches(one) ? Math.max(time, one.timestamp) : time), 0)
  let lastTime = newest()
  events.on('notificationChange', ({ data }) => {
    if (data.change !== 'load' || newest() <= lastTime) return
    lastTime = newest()
    void step()
  })
}
