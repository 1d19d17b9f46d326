import { addBaseUrl } from '@/core/links/files.ts'
import { openDialog } from '@/ui/dialogs/dialogs.ts'

/** Plays a video. `address` includes the token that grants access. */
export const videoPlayerModal = {
  open(address: string) {
    if (!address) return
    // Stored addresses of uploaded files lack the slash at the beginning.
    const path = address.replace(/^(?!https?:|\/)/i, '/')
    openDialog(() => import('./VideoPlayerModal.vue'), { address: addBaseUrl(path) })
  },
}
