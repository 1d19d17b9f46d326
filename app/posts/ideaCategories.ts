import { rights } from '@/core/house/rights.ts'
import { cachedResource } from '@/core/requests/cachedResource.ts'
import { membership } from '@/core/people/membership.ts'
import { sameId } from '@/core/text.ts'
import type { Id } from '@api/common.ts'
import { areas } from '@api/house/entryTypes.ts'
import type { IdeaCategoriesAnswer } from '@api/posts/ideas.ts'

const known = cachedResource(
  'ideas/categories.json',
  'ideaCategories',
  (answer: IdeaCategoriesAnswer) => answer.categories,
)

/** What ideas are about, in the words of each quorl. */
export const ideaCategories = {
  /** With this one, should one be named. */
  readyWith: (ID?: Id) => known.readyWith(all => !ID || all.some(category => sameId(category.ID, ID))),
  fresh: known.fresh,
  refresh: known.refresh,
  /** A hotel keeps them when it no longer collects ideas. */
  getAll: () => (known.value ?? []).filter(({ quorlID }) => membership.hasProduct(areas.idea.module, quorlID)),
  of: (quorlID: Id) => ideaCategories.getAll().filter(category => sameId(category.quorlID, quorlID)),
  /** One that was deleted since narrows no list. */
  isChoosable: (ID: string) => !ID || !known.value || ideaCategories.nameOf(ID) !== undefined,
  nameOf: (ID?: Id) => ideaCategories.getAll().find(category => sameId(category.ID, ID))?.name,
}

/** Where somebody says what ideas can be about. */
export const managedQuorls = () =>
  membership
    .getSortedQuorls()
    .filter(({ ID, products }) => products.includes('ideas') && rights.hasAccess(ID, 'ideaCategory', 'write'))
