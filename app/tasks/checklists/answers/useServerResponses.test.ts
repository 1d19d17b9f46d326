import type { Quest, QuestRespondAnswer } from '@api/tasks/checklists.ts'
import { expect, test } from 'vitest'
import type { PendingAnswer } from './localAnswers.ts'
import { needsReload } from './useServerResponses.ts'

const quests = [{ ID: 1 }] as Quest[]
const answerTo = (questID: number) => ({ changes: { new: [{ questID }] } }) as QuestRespondAnswer

test.each([
  ['an answer to a known item does not reload the entry', undefined, answerTo(1), 0, false],
  ['an answer to an item that was added since reloads the entry', undefined, answerTo(2), 0, true],
  [
    'an answer that has changed the state of the task reloads the entry',
    undefined,
    { info: 'taskStateChanged' } as const,
    0,
    true,
  ],
  ['a delayed answer does not reload the entry while others still wait', 5, answerTo(1), 2, false],
  ['the last delayed answer reloads the entry', 5, answerTo(1), 0, true],
])('%s', (_, responseTime, response, delayedCount, expected) => {
  expect(needsReload({ responseTime } as PendingAnswer, response, quests, delayedCount)).toBe(expected)
})
