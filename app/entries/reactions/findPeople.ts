import { people } from '@/core/people/people.ts'
import { lang } from '@/i18n/lang.ts'
import { foldSpellings } from '@/ui/search/words.ts'
import type { Id } from '@api/common.ts'
import { foldWords } from '@api/texts/words.ts'

/** Fewer are seen at one glance. */
export const worthSearching = 8

/** Those whose names have all that was typed, by name. */
export function findPeople(ids: Id[], typed: string): Id[] {
  const words = foldWords(typed)
  const isMeant = (name: string) => {
    const own = foldSpellings(name)
    return words.every(word => own.includes(word))
  }
  return ids
    .map(id => ({ id, name: people.fromName(id) }))
    .filter(({ name }) => isMeant(name))
    .sort((a, b) => lang.compare(a.name, b.name))
    .map(({ id }) => id)
}
