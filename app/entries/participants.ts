import type { Id } from '@api/common.ts'
import type { EntryRole } from '@api/posts/posts.ts'
import type { TaskRole } from '@api/tasks/tasks.ts'

/** Those whom an entry concerns: as rows, or by user id what each is to it. */
export type Roles = EntryRole[] | Record<string, TaskRole[]>

type Word = 'recipient' | 'creater' | 'liker' | 'observer' | 'commenter' | 'ignorer'

interface Participant {
  ID: Id
  words: string[]
  /** Nothing where it isn't told, 0 for not yet. */
  readTime?: number
}

/** The kinds of entries name the same things in words of their own. */
const read = (roles: Roles): Participant[] =>
  Array.isArray(roles)
    ? roles.map(({ objID, recipientID, roles, recipientRoles, firstReadTime, readTime }) => ({
        ID: objID ?? recipientID ?? 0,
        words: (roles ?? recipientRoles ?? '').split(/\W+/).filter(Boolean),
        readTime: firstReadTime ?? readTime,
      }))
    : Object.entries(roles).map(([ID, words]) => ({ ID, words: words.map(word => word.toLowerCase()) }))

/** Thousands take part in some entries, and each button of a screen asks for its own of them. */
const known = new WeakMap<Roles, Participant[]>()

export function participants(roles: Roles): Participant[] {
  const found = known.get(roles) ?? read(roles)
  known.set(roles, found)
  return found
}

export const peopleWith = (roles: Roles, word: Word): Id[] =>
  participants(roles).flatMap(({ ID, words }) => (words.includes(word) ? [ID] : []))

export interface Reader {
  ID: Id
  /** Unix seconds; nothing, or 0, when the person has not read it. */
  readTime?: number | string
  /** Where it isn't told when. */
  hasDone?: boolean
}

export const readersOf = (roles: Roles): Reader[] =>
  participants(roles).flatMap(({ ID, words, readTime }) => (words.includes('recipient') ? [{ ID, readTime }] : []))
