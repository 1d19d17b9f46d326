import type { Id } from '@api/common.ts'
import type { EntryRole } from '@api/posts/posts.ts'
import type { TaskRole } from '@api/tasks/tasks.ts'

/** The people an entry concerns: as rows, or as lists of roles by user ID. */
export type Roles = EntryRole[] | Record<string, TaskRole[]>

type RoleName = 'recipient' | 'creater' | 'liker' | 'observer' | 'commenter' | 'ignorer'

interface Participant {
  ID: Id
  roleNames: string[]
  /** Unix seconds. 0 if unread, undefined if the server doesn't say. */
  readTime?: number
}

/** Converts the participants of an entry to one format, since each kind of entry has its own. */
function normalizeRoles(roles: Roles): Participant[] {
  if (Array.isArray(roles)) return roles.map(toParticipant)
  return Object.entries(roles).map(([ID, names]) => ({ ID, roleNames: names.map(name => name.toLowerCase()) }))
}

/** The names of the fields differ between posts. Their roles are a text such as "recipient observer". */
const toParticipant = (row: EntryRole): Participant => ({
  ID: row.objID ?? row.recipientID ?? 0,
  roleNames: (row.roles ?? row.recipientRoles ?? '').split(/\W+/).filter(Boolean),
  readTime: row.firstReadTime ?? row.readTime,
})

/** Caches the converted participants: some entries have thousands, and every button of a page looks some of them up. */
const cache = new WeakMap<Roles, Participant[]>()

export function participants(roles: Roles): Participant[] {
  const found = cache.get(roles) ?? normalizeRoles(roles)
  cache.set(roles, found)
  return found
}

const participantsWith = (roles: Roles, role: RoleName) =>
  participants(roles).filter(({ roleNames }) => roleNames.includes(role))

export const peopleWith = (roles: Roles, role: RoleName): Id[] => participantsWith(roles, role).map(({ ID }) => ID)

export interface Reader {
  ID: Id
  /** When the user read the entry, in Unix seconds. 0 or undefined if unread. */
  readTime?: number | string
  /** Whether the user has read the entry, if the time isn't known. */
  hasDone?: boolean
}

export const readersOf = (roles: Roles): Reader[] =>
  participantsWith(roles, 'recipient').map(({ ID, readTime }) => ({ ID, readTime }))
