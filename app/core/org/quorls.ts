import type { Id } from '@api/common.ts'
import type { GroupEntry, MembershipRow, QuorlEntry, TmToolRecord, UserEntry } from '@api/org/directory.ts'
import { computed, shallowRef } from 'vue'
import { currentGlobals } from './quorlGlobals.ts'

/** A user as a member of one hotel. Each hotel of a user has its own copy. */
export interface QuorlMember extends UserEntry {
  isActivated: string
  states?: string[]
  isExternal?: true
}

export interface GroupRecord extends GroupEntry {
  userCount: number
  externalUserCount: number
  userStatesCount: Record<string, number>
}

export interface QuorlRecord extends Omit<QuorlEntry, 'tmTools'> {
  tmTools: TmToolRecord[]
  users: Record<string, QuorlMember>
  groups: Record<string, GroupRecord>
}

export interface TmTool extends TmToolRecord {
  /** Labels of the custom fields, by field name. */
  fieldLabels?: Record<string, string>
}

export type Directory = Record<string, QuorlRecord>

/** The content of the five session lists. */
export interface DirectoryLists {
  quorls: QuorlEntry[]
  users: Record<string, UserEntry>
  groups: Record<string, GroupEntry>
  quorl2user: Record<string, MembershipRow[]>
  group2user: Record<string, Id[]>
}

const splitList = (text: string) => (text ? text.split(',') : undefined)

function toMember(entry: UserEntry, row: MembershipRow): QuorlMember {
  const result: QuorlMember = { ...entry, isActivated: row.isActivated }
  const states = splitList(row.states)
  if (states) result.states = states
  if (states?.includes('external')) result.isExternal = true
  return result
}

function toGroup(entry: GroupEntry, members: QuorlMember[]): GroupRecord {
  const userStatesCount: Record<string, number> = {}
  for (const { states = [] } of members) {
    for (const state of states) userStatesCount[state] = (userStatesCount[state] ?? 0) + 1
  }
  const externalUserCount = members.filter(({ isExternal }) => isExternal).length
  return { ...entry, userCount: members.length, externalUserCount, userStatesCount }
}

/**
 * Returns the groups of each quorl, by quorl ID. Only called when a group is needed: counting the members would delay
 * the start.
 */
function groupsOf(lists: DirectoryLists, directory: Directory) {
  const groupsByQuorl: Record<string, Record<string, GroupRecord>> = {}
  for (const group of Object.values(lists.groups)) {
    const quorl = directory[group.quorlID]
    if (!quorl) continue
    const memberIDs = lists.group2user[group.ID] ?? []
    const members = memberIDs.map(ID => quorl.users[ID]).filter(member => member !== undefined)
    // The group records of the server still contain former members. Leave them out.
    const currentMembers = members.filter(({ isActivated }) => isActivated !== '0')
    const groupsOfQuorl = (groupsByQuorl[group.quorlID] ??= {})
    groupsOfQuorl[group.ID] = toGroup(group, currentMembers)
  }
  return groupsByQuorl
}

export function buildDirectory(lists: DirectoryLists): Directory {
  const directory: Directory = {}
  let groups: ReturnType<typeof groupsOf> | undefined
  for (const entry of lists.quorls) {
    const users: Record<string, QuorlMember> = {}
    for (const row of lists.quorl2user[entry.ID] ?? []) {
      const person = lists.users[row.userID]
      if (person) users[row.userID] = toMember(person, row)
    }
    directory[entry.ID] = {
      ...entry,
      tmTools: entry.tmTools ?? [],
      users,
      get groups() {
        return (groups ??= groupsOf(lists, directory))[entry.ID] ?? {}
      },
    }
  }
  return directory
}

const directory = shallowRef<Directory | null>()
const names = shallowRef<Record<string, string>>({})
let group2user: Record<string, Id[]> = {}
let user2group: Record<string, Id[]> = {}
let missingUsers = new Set<string>()

const wholeNumber = (id: Id) => String(parseInt(String(id), 10))
/**
 * Returns the hotels in the order of the directory, by ascending ID: that is the order of numeric keys in an object.
 */
const sortedQuorls = () => Object.values(directory.value ?? {})

function findIn<T>(pick: (quorl: QuorlRecord) => T | undefined, quorlID?: Id): T | null {
  const searchedQuorls = quorlID ? [directory.value?.[quorlID]] : sortedQuorls()
  for (const quorl of searchedQuorls) {
    const found = quorl && pick(quorl)
    if (found) return found
  }
  return null
}

type Tools = Record<string, TmTool>

/** Returns the custom tools of a hotel by key. */
function toolsOf(quorl: QuorlRecord): Tools {
  const tools: Tools = {}
  for (const tool of quorl.tmTools) {
    if (tool.key) tools[tool.key] = { ...tools[tool.key], ...tool }
  }
  return tools
}

/**
 * The tools of all quorls, by key. If several quorls define the same key, the current quorl wins, then the first one.
 */
const allTools = computed((): Tools => {
  const currentQuorl = currentGlobals.value && directory.value?.[currentGlobals.value.ID]
  const quorlsByPriority = currentQuorl ? [currentQuorl, ...sortedQuorls()] : sortedQuorls()
  const tools: Tools = {}
  for (const quorl of quorlsByPriority) {
    for (const [key, tool] of Object.entries(toolsOf(quorl))) tools[key] ??= tool
  }
  return tools
})

function perQuorl<T>(read: (quorlID: Id) => T): Record<string, T> {
  return Object.fromEntries(Object.keys(directory.value ?? {}).map(id => [id, read(id)]))
}

function getTmTools(quorlID: 'all'): Record<string, Tools | null>
function getTmTools(quorlID?: Id): Tools | null
function getTmTools(quorlID?: Id | 'all'): Tools | Record<string, Tools | null> | null {
  if (quorlID === 'all') return perQuorl(id => getTmTools(id))
  if (!quorlID) return allTools.value
  const quorl = directory.value?.[wholeNumber(quorlID)]
  return quorl ? toolsOf(quorl) : null
}

function getTmToolByKey(key: string | undefined, quorlID?: Id): TmTool | false {
  const tool = key && getTmTools(quorlID)?.[key]
  if (!tool) return false
  const labels = (tool.additionalFields ?? []).map(field => [field.name, field.label])
  return { ...tool, fieldLabels: Object.fromEntries(labels) }
}

/** The hotels that the user can see, with their members, groups and custom tools. */
export const quorls = {
  get: () => directory.value,
  set(built: Directory | null) {
    directory.value = built
    missingUsers = new Set()
  },
  getArray: sortedQuorls,
  getFirst: (): Partial<QuorlRecord> => sortedQuorls()[0] ?? {},
  size: () => sortedQuorls().length,
  getName: (quorlID: Id) => names.value[quorlID] ?? '',
  /** Returns the name of the hotel if the user sees more than one, otherwise an empty string. */
  nameIfSeveral: (quorlID: Id = '') => (sortedQuorls().length > 1 ? quorls.getName(quorlID) : ''),
  setNames: (map: Record<string, string>) => void (names.value = map),

  getUser: (userID: Id, quorlID?: Id) => findIn(quorl => quorl.users[userID], quorlID),
  getGroup: (groupID: Id, quorlID?: Id) => findIn(quorl => quorl.groups[groupID], quorlID),
  isUserInQuorl: (userID: Id, quorlID: Id) => Boolean(directory.value?.[quorlID]?.users[userID]),
  getTotalUsers: () => new Set(sortedQuorls().flatMap(quorl => Object.keys(quorl.users))).size,

  getGroup2Users: (groupID: Id) => group2user[groupID] ?? [],
  getUser2Groups: (userID: Id) => user2group[userID] ?? [],
  setGroup2User: (map: Record<string, Id[]>) => void (group2user = map),
  setUser2Groups: (map: Record<string, Id[]>) => void (user2group = map),

  /** Remembers that the server doesn't know this user either, so that they aren't requested again. */
  setMissingUser: (userID: Id) => void missingUsers.add(String(userID)),
  isUserMissing: (userID: Id) => missingUsers.has(String(userID)),

  /** Return custom tools by key: those of one hotel, of each hotel ("all"), or of all hotels together. */
  getTmTools,
  getTmToolByKey,
}
