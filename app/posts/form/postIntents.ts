import { createListener, draftListener } from '@/ui/create/formListeners.ts'
import type { Id } from '@api/common.ts'
import { postWords, type PostKind } from '@api/posts/posts.ts'
import { createUrl, editUrl } from '../formUrls.ts'
import { writableIn } from '../postOffers.ts'

const kindOf = (word: string) => (Object.hasOwn(postWords, word) ? (word as PostKind) : undefined)

/** Leads whoever asks for news, a handover or an idea to its form. */
export const postIntents = createListener({
  wanted: ({ type }) => (type.startsWith('create_') ? kindOf(type.slice('create_'.length)) : undefined),
  writableIn,
  url: createUrl,
})

/** The same for whoever goes on with a draft of one. */
export const postDraftIntents = draftListener(({ ID, itemType, quorlID, options }) => {
  const kind = kindOf(itemType)
  const draft = { draftID: String(ID) }
  if (!kind) return undefined
  return options.isEdit && options.originalPostID
    ? editUrl(kind, options.originalPostID as Id, draft)
    : createUrl(kind, quorlID, draft)
})
