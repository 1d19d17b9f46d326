import { events } from '@/core/events.ts'
import { lazyComponent } from '@/core/lazy.ts'
import { router } from '@/core/router.ts'
import { openDialog, type DialogHandle } from '@/ui/dialogs.ts'
import type { ImportAnswer } from '@api/articles.ts'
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

/** What came, and into which category. */
export interface Imported {
  answer: ImportAnswer
  categoryID: Id
}

const dialogs = {
  files: lazyComponent(() => import('./ArticleImportModal.vue')),
  wiki: lazyComponent(() => import('./WikiImportModal.vue')),
}

export const articleImportModal = {
  open: ({ type, ...options }: ImportOptions): DialogHandle<Imported> => openDialog(dialogs[type], options),
}

/** Leads to the articles once they are there. */
export async function importArticles(options: ImportOptions) {
  const imported = await articleImportModal.open(options).result.catch(() => undefined)
  if (!imported) return
  await router.push(`/handbooks?categoryID=${imported.categoryID}`)
  // She may have been there already.
  events.emit('resumeApp', { forced: true })
  await tellImport(imported.answer)
}
