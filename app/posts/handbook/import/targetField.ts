import type { TagInputItem } from '@/core/people/recipients.ts'
import { handbookCategories } from '@/core/org/trees.ts'
import { sameId } from '@/core/text.ts'
import { lang } from '@/i18n/lang.ts'
import type { Id } from '@api/common.ts'

/** Field for the category that gets the imported articles. */
export const targetField = (quorlID: Id) => ({
  name: 'category' as const,
  type: 'tree' as const,
  tree: handbookCategories,
  quorlID,
  label: lang.t('Which category?', 'handbook'),
  required: true,
})

/** Returns the category that was open, if it belongs to this hotel. */
export function defaultTarget(quorlID: Id, categoryID?: Id): TagInputItem[] {
  const node = categoryID && handbookCategories.getSearchInputValue(categoryID)
  return node && sameId(node.quorlID, quorlID) ? [node] : []
}
