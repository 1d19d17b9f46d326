import { quorls } from '@/core/org/quorls.ts'
import { handbookCategories } from '@/core/org/trees.ts'
import { membership } from '@/core/people/membership.ts'
import { rights } from '@/core/org/rights.ts'
import { user } from '@/core/session/user.ts'
import { includesId } from '@/core/text.ts'
import type { HandbookCategory } from '@api/posts/articles.ts'
import type { Id } from '@api/common.ts'

/**
 * Whether the user has a permission in a category. If the category doesn't name any users, the nearest category above
 * that does decides. Undefined if no category names any.
 */
function hasPermission(categoryID: Id, permission: 'editPermission' | 'approvalPermission'): boolean | undefined {
  const path = (handbookCategories.getPath(categoryID) ?? []) as HandbookCategory[]
  const decidingCategory = path.findLast(category => category[permission] != null)
  // 0 means that changes need no approval here, whatever the categories above say.
  const permitted = decidingCategory?.[permission]
  if (!permitted) return undefined

  const me = user.get()!
  if (membership.getUserIsAdmin(me, path[0]?.quorlID)) return true
  const isNamed = includesId(permitted.user ?? [], me.ID)
  if (isNamed) return true
  const ownGroupIDs = quorls.getUser2Groups(me.ID)
  return (permitted.group ?? []).some(ID => includesId(ownGroupIDs, ID))
}

/**
 * Whether the user may save articles in a category. If it names no editors, all users who write articles may. If this
 * device doesn't know the category yet, the server decides.
 */
export function maySaveIn(categoryID: Id): boolean {
  const isEditor = hasPermission(categoryID, 'editPermission')
  if (isEditor !== undefined) return isEditor
  const quorlID = handbookCategories.getPath(categoryID)?.[0]?.quorlID
  return !quorlID || rights.hasAccess(quorlID, 'handbook', 'write')
}

/** Whether changes in this category need approval, even if it is the user who can approve them. */
export const needsApprovalIn = (categoryID?: Id) =>
  !!categoryID && hasPermission(categoryID, 'approvalPermission') !== undefined

/** Whether somebody else has to approve the user's changes in this category. */
export const needsOthersApproval = (categoryID: Id) => hasPermission(categoryID, 'approvalPermission') === false
