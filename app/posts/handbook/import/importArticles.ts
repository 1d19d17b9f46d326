import { events } from '@/core/events.ts'
import { router } from '@/core/pages/router.ts'
import { openDialog } from '@/ui/dialogs/dialogs.ts'
import type { Id } from '@api/common.ts'
import { tellImport } from './tellImport.ts'

export interface ImportOptions {
  /** Whose handbook gets the articles. */
  quorlID: Id
  /** From pages that somebody has as files, or from the outside wiki. */
  type: 'files' | 'wiki'
  /** Where she was when she thought of it. */
  categoryID?: Id
}

const dialogs = {
  files: () => import('./ArticleImportModal.vue'),
  wiki: () => import('./WikiImportModal.vue'),
}

/** Leads to the articles once they are there. */
export async function importArticles({ type, ...options }: ImportOptions) {
  const imported = await openDialog(dialogs[type], options).result.catch(() => undefined)
  if (!imported) return
  await router.push(`/handbooks?categoryID=${imported.categoryID}`)
  // She may have been there already.
  events.emit('resumeApp', { forced: true })
  await tellImport(imported.answer)
}
