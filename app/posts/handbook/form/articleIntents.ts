import { createListener, draftListener } from '@/ui/create/formListeners.ts'
import type { Id } from '@api/common.ts'
import { withQuery } from '../../formUrls.ts'
import { articlePlaces } from '../articleOffers.ts'

const createUrl = (quorlID: Id, query: Record<string, string>) => withQuery(`/handbooks/create/${quorlID}`, query)

/** Leads whoever asks for an article to its form. */
export const articleIntents = createListener({
  wanted: ({ type }) => (type === 'create_article' ? 'article' : undefined),
  writableIn: articlePlaces,
  url: (_kind, quorlID, query) => createUrl(quorlID, query),
})

/** The same for whoever goes on with a draft of one. */
export const articleDraftIntents = draftListener(({ ID, itemType, quorlID, options }) => {
  if (itemType !== 'article') return undefined
  const draft = { draftID: String(ID) }
  return options.isEdit && options.originalPostID
    ? withQuery(`/handbooks/edit/${options.originalPostID}`, draft)
    : createUrl(quorlID, draft)
})
