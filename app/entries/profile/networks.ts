import type { TagInputItem } from '@/core/people/recipients.ts'
import { sameId } from '@/core/text.ts'
import { recipientsSearch } from '@/ui/search/recipientsSearch.ts'
import type { SearchApi } from '@/ui/search/searchApi.ts'
import type { ConnectedGroups, ConnectForProfile } from '@api/account/account.ts'
import type { Id } from '@api/common.ts'
import type { GroupEntry } from '@api/house/directory.ts'
import { groupItem } from './suggestGroups.ts'

/** Another quorl, some of whose groups an administrator may give to people from here. */
export interface Network {
  quorlID: string
  /** The groups that are open to others. */
  groups: GroupEntry[]
  /** The person's groups there that only the network itself can change. */
  fixed: GroupEntry[]
  api: SearchApi
}

export type Connected = Record<string, TagInputItem[]>

const has = (ids: Id[], group: GroupEntry) => ids.some(id => sameId(id, group.ID))

export function networksOf({ connectClearances, groupsByQuorl }: ConnectForProfile, groupIDs: Id[]): Network[] {
  return Object.entries(connectClearances).map(([quorlID, clearances]) => {
    const all = Object.values(groupsByQuorl[quorlID] ?? {})
    const isOpen = ({ ID }: GroupEntry) => clearances[ID] === null || Boolean(Number(clearances[ID]))
    const groups = all.filter(isOpen)
    const fixed = all.filter(group => !isOpen(group) && has(groupIDs, group))
    return { quorlID, groups, fixed, api: recipientsSearch.among(groups.map(groupItem)) }
  })
}

/** The groups that the person has there now. */
export const connectedNow = (networks: Network[], groupIDs: Id[]): Connected =>
  Object.fromEntries(
    networks.map(({ quorlID, groups }) => [quorlID, groups.filter(group => has(groupIDs, group)).map(groupItem)]),
  )

const idsOf = (items: TagInputItem[] = []) => items.flatMap(({ ID }) => ID ?? [])

/** What the save tells of each network in which something changes; a new person has lost nothing. */
export function connectRequest(before: Connected, now: Connected, isNew: boolean): Record<string, ConnectedGroups> {
  const missingIn = (ids: Id[], others: Id[]) => ids.filter(id => !others.some(other => sameId(id, other)))
  return Object.fromEntries(
    Object.entries(now).flatMap(([quorlID, items]) => {
      const [former, groups] = [idsOf(before[quorlID]), idsOf(items)]
      const [addedGroups, removedGroups] = [missingIn(groups, former), missingIn(former, groups)]
      if (!addedGroups.length && !removedGroups.length) return []
      return [[quorlID, { groups, addedGroups, removedGroups: isNew ? undefined : removedGroups }]]
    }),
  )
}
