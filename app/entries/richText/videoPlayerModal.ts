import { addBaseUrl } from '@/core/links/files.ts'
import { openDialog } from '@/ui/dialogs/dialogs.ts'

/** Plays a video. `address` includes the token that grants access. */
export const videoPlayerModal = {
  open: (address: string) =>
    address
      ? openDialog(() => import('./VideoPlayerModal.vue'), {
          address: addBaseUrl(address.replace(/^(?!https?:|\/)/i, '/')),
        })
      : false,
}
