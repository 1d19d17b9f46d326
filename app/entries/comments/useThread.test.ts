import type { CommentPool, CommentRecord } from '@api/entries/comments.ts'
import { expect, it } from 'vitest'
import { effectScope, nextTick, ref, shallowRef } from 'vue'
import { useThread } from './useThread.ts'

const comment = (ID: number) => ({ ID, createTime: ID, createrID: 1, threadID: 1 }) as CommentRecord
const poolOf = (...IDs: number[]) => {
  const comments = Object.fromEntries(IDs.map(ID => [ID, comment(ID)]))
  return { ID: 1, threads: [{ ID: 1, type: 'STANDARD', comments }] } as unknown as CommentPool
}

it.each([
  ['the first comment', []],
  ['an answer', [1, 2]],
])('first visit: %s that arrives meanwhile is new until the user has seen it', async (_, there) => {
  // At first, the device shows an older version from its cache.
  const pool = shallowRef(poolOf(...there.slice(0, 1)))
  const previousReadTime = ref<false>()
  const told: boolean[] = []
  const { isNew, removeHighlighting } = effectScope().run(() =>
    useThread({
      pool: () => pool.value,
      type: 'STANDARD',
      previousReadTime: () => previousReadTime.value,
      writing: () => undefined,
      read: allRead => told.push(allRead),
    }),
  )!
  pool.value = poolOf(...there)
  previousReadTime.value = false
  await nextTick()
  expect(there.map(comment).filter(isNew)).toEqual([])

  pool.value = poolOf(...there, 3)
  await nextTick()
  expect(isNew(comment(3))).toBe(true)
  removeHighlighting()
  expect([isNew(comment(3)), told]).toEqual([false, [true]])
})
