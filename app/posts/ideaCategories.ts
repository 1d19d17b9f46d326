import { rights } from '@/core/org/rights.ts'
import { cachedResource } from '@/core/requests/cachedResource.ts'
import { membership } from '@/core/people/membership.ts'
import { sameId } from '@/core/text.ts'
import type { Id } from '@api/common.ts'
import { areas } from '@api/org/entryTypes.ts'
import type { IdeaCategoriesAnswer } from '@api/posts/ideas.ts'

const cached = cachedResource(
  'ideas/categories.json',
  'ideaCategories',
  (answer: IdeaCategoriesAnswer) => answer.categories,
)

/** Categories of ideas, which each hotel defines. */
export const ideaCategories = {
  /** Resolves once the categories are loaded. If the cached ones don't contain `ID`, reloads them first. */
  readyWith: (ID?: Id) => cached.readyWith(all => !ID || all.some(category => sameId(category.ID, ID))),
  fresh: cached.fresh,
  refresh: cached.refresh,
  /** The categories of all hotels that use ideas. A hotel keeps its categories when it stops using them. */
  getAll: () => (cached.value ?? []).filter(({ quorlID }) => membership.hasProduct(areas.idea.module, quorlID)),
  of: (quorlID: Id) => ideaCategories.getAll().filter(category => sameId(category.quorlID, quorlID)),
  /** Whether the list can be filtered by this category, which may have been deleted. */
  isChoosable: (ID: string) => !ID || !cached.value || ideaCategories.nameOf(ID) !== undefined,
  nameOf: (ID?: Id) => ideaCategories.getAll().find(category => sameId(category.ID, ID))?.name,
}

/** Hotels in which the user may edit the categories of ideas. */
export const managedQuorls = () =>
  membership
    .getSortedQuorls()
    .filter(({ ID, products }) => products.includes('ideas') && rights.hasAccess(ID, 'ideaCategory', 'write'))
