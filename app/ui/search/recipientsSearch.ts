import { people } from '@/core/people/people.ts'
import { quorls, type Directory, type GroupRecord, type QuorlMember, type QuorlRecord } from '@/core/org/quorls.ts'
import { itemKey, type SelectedEntry } from '@/core/people/recipients.ts'
import { membership } from '@/core/people/membership.ts'
import { lang } from '@/i18n/lang.ts'
import type { Id } from '@api/common.ts'
import { otherSpellings } from '@api/texts/words.ts'
import { searchApi, type SearchApi } from './searchApi.ts'
import { searchIndex, type EntryGenerator, type SearchEntry } from './searchIndex.ts'
import { foldSpellings, foldText } from './words.ts'

export interface RecipientsOptions {
  /** The hotels to search in: one, several, or all if this is missing. */
  quorlID?: Id | Id[] | null
  /** Whether to offer users, and whether to offer groups. By default, both are offered. */
  users?: boolean
  groups?: boolean
  includeInactive?: boolean
  /**
   * Member states that exclude users from the results, such as "noTasks". Groups are excluded, too, if none of their
   * members has access.
   */
  exclusionStates?: string[]
  groupsWithoutUsers?: boolean
  /** If any users or groups are given, only these are offered. */
  restrictUsers?: Id[]
  restrictGroups?: Id[]
}

function byTitle(a: SearchEntry, b: SearchEntry): number {
  if (a.title === b.title) return 0
  return a.title < b.title ? -1 : 1
}

/**
 * Creates a version of `foldSpellings()` that caches its results, since many users have the same position, hotel and
 * groups.
 */
function createCachedFold() {
  const cache = new Map<string, string>()
  return (text = '') => {
    const folded = cache.get(text) ?? foldSpellings(text)
    cache.set(text, folded)
    return folded
  }
}

/** `more` is normalized text by which the item is found, too. */
function searchEntry(item: SelectedEntry, more = ''): SearchEntry {
  const spellings = otherSpellings(item.name)
  return { item, title: foldText(item.name), more: spellings.length ? `${more} ${spellings.join(' ')}` : more }
}

/** The search index of the whole directory: the groups, then the users, each sorted by name. */
const directoryIndex = searchIndex(function* (directory: Directory): EntryGenerator {
  const fold = createCachedFold()
  const foldedGroupNames: Record<string, string> = {}
  const groupEntries: SearchEntry[] = []
  // Users who work in several hotels are listed once.
  const usersByID = new Map<string, QuorlMember>()
  for (const quorl of Object.values(directory)) {
    for (const [groupID, { ID, name }] of Object.entries(quorl.groups)) {
      foldedGroupNames[groupID] = fold(name)
      if (name) groupEntries.push(searchEntry({ type: 'group', ID, name }, fold(quorl.name)))
    }
    for (const userID in quorl.users) usersByID.set(userID, quorl.users[userID]!)
    yield
  }
  const userEntries: SearchEntry[] = []
  for (const [userID, user] of usersByID) {
    const { ID, name, position, department, homequorlID } = user
    if (!name) continue
    const groupNames = quorls.getUser2Groups(userID).map(groupID => foldedGroupNames[groupID])
    const more = [fold(position), fold(department), fold(quorls.getName(homequorlID ?? '')), ...groupNames]
    userEntries.push(searchEntry({ type: 'user', ID, name }, more.join('')))
    if (userEntries.length % 32 === 0) yield
  }
  return [...groupEntries.sort(byTitle), ...userEntries.sort(byTitle)]
})

/** Whether the ID is one of these. Without any, every ID is allowed. */
const isAllowed = (allowedIDs: Id[] | undefined, ID: Id) =>
  !allowedIDs?.length || allowedIDs.some(allowedID => String(allowedID) === String(ID))

function allowsUser(
  member: QuorlMember,
  { exclusionStates = [], includeInactive, restrictUsers }: RecipientsOptions,
): boolean {
  if (member.states?.some(state => exclusionStates.includes(state))) return false
  if (!isAllowed(restrictUsers, member.ID)) return false
  const isInactive = String(member.isActivated) === '0'
  return people.isActive(member) || Boolean(includeInactive && isInactive)
}

function allowsGroup(group: GroupRecord, options: RecipientsOptions): boolean {
  const { exclusionStates = [], groupsWithoutUsers, includeInactive, restrictGroups } = options
  const isPublic = Number(group.isPublic) === 1
  if (!isPublic || !isAllowed(restrictGroups, group.ID)) return false
  // Exclude the group if all members have one of these states.
  const isExcluded = exclusionStates.some(state => {
    const count = group.userStatesCount[state]
    return count && count === group.userCount
  })
  if (isExcluded) return false
  if (groupsWithoutUsers || membership.hasMembers(group.ID, group.quorlID)) return true
  return Boolean(includeInactive) && quorls.getGroup2Users(group.ID).length > 0
}

function quorlsToSearch(directory: Directory, { quorlID }: RecipientsOptions): QuorlRecord[] {
  if (!quorlID) return Object.values(directory)
  return [quorlID].flat().flatMap(ID => directory[ID] ?? [])
}

/** Returns the keys of all users and groups that can be selected in at least one of the quorls. */
function allowedKeys(directory: Directory, options: RecipientsOptions): Set<string> {
  const keys = new Set<string>()
  const { users: offersUsers = true, groups: offersGroups = true } = options
  for (const { users, groups } of quorlsToSearch(directory, options)) {
    if (offersUsers) {
      for (const userID in users) if (allowsUser(users[userID]!, options)) keys.add(`user/${userID}`)
    }
    if (offersGroups) {
      for (const groupID in groups) if (allowsGroup(groups[groupID]!, options)) keys.add(`group/${groupID}`)
    }
  }
  return keys
}

/** Finds users and groups by any part of their names, and users also by position, department and group. */
export const recipientsSearch = {
  get(options: RecipientsOptions = {}): SearchApi {
    function readEntries() {
      const directory = quorls.get()
      const allEntries = directory && directoryIndex(directory)
      if (!allEntries) return undefined
      const keys = allowedKeys(directory, options)
      return allEntries.filter(({ item }) => keys.has(itemKey(item)))
    }
    const isForOneQuorl = options.quorlID && !Array.isArray(options.quorlID)
    return searchApi(readEntries, () => lang.t('Find recipients', 'mobileApp'), {
      hasGroups: (options.groups ?? true) && (options.users ?? true),
      within: isForOneQuorl ? undefined : quorlID => recipientsSearch.get({ ...options, quorlID }),
    })
  },

  /** Returns a search in the given users and groups instead of the directory, such as those of another network. */
  among(items: SelectedEntry[]): SearchApi {
    const entries = items.map(item => searchEntry(item)).sort(byTitle)
    return searchApi(
      () => entries,
      () => lang.t('Find recipients', 'mobileApp'),
    )
  },
}
