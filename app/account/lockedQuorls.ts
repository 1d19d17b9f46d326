import type { AppEvent, AppEvents } from '@/core/events.ts'
import { openDialog } from '@/ui/dialogs.ts'
import { defineAsyncComponent } from 'vue'

const LockedQuorlsModal = defineAsyncComponent(() => import('./LockedQuorlsModal.vue'))

let shown = false

/** Tells once which quorls admit only approved devices, and lets the person ask for this one. */
export function showLockedQuorls({ data }: AppEvent<AppEvents['quorlsLocked']>) {
  const waiting = Object.values(data.locked).some(state => state === 'no_request' || state === 'requested')
  if (shown || !waiting) return
  shown = true
  openDialog(LockedQuorlsModal, { locked: data.locked })
}
