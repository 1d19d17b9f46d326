import { addBaseUrl } from '@/core/files.ts'
import { lazyComponent } from '@/core/lazy.ts'
import { openDialog } from '@/ui/dialogs.ts'

const VideoPlayerModal = lazyComponent(() => import('./VideoPlayerModal.vue'))

/** Plays a video; `address` is that of a stored file, with what opens it. */
export const videoPlayerModal = {
  open: (address: string) =>
    address ? openDialog(VideoPlayerModal, { address: addBaseUrl(address.replace(/^(?!https?:|\/)/i, '/')) }) : false,
}
