import { currentGlobals } from '@/core/org/quorlGlobals.ts'
import { notifications } from '@/core/notifications/notifications.ts'
import { membership } from '@/core/people/membership.ts'
import { lang } from '@/i18n/lang.ts'
import { momentsStream } from '@/ui/layout/momentsStream.ts'
import type { StreamType } from '@api/dashboard/records.ts'

export const hasActivities = () => membership.hasProduct('activityStream', currentGlobals.value?.ID)

export function readableStreams() {
  const streams: { name: StreamType; label: string }[] = [
    { name: 'Activitystream', label: lang.t('Activities', 'home') },
    { name: 'Notifications', label: lang.t('Notifications', 'home') },
  ]
  if (momentsStream.value?.canRead()) streams.push({ name: 'Moments', label: lang.t('Moments', 'home') })
  return streams
}

export function defaultStream(): StreamType {
  if (!hasActivities()) return 'Notifications'
  const configured = currentGlobals.value?.defaultStreamType
  return readableStreams().find(({ name }) => name === configured)?.name ?? 'Activitystream'
}

/** The streams as tabs, with the number of open notifications. */
export const streamTabs = () =>
  readableStreams().map(({ name, label }) => {
    const count = name === 'Notifications' && notifications.get().length
    return { name, label: count ? `${label} · ${count}` : label }
  })

/** Returns the options of the hotel filter on the home page. */
export const streamHotels = () => [
  { value: '', label: lang.t('All quorls', 'home') },
  ...membership.getSortedQuorls().map(quorl => ({ value: String(quorl.ID), label: quorl.name })),
]
