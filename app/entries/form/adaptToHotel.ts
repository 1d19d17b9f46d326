import { people } from '@/core/people/people.ts'
import { quorls } from '@/core/org/quorls.ts'
import type { TagInputItem } from '@/core/people/recipients.ts'
import { sameId } from '@/core/text.ts'
import type { Id } from '@api/common.ts'

const nobody = { isActivated: '0' }

const isNode = ({ type }: TagInputItem) => !['tag', 'user', 'group'].includes(type)

/**
 * Adapts a template of another hotel: keeps groups that exist here under the same name, and users who work in both
 * hotels. Removes locations and categories.
 */
export function adaptToHotel<Values extends object>(values: Values, quorlID: Id): Partial<Values> {
  const groups = Object.values(quorls.get()?.[quorlID]?.groups ?? {}).filter(({ isPublic }) => sameId(isPublic, 1))
  function adaptItem(item: TagInputItem): TagInputItem[] {
    if (item.type === 'tag') return [item]
    if (item.type === 'user') return people.isActive(quorls.getUser(item.ID, quorlID) ?? nobody) ? [item] : []
    // Ignore the case, since each hotel names its groups itself.
    const group = item.type === 'group' && groups.find(({ name }) => name.toLowerCase() === item.name.toLowerCase())
    return group ? [{ ...item, ID: group.ID, name: group.name }] : []
  }
  const fields = Object.entries(values).flatMap(([name, value]) => {
    if (!Array.isArray(value)) return [[name, value] as const]
    const items = value as TagInputItem[]
    return items.some(isNode) ? [] : [[name, items.flatMap(adaptItem)] as const]
  })
  return Object.fromEntries(fields) as Partial<Values>
}
