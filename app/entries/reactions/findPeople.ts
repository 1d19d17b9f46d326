import { people } from '@/core/people/people.ts'
import { lang } from '@/i18n/lang.ts'
import { foldSpellings } from '@/ui/search/words.ts'
import type { Id } from '@api/common.ts'
import { foldWords } from '@api/texts/words.ts'

/** Lists with more people than this have a search field. */
export const minForSearch = 8

/** Returns the users whose names contain all typed words, sorted by name. */
export function findPeople(ids: Id[], typed: string): Id[] {
  const words = foldWords(typed)
  const matches = (name: string) => {
    const foldedName = foldSpellings(name)
    return words.every(word => foldedName.includes(word))
  }
  return ids
    .map(id => ({ id, name: people.fromName(id) }))
    .filter(({ name }) => matches(name))
    .sort((a, b) => lang.compare(a.name, b.name))
    .map(({ id }) => id)
}
