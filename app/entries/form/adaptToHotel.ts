import { people } from '@/core/people/people.ts'
import { quorls, type GroupRecord } from '@/core/org/quorls.ts'
import type { TagInputItem } from '@/core/people/recipients.ts'
import { sameId } from '@/core/text.ts'
import type { AnyValues } from '@/ui/forms/formFields.ts'
import type { Id } from '@api/common.ts'

const nobody = { isActivated: '0' }

/** Whether this is a location or a category. Each hotel has its own. */
const isNode = ({ type }: TagInputItem) => !['tag', 'user', 'group'].includes(type)

/**
 * Adapts a template of another hotel: keeps groups that exist here under the same name, and users who work in both
 * hotels. Removes locations and categories.
 */
export function adaptToHotel<Values extends object>(values: Values, quorlID: Id): Partial<Values> {
  const allGroups = Object.values(quorls.get()?.[quorlID]?.groups ?? {})
  const groups = allGroups.filter(({ isPublic }) => sameId(isPublic, 1))
  const adaptedValues: AnyValues = {}
  for (const [name, value] of Object.entries(values)) {
    if (!Array.isArray(value)) {
      adaptedValues[name] = value
      continue
    }
    const items = value as TagInputItem[]
    if (items.some(isNode)) continue
    const adaptedItems = items.map(item => adaptItem(item, quorlID, groups))
    adaptedValues[name] = adaptedItems.filter(item => item !== undefined)
  }
  return adaptedValues as Partial<Values>
}

/** Returns the same tag, user or group in another hotel. Undefined if there is none. */
function adaptItem(item: TagInputItem, quorlID: Id, groups: GroupRecord[]): TagInputItem | undefined {
  if (item.type === 'tag') return item
  if (item.type === 'user') {
    const worksThere = people.isActive(quorls.getUser(item.ID, quorlID) ?? nobody)
    return worksThere ? item : undefined
  }
  // Ignore the case, since each hotel names its groups itself.
  const group = groups.find(({ name }) => name.toLowerCase() === item.name.toLowerCase())
  return group && { ...item, ID: group.ID, name: group.name }
}
