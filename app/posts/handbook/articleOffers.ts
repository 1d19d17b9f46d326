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

/**
 * Returns the options for creating an article. It starts in the selected category, if the user may write in its hotel
 * or is one of the category's editors.
 */
export function articleOffers(categoryID?: string): CreateOffer[] {
  const categoryQuorlID = categoryID && handbookCategories.getPath(categoryID)?.[0]?.quorlID
  const quorlIDs =
    categoryQuorlID && maySaveIn(categoryID)
      ? [categoryQuorlID]
      : articleQuorls().filter(ID => !categoryQuorlID || sameId(ID, categoryQuorlID))
  if (!quorlIDs.length) return []
  const url = (ID: Id) => `/handbooks/create/${ID}${categoryID ? `?categoryID=${categoryID}` : ''}`
  return [{ text: getTypeName('article'), icon: 'article', intent: 'create_article', quorlIDs, url }]
}
