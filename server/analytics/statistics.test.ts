import { expect, test } from 'vitest'
import { requestsUsers } from './statistics.ts'

test.each([
  [[7], false],
  [[7, 8], false],
  [[7, 7], true],
  [['7', 7], true],
  [[7, 7, 7], false],
  [[7, 7, 8], false],
])('the hotels %j request metrics by user: %s', (quorls, expected) => {
  expect(requestsUsers(quorls)).toBe(expected)
})
