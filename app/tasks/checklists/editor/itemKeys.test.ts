/*
 * Checks that spreading an item copies its symbol key, while a separately created item gets
 * another one.
 */
import type { Quest } from '@api/tasks/checklists.ts'
import { expect, test } from 'vitest'
import { keyOf } from './itemKeys.ts'

test('an item keeps its key when it is changed, and the key is never sent', () => {
  const quest: Quest = { quest: 'a', questType: 'quest', response: 'none' }
  const key = keyOf(quest)
  expect(keyOf({ ...quest, ID: 1 })).toBe(key)
  expect(keyOf({ quest: 'b', questType: 'quest', response: 'none' })).not.toBe(key)
  // `JSON.stringify` skips properties whose key is a symbol.
  expect(JSON.parse(JSON.stringify(quest))).toEqual({ quest: 'a', questType: 'quest', response: 'none' })
})
