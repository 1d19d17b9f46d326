import { getTypeName } from '@/core/org/entryTypes.ts'
import { rights } from '@/core/org/rights.ts'
import { handbookCategories } from '@/core/org/trees.ts'
import { membership } from '@/core/people/membership.ts'
import { sameId } from '@/core/text.ts'
import type { CreateOffer } from '@/ui/create/createOffers.ts'
import type { Id } from '@api/common.ts'
import { areas } from '@api/org/entryTypes.ts'
import { maySaveIn } from './categoryRights.ts'

export const handbookQuorls = () =>
  membership.getSortedQuorls().filter(({ products }) => products.includes(areas.article.module))

/** Hotels in which the user may write articles. */
export const articleQuorls = (): Id[] =>
  handbookQuorls()
    .filter(({ ID }) => rights.hasAccess(ID, 'handbook', 'write'))
    .map(({ ID }) => ID)

/** Hotels in which the user may also import articles from the external wiki. */
export const wikiQuorls = (): Id[] =>
  articleQuorls().filter(ID => membership.hasProduct('confluenceArticlesImport', ID))

/** Returns the options for creating an article. It starts in the selected category. */
export function articleOffers(categoryID?: string): CreateOffer[] {
  const quorlIDs = quorlsForNewArticle(categoryID)
  if (!quorlIDs.length) return []
  const query = categoryID ? `?categoryID=${categoryID}` : ''
  const url = (quorlID: Id) => `/handbooks/create/${quorlID}${query}`
  return [{ text: getTypeName('article'), icon: 'article', intent: 'create_article', quorlIDs, url }]
}

/** Returns the hotels in which the user may create an article; within a category, only its own hotel. */
function quorlsForNewArticle(categoryID?: string): Id[] {
  const categoryQuorlID = categoryID && handbookCategories.getPath(categoryID)?.[0]?.quorlID
  if (!categoryQuorlID) return articleQuorls()
  // The editors of a category may write there, even without the right to write articles in the hotel.
  if (maySaveIn(categoryID)) return [categoryQuorlID]
  return articleQuorls().filter(ID => sameId(ID, categoryQuorlID))
}
