import { getTypeName } from '@/core/org/entryTypes.ts'
import { rights } from '@/core/org/rights.ts'
import { membership } from '@/core/people/membership.ts'
import type { CreateOffer } from '@/ui/create/createOffers.ts'
import type { Id } from '@api/common.ts'
import { areaInfo } from '@api/org/entryTypes.ts'
import { postFormats, type PostKind } from '@api/posts/posts.ts'
import { createUrl } from './formUrls.ts'

/** Returns the hotels in which the user may write posts of this kind, the current one first. */
export function writableQuorls(kind: PostKind): Id[] {
  const { module, rights: modules } = areaInfo(kind)
  return membership
    .getSortedQuorls()
    .filter(({ ID, products }) => products.includes(module!) && rights.hasAccess(ID, modules[0]!, 'write'))
    .map(({ ID }) => ID)
}

const kinds = Object.keys(postFormats) as PostKind[]

/** Returns the kinds of posts that the user may create, as menu items. */
export const postOffers = (wanted = kinds): CreateOffer[] =>
  wanted.flatMap(kind => {
    const quorlIDs = writableQuorls(kind)
    if (!quorlIDs.length) return []
    const url = (quorlID: Id) => createUrl(kind, quorlID)
    return { text: getTypeName(kind), icon: kind, intent: `create_${kind}`, quorlIDs, url }
  })
