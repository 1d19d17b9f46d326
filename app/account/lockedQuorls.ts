import type { AppEvent, AppEvents } from '@/core/events.ts'
import { router } from '@/core/pages/router.ts'
import { openDialog } from '@/ui/dialogs/dialogs.ts'
import type { QuorlLock } from '@api/org/directory.ts'
import { shallowRef, watch } from 'vue'

/** The locks by hotel ID, as last reported by the server. A locked hotel only admits approved devices. */
const lockStates = shallowRef<Record<string, QuorlLock>>({})

/**
 * Whether to open the dialog: a hotel has to approve this device, and the first page is loaded. Navigating to that page
 * would close the dialog.
 */
function isDue(): boolean {
  const { matched, meta } = router.currentRoute.value
  const needsApproval = Object.values(lockStates.value).some(state => state === 'no_request' || state === 'requested')
  const isPageLoaded = matched.length > 0
  return needsApproval && isPageLoaded && !meta.open
}

const stop = watch(isDue, due => {
  if (!due) return
  stop()
  openDialog(() => import('./LockedQuorlsModal.vue'), { states: lockStates }, { lasts: true })
})

/** Shows once which hotels admit only approved devices, and lets the user request approval. */
export function offerDeviceApproval({ data }: AppEvent<AppEvents['quorlsLocked']>) {
  lockStates.value = data.locked
}
