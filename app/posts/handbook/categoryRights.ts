import { quorls } from '@/core/house/quorls.ts'
import { handbookCategories } from '@/core/house/trees.ts'
import { membership } from '@/core/people/membership.ts'
import { rights } from '@/core/house/rights.ts'
import { user } from '@/core/session/user.ts'
import { sameId } from '@/core/text.ts'
import type { HandbookCategory } from '@api/posts/articles.ts'
import type { Id } from '@api/common.ts'

/** Whether the signed-in person is one of those whom a category, or the nearest above it that says something, names. */
function isNamed(categoryID: Id, permission: 'editPermission' | 'approvalPermission') {
  const path = (handbookCategories.getPath(categoryID) ?? []) as HandbookCategory[]
  const named = path.findLast(node => node[permission] !== null && node[permission] !== undefined)?.[permission]
  if (!named) return undefined
  const me = user.get()!
  if (membership.getUserIsAdmin(me, path[0]?.quorlID)) return true
  const groups = quorls.getUser2Groups(me.ID)
  return (
    (named.user ?? []).some(ID => sameId(ID, me.ID)) ||
    (named.group ?? []).some(ID => groups.some(own => sameId(own, ID)))
  )
}

/** Where a category names nobody, whoever writes articles may do it there. Of one that is new to this device the server decides. */
export function maySaveIn(categoryID: Id): boolean {
  const quorlID = handbookCategories.getPath(categoryID)?.[0]?.quorlID
  return isNamed(categoryID, 'editPermission') ?? (!quorlID || rights.hasAccess(quorlID, 'handbook', 'write'))
}

/** Each change has to be approved there, by her or by others. */
export const isApprovedIn = (categoryID?: Id) => !!categoryID && isNamed(categoryID, 'approvalPermission') !== undefined

/** Somebody else has to approve what she writes there. */
export const waitsForOthers = (categoryID: Id) => isNamed(categoryID, 'approvalPermission') === false
