import type { TaskEvent } from '@api/tasks/tasks.ts'
import { expect, test } from 'vitest'
import { tapped, tappedEntry } from './knownEntries.ts'

test('what began alone and repeats by now is not taken for the later day that was tapped', () => {
  const later = { taskID: 7, dayID: 20261224 } as TaskEvent
  tapped(later)
  expect([tappedEntry('7', '20261224'), tappedEntry('7', '0')]).toEqual([later, undefined])
})
