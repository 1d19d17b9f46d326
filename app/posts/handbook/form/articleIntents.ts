import { createListener, draftListener } from '@/ui/create/formListeners.ts'
import type { Id } from '@api/common.ts'
import { withQuery } from '../../formUrls.ts'
import { articleQuorls } from '../articleOffers.ts'

const createUrl = (quorlID: Id, query: Record<string, string>) => withQuery(`/handbooks/create/${quorlID}`, query)

/** Opens the form when another page requests a new article. */
export const articleIntents = createListener({
  wanted: ({ type }) => (type === 'create_article' ? 'article' : undefined),
  writableIn: articleQuorls,
  url: (_kind, quorlID, query) => createUrl(quorlID, query),
})

/** Opens the form to continue a draft. */
export const articleDraftIntents = draftListener(({ ID, itemType, quorlID, options }) => {
  if (itemType !== 'article') return undefined
  const query = { draftID: String(ID) }
  const { isEdit, originalPostID } = options
  if (isEdit && originalPostID) return withQuery(`/handbooks/edit/${originalPostID}`, query)
  return createUrl(quorlID, query)
})
