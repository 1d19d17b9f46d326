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
const normalizeRoles = (roles: Roles): Participant[] =>
  Array.isArray(roles)
    ? roles.map(({ objID, recipientID, roles, recipientRoles, firstReadTime, readTime }) => ({
        ID: objID ?? recipientID ?? 0,
        roleNames: (roles ?? recipientRoles ?? '').split(/\W+/).filter(Boolean),
        readTime: firstReadTime ?? readTime,
      }))
    : Object.entries(roles).map(([ID, names]) => ({ ID, roleNames: names.map(name => name.toLowerCase()) }))

/** Caches the converted participants: some entries have thousands, and every button of a page looks some of them up. */
const cache = new WeakMap<Roles, Participant[]>()

export function participants(roles: Roles): Participant[] {
  const found = cache.get(roles) ?? normalizeRoles(roles)
  cache.set(roles, found)
  return found
}

export const peopleWith = (roles: Roles, role: RoleName): Id[] =>
  participants(roles).flatMap(({ ID, roleNames }) => (roleNames.includes(role) ? [ID] : []))

export interface Reader {
  ID: Id
  /** When the user read the entry, in Unix seconds. 0 or undefined if unread. */
  readTime?: number | string
  /** Whether the user has read the entry, if the time isn't known. */
  hasDone?: boolean
}

export const readersOf = (roles: Roles): Reader[] =>
  participants(roles).flatMap(({ ID, roleNames, readTime }) =>
    roleNames.includes('recipient') ? [{ ID, readTime }] : [],
  )
