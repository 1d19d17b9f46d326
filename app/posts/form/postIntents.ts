import { createListener, draftListener } from '@/ui/create/formListeners.ts'
import type { Id } from '@api/common.ts'
import { postFormats, type PostKind } from '@api/posts/posts.ts'
import { createUrl, editUrl } from '../formUrls.ts'
import { writableQuorls } from '../postOffers.ts'

/** Returns the kind of post that a word stands for, or undefined if it is something else. */
const kindOf = (word: string) => (Object.hasOwn(postFormats, word) ? (word as PostKind) : undefined)

/** Opens the form for a new post when another page requests one. */
export const postIntents = createListener({
  wanted: ({ type }) => (type.startsWith('create_') ? kindOf(type.slice('create_'.length)) : undefined),
  writableIn: writableQuorls,
  url: createUrl,
})

/** Opens the form to continue a draft. */
export const postDraftIntents = draftListener(({ ID, itemType, quorlID, options }) => {
  const kind = kindOf(itemType)
  if (!kind) return undefined
  const query = { draftID: String(ID) }
  const { isEdit, originalPostID } = options
  if (isEdit && originalPostID) return editUrl(kind, originalPostID as Id, query)
  return createUrl(kind, quorlID, query)
})
