import { lazyComponent } from '@/core/lazy.ts'
import { openDialog } from '@/ui/dialogs.ts'
import type { PostRecord } from '@api/posts.ts'

const IdeaStatusCtrl = lazyComponent(() => import('./IdeaStatusCtrl.vue'))

/** Moves an idea on, with the reason. Settles once that has worked. */
export const ideaStatusModal = {
  open: (idea: PostRecord) => openDialog<void>(IdeaStatusCtrl, { idea }),
}
