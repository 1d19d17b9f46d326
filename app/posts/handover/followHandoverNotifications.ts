import { events } from '@/core/events.ts'
import { getItemURL } from '@/core/org/entryTypes.ts'
import { isAbout } from '@/core/notifications/notifications.ts'
import { router } from '@/core/pages/router.ts'
import type { HandoverResource } from './handoverResource.ts'

/**
 * A handover has a page for its content and another one for its chat. If the user selects a notification about the open
 * handover, switches to the page that the notification is about.
 */
export const followHandoverNotifications = ({ entry }: HandoverResource) =>
  events.on('openingActivity', ({ data: { ref } }) => {
    const url = getItemURL(ref)
    const isThisHandover = entry.value && isAbout(ref, { itemType: 'handover', itemID: entry.value.ID })
    if (isThisHandover && url !== router.currentRoute.value.path) void router.push(url)
  })
