import { router } from '@/core/pages/router.ts'
import type { IntentListener } from '@/core/pages/stavoraIntent.ts'
import type { DraftRecord } from '@api/templates.ts'

/** Leads whoever goes on with a draft to its form. Nothing as its address where others have the form. */
export const draftListener = (urlOf: (draft: DraftRecord) => string | undefined): IntentListener => ({
  match: ({ type, infos }) => type === 'editDraft' && urlOf(infos.draft as DraftRecord) !== undefined,
  handle(intent) {
    void router.push(urlOf(intent.infos.draft as DraftRecord)!)
    // The address names the draft, so that it survives a reload.
    intent.resolve(undefined)
  },
})
