import type { ItemRef } from '@api/entries/notifications.ts'
import { events } from '../events.ts'
import { notifications } from './notifications.ts'

/** Runs whenever somebody has just done something with these entries, new ones included, until its component ends. */
export function whenNoticed(isMeant: (one: ItemRef) => boolean, step: () => unknown) {
  const newest = () =>
    notifications.get().reduce((time, one) => (isMeant(one) ? Math.max(time, one.timestamp) : time), 0)
  let toldTime = newest()
  events.on('notificationChange', ({ data }) => {
    if (data.change !== 'load' || newest() <= toldTime) return
    toldTime = newest()
    void step()
  })
}
