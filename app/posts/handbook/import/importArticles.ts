import { events } from '@/core/events.ts'
import { router } from '@/core/pages/router.ts'
import { openDialog } from '@/ui/dialogs/dialogs.ts'
import type { Id } from '@api/common.ts'
import { showImportResult } from './showImportResult.ts'

export interface ImportOptions {
  /** The hotel whose handbook gets the articles. */
  quorlID: Id
  /** Where the articles come from: saved web pages, or the external wiki. */
  type: 'files' | 'wiki'
  /** The category that was open. It is the default target. */
  categoryID?: Id
}

const dialogs = {
  files: () => import('./ArticleImportModal.vue'),
  wiki: () => import('./WikiImportModal.vue'),
}

/** Imports articles, and opens the category that contains them. */
export async function importArticles({ type, ...options }: ImportOptions) {
  const imported = await openDialog(dialogs[type], options).result.catch(() => undefined)
  if (!imported) return
  await router.push(`/handbooks?categoryID=${imported.categoryID}`)
  // The category may have been open already, so reload it.
  events.emit('resumeApp', { forced: true })
  await showImportResult(imported.answer)
}
