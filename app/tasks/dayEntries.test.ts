import { people } from '@/core/people/people.ts'
import { expect, test, vi } from 'vitest'
import { needsCreater } from './dayEntries.ts'

test('in place of an author who has left, only whoever answers for the entry names somebody', () => {
  vi.spyOn(people, 'areSeen').mockReturnValue(true)
  vi.spyOn(people, 'hasLeft').mockReturnValue(true)
  const asked = (mayDelete: boolean) => needsCreater({ createrID: 2, quorlID: 1, rights: { delete: mayDelete } })
  expect([asked(true), asked(false)]).toEqual([true, false])
})
