import type { Reader } from '@/entries/reactions/reminderModal.ts'
import type { Id } from '@api/common.ts'
import type { EntryRole } from '@api/news.ts'

const having = (roles: EntryRole[], word: string) => roles.filter(role => role.roles.split(/\W+/).includes(word))

export const peopleWith = (roles: EntryRole[], word: 'liker' | 'ignorer'): Id[] =>
  having(roles, word).map(role => role.objID)

export const readersOf = (roles: EntryRole[]): Reader[] =>
  having(roles, 'recipient').map(({ objID, firstReadTime }) => ({ ID: objID, readTime: firstReadTime }))
