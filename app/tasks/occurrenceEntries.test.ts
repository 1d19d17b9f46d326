import { people } from '@/core/people/people.ts'
import { expect, test, vi } from 'vitest'
import { needsNewAuthor } from './occurrenceEntries.ts'

test('only users who may delete the entry have to replace an author who has left', () => {
  vi.spyOn(people, 'areSeen').mockReturnValue(true)
  vi.spyOn(people, 'hasLeft').mockReturnValue(true)
  const hasToReplace = (mayDelete: boolean) =>
    needsNewAuthor({ createrID: 2, quorlID: 1, rights: { delete: mayDelete } })
  expect([hasToReplace(true), hasToReplace(false)]).toEqual([true, false])
})
