import type { TagInputItem } from '@/core/people/recipients.ts'
import { sameId } from '@/core/text.ts'
import { recipientsSearch } from '@/ui/search/recipientsSearch.ts'
import type { SearchApi } from '@/ui/search/searchApi.ts'
import type { ConnectedGroups, ConnectForProfile } from '@api/account/account.ts'
import type { Id } from '@api/common.ts'
import type { GroupEntry } from '@api/org/directory.ts'
import { groupItem } from './suggestGroups.ts'

/** Another hotel, some of whose groups are open to this hotel's users. */
export interface OtherHotel {
  quorlID: string
  /** The groups that an administrator of this hotel may assign. */
  groups: GroupEntry[]
  /** The user's other groups in that hotel. Only its own administrators can change them. */
  fixed: GroupEntry[]
  api: SearchApi
}

export type Connected = Record<string, TagInputItem[]>

const has = (ids: Id[], group: GroupEntry) => ids.some(id => sameId(id, group.ID))

export function otherHotels({ connectClearances, groupsByQuorl }: ConnectForProfile, groupIDs: Id[]): OtherHotel[] {
  return Object.entries(connectClearances).map(([quorlID, clearances]) => {
    const all = Object.values(groupsByQuorl[quorlID] ?? {})
    const isOpen = ({ ID }: GroupEntry) => clearances[ID] === null || Boolean(Number(clearances[ID]))
    const groups = all.filter(isOpen)
    const fixed = all.filter(group => !isOpen(group) && has(groupIDs, group))
    return { quorlID, groups, fixed, api: recipientsSearch.among(groups.map(groupItem)) }
  })
}

/** The user's current groups in these hotels. */
export const currentGroups = (networks: OtherHotel[], groupIDs: Id[]): Connected =>
  Object.fromEntries(
    networks.map(({ quorlID, groups }) => [quorlID, groups.filter(group => has(groupIDs, group)).map(groupItem)]),
  )

const idsOf = (items: TagInputItem[] = []) => items.flatMap(({ ID }) => ID ?? [])

/** Returns the added and removed groups for each hotel in which they have changed. New users have no removed groups. */
export function connectRequest(before: Connected, now: Connected, isNew: boolean): Record<string, ConnectedGroups> {
  const missingIn = (ids: Id[], others: Id[]) => ids.filter(id => !others.some(other => sameId(id, other)))
  return Object.fromEntries(
    Object.entries(now).flatMap(([quorlID, items]) => {
      const [previousGroups, groups] = [idsOf(before[quorlID]), idsOf(items)]
      const [addedGroups, removedGroups] = [missingIn(groups, previousGroups), missingIn(previousGroups, groups)]
      if (!addedGroups.length && !removedGroups.length) return []
      return [[quorlID, { groups, addedGroups, removedGroups: isNew ? undefined : removedGroups }]]
    }),
  )
}
