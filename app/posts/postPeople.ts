import type { Reader } from '@/entries/reactions/reminderModal.ts'
import type { Id } from '@api/common.ts'
import type { EntryRole } from '@api/posts.ts'

/** The kinds of posts name the same things in words of their own. */
const read = ({ objID, recipientID, roles, recipientRoles, firstReadTime, readTime }: EntryRole) => ({
  ID: objID ?? recipientID ?? 0,
  words: (roles ?? recipientRoles ?? '').split(/\W+/),
  readTime: firstReadTime ?? readTime,
})

const having = (roles: EntryRole[], word: string) => roles.map(read).filter(({ words }) => words.includes(word))

export const peopleWith = (roles: EntryRole[], word: 'liker' | 'ignorer'): Id[] =>
  having(roles, word).map(({ ID }) => ID)

export const readersOf = (roles: EntryRole[]): Reader[] =>
  having(roles, 'recipient').map(({ ID, readTime }) => ({ ID, readTime }))
