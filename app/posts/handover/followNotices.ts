import { events } from '@/core/events.ts'
import { getItemURL } from '@/core/house/entryTypes.ts'
import { isAbout } from '@/core/notices/notifications.ts'
import { router } from '@/core/pages/router.ts'
import type { HandoverReading } from './handoverReading.ts'

/** A handover has two screens: a notification that is about what the other one shows leads there. */
export const followNotices = ({ entry }: HandoverReading) =>
  events.on('openingActivity', ({ data: { ref } }) => {
    const url = getItemURL(ref)
    const isOurs = entry.value && isAbout(ref, { itemType: 'handover', itemID: entry.value.ID })
    if (isOurs && url !== router.currentRoute.value.path) void router.push(url)
  })
