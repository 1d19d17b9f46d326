import type { CommentPool, CommentRecord } from '@api/entries/comments.ts'
import { expect, it } from 'vitest'
import {
  commentRows,
  hiddenCount,
  newAfter,
  missingIn,
  threadOf,
  withSent,
  type WritingPosition,
} from './commentRows.ts'

const comment = (ID: number, createTime = ID, isReplyTo?: number) =>
  ({ ID, createTime, isReplyTo, createrID: 1, threadID: 1 }) as CommentRecord
const times = (...list: number[]) => list.map((time, index) => comment(index + 1, time))

it('keeps a placeholder for a deleted comment with answers, dated like the first answer', () => {
  const rows = commentRows([comment(9, 9, 4), comment(12), comment(7, 7, 4), comment(2), comment(13, 13, 2)])
  expect(rows.map(row => [row.comment.ID, row.replies.map(reply => reply.ID)])).toEqual([
    [2, [13]],
    [4, [7, 9]],
    [12, []],
  ])
  expect(rows[1]!.comment).toMatchObject({ createrID: false, createTime: 7 })
  // Comment 1 was deleted while the user is answering or editing it. It stays until they have finished.
  expect(commentRows([comment(2)], { reply: 1 }).map(row => row.comment.ID)).toEqual([1, 2])
  expect(commentRows([comment(2)], { edited: comment(1) }).map(row => row.comment.ID)).toEqual([1, 2])
})

it.each([
  ['few comments', times(1, 2, 3), false, 0],
  ['first visit', times(1, 2, 3, 4, 5, 6), false, 2],
  ['answers do not count', [...times(1, 2, 3, 4), comment(5, 5, 1), comment(6, 6, 1)], false, 0],
  ['collapses only up to the first new comment', times(1, 2, 3, 60, 5, 6, 7, 8, 9, 10), 50, 3],
  ['everything is read', times(1, 2, 3, 4, 5, 6, 7, 8, 9, 10), 50, 6],
  ['an old comment with a new answer', [...times(1, 2, 3, 4, 5, 6), comment(7, 60, 2)], 50, 1],
  ['an old comment that the user is answering', times(1, 2, 3, 4, 5, 6, 7), 50, 1, { reply: 2 }],
  [
    'an old answer that the user is editing',
    [...times(1, 2, 3, 4, 5, 6, 7), comment(8, 8, 3)],
    50,
    2,
    { edited: comment(8) },
  ],
] as const)('%s', (_, comments, previousReadTime, hidden, writing: WritingPosition = {}) => {
  expect(hiddenCount(commentRows([...comments]), previousReadTime, writing)).toBe(hidden)
})

it.each([
  ['a first visit', false, 30],
  ['a later visit', 20, 20],
  ['only new comments', 5, 30],
] as const)('%s: returns the time after which comments are new', (_, previousReadTime, time) => {
  expect(newAfter(times(10, 20, 30), previousReadTime)).toBe(time)
})

it('uses the last thread of a type', () => {
  const threads = [
    { ID: 1, type: 'STANDARD' },
    { ID: 2, type: 'STANDARD' },
    { ID: 3, type: 'BOT' },
  ]
  const pool = { ID: 1, threads } as CommentPool
  expect(threadOf(pool, 'STANDARD')?.ID).toBe(2)
  expect(threadOf(undefined, 'STANDARD')).toBeUndefined()
})

it('shows sent comments until the entry contains them', () => {
  const stored = times(1, 2)
  const sent = [{ ...comment(2), text: 'changed', updateTime: 9 }, comment(7)]
  expect(withSent(stored, sent)).toEqual([stored[0], ...sent])
  expect(missingIn(stored, sent)).toEqual(sent)
  expect(missingIn([...stored, comment(7)], sent)).toEqual([sent[0]])
  expect(missingIn([stored[0]!, { ...stored[1]!, updateTime: 9 }], sent)).toEqual([sent[1]])
})
