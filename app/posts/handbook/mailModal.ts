import { lazyComponent } from '@/core/lazy.ts'
import { openDialog, type DialogHandle } from '@/ui/dialogs.ts'
import type { ArticleRecord } from '@api/articles.ts'

const MailModal = lazyComponent(() => import('./MailModal.vue'))

/** Sends an article to people outside. */
export const mailModal = {
  open: (article: ArticleRecord): DialogHandle<void> => openDialog(MailModal, { article }),
}
