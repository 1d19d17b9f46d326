import type { Id } from '@api/common.ts'
import type { GroupEntry, MembershipRow, QuorlEntry, TmToolRecord, UserEntry } from '@api/house/directory.ts'
import { computed, shallowRef } from 'vue'
import { currentGlobals } from './quorlGlobals.ts'

/** A person as member of one quorl; each quorl has its own copy. */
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
  /** The label of each additional field under its name. */
  fieldLabels?: Record<string, string>
}

export type Directory = Record<string, QuorlRecord>

/** What the five session lists tell, before it is joined. */
export interface DirectoryLists {
  quorls: QuorlEntry[]
  users: Record<string, UserEntry>
  groups: Record<string, GroupEntry>
  quorl2user: Record<string, MembershipRow[]>
  group2user: Record<string, Id[]>
}

const words = (text: string) => (text ? text.split(',') : undefined)

function member(entry: UserEntry, row: MembershipRow): QuorlMember {
  const made: QuorlMember = { ...entry, isActivated: row.isActivated }
  const states = words(row.states)
  if (states) made.states = states
  if (states?.includes('external')) made.isExternal = true
  return made
}

function group(entry: GroupEntry, members: QuorlMember[]): GroupRecord {
  const userStatesCount: Record<string, number> = {}
  for (const state of members.flatMap(one => one.states ?? [])) {
    userStatesCount[state] = (userStatesCount[state] ?? 0) + 1
  }
  const externalUserCount = members.filter(one => one.isExternal).length
  return { ...entry, userCount: members.length, externalUserCount, userStatesCount }
}

/** The groups of each quorl, by its id. They are counted when the first one is asked for, which no start does. */
function groupsOf(lists: DirectoryLists, directory: Directory) {
  const groups: Record<string, Record<string, GroupRecord>> = {}
  for (const entry of Object.values(lists.groups)) {
    const quorl = directory[entry.quorlID]
    if (!quorl) continue
    const all = (lists.group2user[entry.ID] ?? []).flatMap(id => quorl.users[id] ?? [])
    // Who has left stays in her groups.
    const members = all.filter(({ isActivated }) => isActivated !== '0')
    ;(groups[entry.quorlID] ??= {})[entry.ID] = group(entry, members)
  }
  return groups
}

export function buildDirectory(lists: DirectoryLists): Directory {
  const directory: Directory = {}
  let groups: ReturnType<typeof groupsOf> | undefined
  for (const entry of lists.quorls) {
    const users: Record<string, QuorlMember> = {}
    for (const row of lists.quorl2user[entry.ID] ?? []) {
      const person = lists.users[row.userID]
      if (person) users[row.userID] = member(person, row)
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
/** Numeric keys come in ascending order: the order of the directory. */
const inOrder = () => Object.values(directory.value ?? {})

function findIn<T>(pick: (quorl: QuorlRecord) => T | undefined, quorlID?: Id): T | null {
  const places = quorlID ? [directory.value?.[quorlID]] : inOrder()
  for (const quorl of places) {
    const found = quorl && pick(quorl)
    if (found) return found
  }
  return null
}

type Tools = Record<string, TmTool>

function toolsOf(quorl: QuorlRecord): Tools {
  const tools: Tools = {}
  for (const tool of quorl.tmTools) if (tool.key) tools[tool.key] = { ...tools[tool.key], ...tool }
  return tools
}

/** The tools of all quorls by key; for one that several define, that of the app's own quorl counts, then the first. */
const allTools = computed((): Tools => {
  const own = currentGlobals.value && directory.value?.[currentGlobals.value.ID]
  const tools: Tools = {}
  for (const quorl of own ? [own, ...inOrder()] : inOrder()) {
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

/** The session's quorls with their members, groups and task tools. */
export const quorls = {
  get: () => directory.value,
  set(built: Directory | null) {
    directory.value = built
    missingUsers = new Set()
  },
  getArray: inOrder,
  getFirst: (): Partial<QuorlRecord> => inOrder()[0] ?? {},
  size: () => inOrder().length,
  getName: (quorlID: Id) => names.value[quorlID] ?? '',
  /** Whoever sees more than one reads of which something is. */
  nameAmongOthers: (quorlID: Id = '') => (inOrder().length > 1 ? quorls.getName(quorlID) : ''),
  setNames: (map: Record<string, string>) => void (names.value = map),

  getUser: (userID: Id, quorlID?: Id) => findIn(quorl => quorl.users[userID], quorlID),
  getGroup: (groupID: Id, quorlID?: Id) => findIn(quorl => quorl.groups[groupID], quorlID),
  isUserInQuorl: (userID: Id, quorlID: Id) => Boolean(directory.value?.[quorlID]?.users[userID]),
  getTotalUsers: () => new Set(inOrder().flatMap(quorl => Object.keys(quorl.users))).size,

  getGroup2Users: (groupID: Id) => group2user[groupID] ?? [],
  getUser2Groups: (userID: Id) => user2group[userID] ?? [],
  setGroup2User: (map: Record<string, Id[]>) => void (group2user = map),
  setUser2Groups: (map: Record<string, Id[]>) => void (user2group = map),

  /** Remembers people whom the server did not know either. */
  setMissingUser: (userID: Id) => void missingUsers.add(String(userID)),
  isUserMissing: (userID: Id) => missingUsers.has(String(userID)),

  /** By key: those of one quorl, of each quorl ("all"), or of all quorls together. */
  getTmTools,
  getTmToolByKey,
}
