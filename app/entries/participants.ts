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

/** Each kind of entry has its own format. */
const normalizeRoles = (roles: Roles): Participant[] =>
  Array.isArray(roles)
    ? roles.map(({ objID, recipientID, roles, recipientRoles, firstReadTime, readTime }) => ({
        ID: objID ?? recipientID ?? 0,
        roleNames: (roles ?? recipientRoles ?? '').split(/\W+/).filter(Boolean),
        readTime: firstReadTime ?? readTime,
      }))
    : Object.entries(roles).map(([ID, names]) => ({ ID, roleNames: names.map(name => name.toLowerCase()) }))

/** A cache, since some entries have thousands of participants and every button of a page looks some up. */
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
  /** Unix seconds; 0 or undefined if unread. */
  readTime?: number | string
  /** Whether they have read it, if the time isn't known. */
  hasDone?: boolean
}

export const readersOf = (roles: Roles): Reader[] =>
  participants(roles).flatMap(({ ID, roleNames, readTime }) =>
    roleNames.includes('recipient') ? [{ ID, readTime }] : [],
  )
