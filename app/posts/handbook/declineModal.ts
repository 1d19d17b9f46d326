import { lazyComponent } from '@/core/lazy.ts'
import { openDialog, type DialogHandle } from '@/ui/dialogs.ts'
import type { ArticleRecord } from '@api/articles.ts'

const DeclineModal = lazyComponent(() => import('./DeclineModal.vue'))

/** Sends a version back to its author, with the reason. Closes once that is done. */
export const declineModal = {
  open: (article: Pick<ArticleRecord, 'ID'>): DialogHandle<void> => openDialog(DeclineModal, { article }),
}
