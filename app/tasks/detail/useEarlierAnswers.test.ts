import type { Quest, QuestResponse, QuestType } from '@api/tasks/checklists.ts'
import { expect, it } from 'vitest'
import { matchEarlierAnswers } from './useEarlierAnswers.ts'

const list = (first: number, ...types: QuestType[]): Quest[] =>
  types.map((questType, at) => ({ ID: first + at, questType, response: 'optional' }))
const answer = (questID: number) => ({ questID, response: `of ${questID}` }) as QuestResponse

it('copies earlier answers by position, and stops where the checklists differ', () => {
  const quests = list(1, 'quest', 'headline', 'quest', 'quest', 'quest')
  const responses = [3, 2, 1, 99, 5].map(answer)
  const now = list(11, 'quest', 'headline', 'quest', 'quest', 'quest')
  const pairs = matchEarlierAnswers({ quests, responses }, now, quest => quest.ID !== 11)
  expect(pairs.map(([quest, { response }]) => [quest.ID, response])).toEqual([[13, 'of 3']])
})
