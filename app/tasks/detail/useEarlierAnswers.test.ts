import type { Quest, QuestResponse, QuestType } from '@api/tasks/checklists.ts'
import { expect, it } from 'vitest'
import { takenOver } from './useEarlierAnswers.ts'

const list = (first: number, ...types: QuestType[]): Quest[] =>
  types.map((questType, at) => ({ ID: first + at, questType, response: 'optional' }))
const answer = (questID: number) => ({ questID, response: `of ${questID}` }) as QuestResponse

it('takes earlier answers over by their places, and stops where the checklists no longer fit', () => {
  const quests = list(1, 'quest', 'headline', 'quest', 'quest', 'quest')
  const responses = [3, 2, 1, 99, 5].map(answer)
  const now = list(11, 'quest', 'headline', 'quest', 'quest', 'quest')
  const found = takenOver({ quests, responses }, now, quest => quest.ID !== 11)
  expect(found.map(([quest, { response }]) => [quest.ID, response])).toEqual([[13, 'of 3']])
})
