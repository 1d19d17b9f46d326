import type { Checklist, Quest } from '@api/checklists.ts'
import { expect, test } from 'vitest'
import { keyOf, takeIds } from './itemKeys.ts'

test('what is typed while a save is under way stays, and gets the ids that the save has given', () => {
  const quests = ['a', 'b'].map((text): Quest => ({ quest: text, questType: 'quest', response: 'none' }))
  quests.forEach(keyOf)
  const saved: Checklist = { ID: 5, quests: quests.map((quest, at) => ({ ...quest, ID: at + 1 })) }
  const added: Quest = { quest: 'new', questType: 'quest', response: 'none' }
  const merged = takeIds({ quests: [{ ...quests[1]!, quest: 'b and more' }, added] }, saved)
  expect([merged.ID, ...merged.quests.map(({ ID, quest }) => [ID, quest])]).toEqual([
    5,
    [2, 'b and more'],
    [undefined, 'new'],
  ])
  expect(JSON.parse(JSON.stringify(saved)).quests[0]).toEqual({
    ID: 1,
    quest: 'a',
    questType: 'quest',
    response: 'none',
  })
})
