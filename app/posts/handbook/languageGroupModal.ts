import { lazyComponent } from '@/core/lazy.ts'
import { openDialog, type DialogHandle } from '@/ui/dialogs.ts'
import type { ArticleRecord } from '@api/articles.ts'

const LanguageGroupModal = lazyComponent(() => import('./LanguageGroupModal.vue'))

/** Says which articles are the same one in other languages. Every change there is saved at once. */
export const languageGroupModal = {
  open: (article: ArticleRecord): DialogHandle<void> => openDialog(LanguageGroupModal, { article }),
}
