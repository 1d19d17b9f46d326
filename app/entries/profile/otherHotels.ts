import type { TagInputItem } from '@/core/people/recipients.ts'
import { includesId } from '@/core/text.ts'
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

/** Returns the other hotels whose groups can be selected. `groupIDs` are the user's current groups. */
export function otherHotels({ connectClearances, groupsByQuorl }: ConnectForProfile, groupIDs: Id[]): OtherHotel[] {
  return Object.entries(connectClearances).map(([quorlID, clearances]) => {
    // The clearance of a group is "0" if users of this hotel may not be added, otherwise 1 or null.
    const isOpen = ({ ID }: GroupEntry) => clearances[ID] === null || Boolean(Number(clearances[ID]))
    const allGroups = Object.values(groupsByQuorl[quorlID] ?? {})
    const groups = allGroups.filter(isOpen)
    const fixed = allGroups.filter(group => !isOpen(group) && includesId(groupIDs, group.ID))
    return { quorlID, groups, fixed, api: recipientsSearch.among(groups.map(groupItem)) }
  })
}

/** Returns the user's current groups in these hotels. */
export function currentGroups(networks: OtherHotel[], groupIDs: Id[]): Connected {
  const connected: Connected = {}
  for (const { quorlID, groups } of networks) {
    const ownGroups = groups.filter(({ ID }) => includesId(groupIDs, ID))
    connected[quorlID] = ownGroups.map(groupItem)
  }
  return connected
}

const idsOf = (items: TagInputItem[] = []) => items.flatMap(({ ID }) => ID ?? [])

/** Returns the added and removed groups for each hotel in which they have changed. New users have no removed groups. */
export function connectRequest(before: Connected, now: Connected, isNew: boolean): Record<string, ConnectedGroups> {
  const request: Record<string, ConnectedGroups> = {}
  for (const [quorlID, items] of Object.entries(now)) {
    const groups = idsOf(items)
    const previousGroups = idsOf(before[quorlID])
    const addedGroups = groups.filter(ID => !includesId(previousGroups, ID))
    const removedGroups = previousGroups.filter(ID => !includesId(groups, ID))
    if (!addedGroups.length && !removedGroups.length) continue
    request[quorlID] = { groups, addedGroups, removedGroups: isNew ? undefined : removedGroups }
  }
  return request
}
