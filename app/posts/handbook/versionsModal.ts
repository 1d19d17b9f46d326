import { lazyComponent } from '@/core/lazy.ts'
import { openDialog, type DialogHandle } from '@/ui/dialogs.ts'
import type { ArticleRecord, ArticleVersion } from '@api/articles.ts'
import type { Comparison } from './comparison.ts'

/** What somebody wants to see of an article in place of its latest text. */
export interface VersionWish {
  version?: ArticleVersion
  comparison?: Comparison
}

const ArticleVersionsCtrl = lazyComponent(() => import('./ArticleVersionsCtrl.vue'))

/** All versions of an article: to show, to compare, to delete. */
export const versionsModal = {
  open: (article: ArticleRecord, mayDelete: boolean, showsAll = false): DialogHandle<VersionWish> =>
    openDialog(ArticleVersionsCtrl, { article, mayDelete, showsAll }),
}
