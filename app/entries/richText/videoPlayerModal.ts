import { addBaseUrl } from '@/core/links/files.ts'
import { openDialog } from '@/ui/dialogs/dialogs.ts'

/** Plays a video; `address` is that of a stored file, with what opens it. */
export const videoPlayerModal = {
  open: (address: string) =>
    address
      ? openDialog(() => import('./VideoPlayerModal.vue'), {
          address: addBaseUrl(address.replace(/^(?!https?:|\/)/i, '/')),
        })
      : false,
}
