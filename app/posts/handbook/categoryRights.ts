import { quorls } from '@/core/org/quorls.ts'
import { handbookCategories } from '@/core/org/trees.ts'
import { membership } from '@/core/people/membership.ts'
import { rights } from '@/core/org/rights.ts'
import { user } from '@/core/session/user.ts'
import { sameId } from '@/core/text.ts'
import type { HandbookCategory } from '@api/posts/articles.ts'
import type { Id } from '@api/common.ts'

/**
 * Whether the user has a permission in a category. If the category doesn't name any users, the nearest category above
 * that does decides. Undefined if no category names any.
 */
function isAmongNamed(categoryID: Id, permission: 'editPermission' | 'approvalPermission') {
  const path = (handbookCategories.getPath(categoryID) ?? []) as HandbookCategory[]
  const permitted = path.findLast(node => node[permission] !== null && node[permission] !== undefined)?.[permission]
  if (!permitted) return undefined
  const me = user.get()!
  if (membership.getUserIsAdmin(me, path[0]?.quorlID)) return true
  const groups = quorls.getUser2Groups(me.ID)
  return (
    (permitted.user ?? []).some(ID => sameId(ID, me.ID)) ||
    (permitted.group ?? []).some(ID => groups.some(own => sameId(own, ID)))
  )
}

/**
 * Whether the user may save articles in a category. If it names no editors, all users who write articles may. If this
 * device doesn't know the category yet, the server decides.
 */
export function maySaveIn(categoryID: Id): boolean {
  const quorlID = handbookCategories.getPath(categoryID)?.[0]?.quorlID
  return isAmongNamed(categoryID, 'editPermission') ?? (!quorlID || rights.hasAccess(quorlID, 'handbook', 'write'))
}

/** Whether changes in this category need approval, even if it is the user who can approve them. */
export const needsApprovalIn = (categoryID?: Id) =>
  !!categoryID && isAmongNamed(categoryID, 'approvalPermission') !== undefined

/** Whether somebody else has to approve the user's changes in this category. */
export const needsOthersApproval = (categoryID: Id) => isAmongNamed(categoryID, 'approvalPermission') === false
