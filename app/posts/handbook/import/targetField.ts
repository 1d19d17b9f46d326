import type { TagInputItem } from '@/core/people/recipients.ts'
import { handbookCategories } from '@/core/house/trees.ts'
import { sameId } from '@/core/text.ts'
import { lang } from '@/i18n/lang.ts'
import type { Id } from '@api/common.ts'

/** Into which category articles are imported. */
export const targetField = (quorlID: Id) => ({
  name: 'category' as const,
  type: 'tree' as const,
  tree: handbookCategories,
  quorlID,
  label: lang.t('Into which category?', 'handbook'),
  required: true,
})

/** The one that was open, where it belongs to this quorl. */
export function usualTarget(quorlID: Id, categoryID?: Id): TagInputItem[] {
  const node = categoryID && handbookCategories.getSearchInputValue(categoryID)
  return node && sameId(node.quorlID, quorlID) ? [node] : []
}
