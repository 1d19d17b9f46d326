import type { AppEvent, AppEvents } from '@/core/events.ts'
import { router } from '@/core/pages/router.ts'
import { openDialog } from '@/ui/dialogs/dialogs.ts'
import type { QuorlLock } from '@api/house/directory.ts'
import { shallowRef, watch } from 'vue'

/** What the server has last said, quorl by quorl. */
const locked = shallowRef<Record<string, QuorlLock>>({})

/** The way to the first screen would close the dialog again. */
function isDue(): boolean {
  const { matched, meta } = router.currentRoute.value
  const waits = Object.values(locked.value).some(state => state === 'no_request' || state === 'requested')
  return waits && matched.length > 0 && !meta.open
}

const stop = watch(isDue, due => {
  if (!due) return
  stop()
  openDialog(() => import('./LockedQuorlsModal.vue'), { states: locked }, { lasts: true })
})

/** Tells once which quorls admit only approved devices, and lets the person ask for this one. */
export function showLockedQuorls({ data }: AppEvent<AppEvents['quorlsLocked']>) {
  locked.value = data.locked
}
