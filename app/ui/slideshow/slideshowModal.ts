import { openDialog } from '../dialogs/dialogs.ts'
import type { SlidePicture } from './slideAddress.ts'

/** Shows pictures in full screen. Users swipe from one to the next, and zoom with two fingers or a double tap. */
export const slideshowModal = {
  open: (pictures: SlidePicture[], current: SlidePicture = pictures[0]!) =>
    void openDialog(() => import('./SlideshowModal.vue'), {
      pictures,
      first: Math.max(0, pictures.indexOf(current)),
    }),
}
