import type { ReactionType } from '@api/org/reactions.ts'
import { expect, it } from 'vitest'
import { summaryText, usedTypes, withChoice } from './reactions.ts'

it.each([
  [{ 1: 3, 2: 1 }, 1, 'You and 3 others', '4'],
  [{ 1: 1, 2: 1 }, 1, 'You and 1 other', '2'],
  [{ 1: 1 }, 1, 'You', '1'],
  [{ 2: 2 }, null, '2', '2'],
  [{ 2: 0 }, null, '', ''],
])('summary of %j with own reaction %s: "%s"', (reactionPoolSummary, reactionTypeID, text, number) => {
  const pool = { reactionPoolSummary, reactionTypeID } as Parameters<typeof summaryText>[0]
  expect(summaryText(pool)).toBe(text)
  expect(summaryText(pool, false)).toBe(number)
})

it('applies a reaction optimistically', () => {
  const types = [{ id: 1 }, { id: 2 }] as ReactionType[]
  const liked = withChoice({ reactionPoolSummary: { 1: 1, 2: 1 }, reactionTypeID: 1 }, 2)
  expect(usedTypes(types, liked)).toEqual([{ type: types[1], count: 2 }])
  expect(withChoice(liked, null)).toEqual({ reactionPoolSummary: { 1: 0, 2: 1 }, reactionTypeID: null })
})
