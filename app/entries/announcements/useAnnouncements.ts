import { useAutoRefresh } from '@/core/notifications/autoRefresh.ts'
import { useAsyncData } from '@/core/requests/useAsyncData.ts'
import type { AnnouncementRecord } from '@api/entries/announcements.ts'
import { computed, onScopeDispose, shallowRef } from 'vue'
import { announcements } from './announcements.ts'

/**
 * The user's current announcements. `slides` is undefined until they are loaded. Expired ones disappear while the page
 * is open.
 */
export function useAnnouncements() {
  const resource = useAsyncData(announcements.shown)
  useAutoRefresh(resource.reload)

  const now = shallowRef(Date.now())
  const clock = setInterval(() => (now.value = Date.now()), 30_000)
  onScopeDispose(() => clearInterval(clock))
  const isCurrent = ({ expiration, expirationTime }: AnnouncementRecord) =>
    expiration !== 'time' || Number(expirationTime) * 1000 > now.value
  const slides = computed(() => resource.data.value?.announcements.filter(isCurrent))
  return { resource, slides }
}
