import type { TaskEvent } from '@api/tasks/tasks.ts'
import { expect, test } from 'vitest'
import { rememberTapped, tappedEntry } from './tappedEntry.ts'

test('an entry that has become a series is not mistaken for its tapped later occurrence', () => {
  const later = { taskID: 7, dayID: 20261224 } as TaskEvent
  rememberTapped(later)
  expect([tappedEntry('7', '20261224'), tappedEntry('7', '0')]).toEqual([later, undefined])
})
