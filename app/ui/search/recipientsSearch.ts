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

const byTitle = (a: SearchEntry, b: SearchEntry) => (a.title < b.title ? -1 : a.title > b.title ? 1 : 0)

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

const entry = (item: SelectedEntry, more = ''): SearchEntry => {
  const spellings = otherSpellings(item.name)
  return { item, title: foldText(item.name), more: spellings.length ? `${more} ${spellings.join(' ')}` : more }
}

/** The search index of the whole directory: the groups, then the users, each sorted by name. */
const directoryIndex = searchIndex(function* (directory: Directory): EntryGenerator {
  const fold = createCachedFold()
  const groupNames: Record<string, string> = {}
  const groups: SearchEntry[] = []
  const members = new Map<string, QuorlMember>()
  for (const quorl of Object.values(directory)) {
    for (const [id, { ID, name }] of Object.entries(quorl.groups)) {
      groupNames[id] = fold(name)
      if (name) groups.push(entry({ type: 'group', ID, name }, fold(quorl.name)))
    }
    for (const id in quorl.users) members.set(id, quorl.users[id]!)
    yield
  }
  const users: SearchEntry[] = []
  for (const [id, { ID, name, position, department, homequorlID }] of members) {
    if (!name) continue
    const ownGroups = quorls.getUser2Groups(id).map(group => groupNames[group])
    const more = [fold(position), fold(department), fold(quorls.getName(homequorlID ?? '')), ...ownGroups]
    users.push(entry({ type: 'user', ID, name }, more.join('')))
    if (users.length % 32 === 0) yield
  }
  return [...groups.sort(byTitle), ...users.sort(byTitle)]
})

const isListed = (ids: Id[] | undefined, id: Id) => !ids?.length || ids.some(one => String(one) === String(id))

function allowsUser(member: QuorlMember, { exclusionStates = [], includeInactive, restrictUsers }: RecipientsOptions) {
  if (member.states?.some(state => exclusionStates.includes(state))) return false
  const isAvailable = people.isActive(member) || (includeInactive && String(member.isActivated) === '0')
  return isAvailable && isListed(restrictUsers, member.ID)
}

function allowsGroup(group: GroupRecord, options: RecipientsOptions) {
  const isExcluded = options.exclusionStates?.some(state => {
    const count = group.userStatesCount[state]
    return count && count === group.userCount
  })
  const isIn =
    options.groupsWithoutUsers ||
    membership.hasMembers(group.ID, group.quorlID) ||
    (options.includeInactive && quorls.getGroup2Users(group.ID).length > 0)
  return !isExcluded && Number(group.isPublic) === 1 && isIn && isListed(options.restrictGroups, group.ID)
}

const quorlsFor = (directory: Directory, { quorlID }: RecipientsOptions): QuorlRecord[] =>
  quorlID ? [quorlID].flat().flatMap(id => directory[id] ?? []) : Object.values(directory)

/** Returns the keys of all users and groups that can be selected in at least one of the quorls. */
function allowedKeys(directory: Directory, options: RecipientsOptions): Set<string> {
  const keys = new Set<string>()
  for (const { users, groups } of quorlsFor(directory, options)) {
    if (options.users ?? true) {
      for (const id in users) if (allowsUser(users[id]!, options)) keys.add(`user/${id}`)
    }
    if (options.groups ?? true) {
      for (const id in groups) if (allowsGroup(groups[id]!, options)) keys.add(`group/${id}`)
    }
  }
  return keys
}

/** Finds users and groups by any part of their names, and users also by position, department and group. */
export const recipientsSearch = {
  get(options: RecipientsOptions = {}): SearchApi {
    function read() {
      const directory = quorls.get()
      const all = directory && directoryIndex(directory)
      if (!all) return undefined
      const keys = allowedKeys(directory, options)
      return all.filter(({ item }) => keys.has(itemKey(item)))
    }
    const isOne = options.quorlID && !Array.isArray(options.quorlID)
    return searchApi(read, () => lang.t('Find recipients', 'mobileApp'), {
      hasGroups: (options.groups ?? true) && (options.users ?? true),
      within: isOne ? undefined : quorlID => recipientsSearch.get({ ...options, quorlID }),
    })
  },

  /** Returns a search in the given users and groups instead of the directory, such as those of another network. */
  among(items: SelectedEntry[]): SearchApi {
    const entries = items.map(item => entry(item)).sort(byTitle)
    return searchApi(
      () => entries,
      () => lang.t('Find recipients', 'mobileApp'),
    )
  },
}
