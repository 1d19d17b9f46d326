import { people } from '@/core/people/people.ts'
import { quorls, type Directory, type GroupRecord, type QuorlMember, type QuorlRecord } from '@/core/house/quorls.ts'
import { itemKey, type ChosenEntry } from '@/core/people/recipients.ts'
import { membership } from '@/core/people/membership.ts'
import { lang } from '@/i18n/lang.ts'
import type { Id } from '@api/common.ts'
import { otherSpellings } from '@api/texts/words.ts'
import { searchApi, type SearchApi } from './searchApi.ts'
import { searchIndex, type Maker, type SearchEntry } from './searchIndex.ts'
import { foldSpellings, foldText } from './words.ts'

export interface RecipientsOptions {
  /** One quorl, several, or all. */
  quorlID?: Id | Id[] | null
  /** Both are offered unless one is switched off. */
  users?: boolean
  groups?: boolean
  includeInactive?: boolean
  /** States that keep people out, such as "noTasks"; groups of which everybody is kept out are not offered either. */
  exclusionStates?: string[]
  groupsWithoutUsers?: boolean
  /** Only these, when any are named. */
  restrictUsers?: Id[]
  restrictGroups?: Id[]
}

const byTitle = (a: SearchEntry, b: SearchEntry) => (a.title < b.title ? -1 : a.title > b.title ? 1 : 0)

/** Positions, hotels and groups are the same for many people. */
function foldsOnce() {
  const known = new Map<string, string>()
  return (text = '') => {
    const folded = known.get(text) ?? foldSpellings(text)
    known.set(text, folded)
    return folded
  }
}

const entry = (item: ChosenEntry, more = ''): SearchEntry => {
  const others = otherSpellings(item.name)
  return { item, title: foldText(item.name), more: others.length ? `${more} ${others.join(' ')}` : more }
}

/** Everybody in the directory: the groups, then the people, each by name. */
const everybody = searchIndex(function* (directory: Directory): Maker {
  const fold = foldsOnce()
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
    const own = quorls.getUser2Groups(id).map(group => groupNames[group])
    const more = [fold(position), fold(department), fold(quorls.getName(homequorlID ?? '')), ...own]
    users.push(entry({ type: 'user', ID, name }, more.join('')))
    if (users.length % 32 === 0) yield
  }
  return [...groups.sort(byTitle), ...users.sort(byTitle)]
})

const isNamed = (ids: Id[] | undefined, id: Id) => !ids?.length || ids.some(one => String(one) === String(id))

function admitsUser(member: QuorlMember, { exclusionStates = [], includeInactive, restrictUsers }: RecipientsOptions) {
  if (member.states?.some(state => exclusionStates.includes(state))) return false
  const isIn = people.isActive(member) || (includeInactive && String(member.isActivated) === '0')
  return isIn && isNamed(restrictUsers, member.ID)
}

function admitsGroup(group: GroupRecord, options: RecipientsOptions) {
  const isKeptOut = options.exclusionStates?.some(state => {
    const count = group.userStatesCount[state]
    return count && count === group.userCount
  })
  const isIn =
    options.groupsWithoutUsers ||
    membership.hasMembers(group.ID, group.quorlID) ||
    (options.includeInactive && quorls.getGroup2Users(group.ID).length > 0)
  return !isKeptOut && Number(group.isPublic) === 1 && isIn && isNamed(options.restrictGroups, group.ID)
}

const placesOf = (directory: Directory, { quorlID }: RecipientsOptions): QuorlRecord[] =>
  quorlID ? [quorlID].flat().flatMap(id => directory[id] ?? []) : Object.values(directory)

/** The keys of all who may be chosen: those whom one of the quorls admits. */
function admitted(directory: Directory, options: RecipientsOptions): Set<string> {
  const keys = new Set<string>()
  for (const { users, groups } of placesOf(directory, options)) {
    if (options.users ?? true) {
      for (const id in users) if (admitsUser(users[id]!, options)) keys.add(`user/${id}`)
    }
    if (options.groups ?? true) {
      for (const id in groups) if (admitsGroup(groups[id]!, options)) keys.add(`group/${id}`)
    }
  }
  return keys
}

/** Finds people and groups of the directory by any part of their names, and by position, department and group. */
export const recipientsSearch = {
  get(options: RecipientsOptions = {}): SearchApi {
    function read() {
      const directory = quorls.get()
      const all = directory && everybody(directory)
      if (!all) return undefined
      const keys = admitted(directory, options)
      return all.filter(({ item }) => keys.has(itemKey(item)))
    }
    const isOne = options.quorlID && !Array.isArray(options.quorlID)
    return searchApi(read, () => lang.t('Find recipients', 'mobileApp'), {
      hasGroups: (options.groups ?? true) && (options.users ?? true),
      within: isOne ? undefined : quorlID => recipientsSearch.get({ ...options, quorlID }),
    })
  },

  /** Among people and groups from elsewhere: those of another network, or a list that the server gave. */
  among(items: ChosenEntry[]): SearchApi {
    const entries = items.map(item => entry(item)).sort(byTitle)
    return searchApi(
      () => entries,
      () => lang.t('Find recipients', 'mobileApp'),
    )
  },
}
