import { currentGlobals } from '@/core/house/quorlGlobals.ts'
import { notifications } from '@/core/notices/notifications.ts'
import { membership } from '@/core/people/membership.ts'
import { lang } from '@/i18n/lang.ts'
import { momentsStream } from '@/ui/frame/momentsStream.ts'
import type { StreamType } from '@api/dashboard/records.ts'

export const hasActivities = () => membership.hasProduct('activityStream', currentGlobals.value?.ID)

/** The streams that this person can read. */
export const readableStreams = (): { name: StreamType; label: string }[] => [
  { name: 'Activitystream', label: lang.t('Activities', 'home') },
  { name: 'Notifications', label: lang.t('Notifications', 'home') },
  ...(momentsStream.value?.canRead() ? [{ name: 'Moments' as const, label: lang.t('Moments', 'home') }] : []),
]

/** What shows until somebody chooses. */
export function usualStream(): StreamType {
  if (!hasActivities()) return 'Notifications'
  const wanted = currentGlobals.value?.defaultStreamType
  return readableStreams().find(({ name }) => name === wanted)?.name ?? 'Activitystream'
}

/** As tabs, which also tell how many notifications are open. */
export const streamTabs = () =>
  readableStreams().map(({ name, label }) => {
    const count = name === 'Notifications' && notifications.get().length
    return { name, label: count ? `${label} · ${count}` : label }
  })

/** Whose stream it can be. */
export const streamPlaces = () => [
  { value: '', label: lang.t('All quorls', 'home') },
  ...membership.getSortedQuorls().map(quorl => ({ value: String(quorl.ID), label: quorl.name })),
]
