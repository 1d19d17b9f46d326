import { openDialog } from '@/ui/dialogs.ts'
import type { PostRecord } from '@api/posts.ts'
import { defineAsyncComponent } from 'vue'

const IdeaStatusCtrl = defineAsyncComponent(() => import('./IdeaStatusCtrl.vue'))

/** Moves an idea on, with the reason. Settles once that has worked. */
export const ideaStatusModal = {
  open: (idea: PostRecord) => openDialog<void>(IdeaStatusCtrl, { idea }),
}
