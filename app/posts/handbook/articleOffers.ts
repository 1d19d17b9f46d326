import { getTypeName } from '@/core/house/entryTypes.ts'
import { rights } from '@/core/house/rights.ts'
import { handbookCategories } from '@/core/house/trees.ts'
import { membership } from '@/core/people/membership.ts'
import { sameId } from '@/core/text.ts'
import type { CreateOffer } from '@/ui/create/createOffers.ts'
import type { Id } from '@api/common.ts'
import { areas } from '@api/house/entryTypes.ts'
import { maySaveIn } from './categoryRights.ts'

export const handbookQuorls = () =>
  membership.getSortedQuorls().filter(({ products }) => products.includes(areas.article.module))

/** Where the signed-in person may write articles. */
export const articlePlaces = (): Id[] =>
  handbookQuorls()
    .filter(({ ID }) => rights.hasAccess(ID, 'handbook', 'write'))
    .map(({ ID }) => ID)

/** Where she may take them over from the outside wiki, too. */
export const wikiPlaces = (): Id[] =>
  articlePlaces().filter(ID => membership.hasProduct('confluenceArticlesImport', ID))

/** Articles go into the category that is shown, where she may write in its hotel, or it names her. */
export function articleOffers(categoryID?: string): CreateOffer[] {
  const place = categoryID && handbookCategories.getPath(categoryID)?.[0]?.quorlID
  const quorlIDs = place && maySaveIn(categoryID) ? [place] : articlePlaces().filter(ID => !place || sameId(ID, place))
  if (!quorlIDs.length) return []
  const url = (ID: Id) => `/handbooks/create/${ID}${categoryID ? `?categoryID=${categoryID}` : ''}`
  return [{ text: getTypeName('article'), icon: 'article', intent: 'create_article', quorlIDs, url }]
}
