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
  const isMatch = (name: string) => {
    const foldedName = foldSpellings(name)
    return words.every(word => foldedName.includes(word))
  }
  const allPeople = ids.map(ID => ({ ID, name: people.fromName(ID) }))
  const matchingPeople = allPeople.filter(({ name }) => isMatch(name))
  matchingPeople.sort((a, b) => lang.compare(a.name, b.name))
  return matchingPeople.map(({ ID }) => ID)
}
