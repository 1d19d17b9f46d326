import { expect, test } from 'vitest'
import { failed } from './fixture.ts'
import { errorText } from './errors.ts'

const unexpected = 'Sorry, an unexpected error occured. Please try again or inform the support team.'

test.each<[failure: unknown, words: string]>([
  [failed(0), 'No response yet. Please check your internet connection.'],
  [failed(502, 'a page of a proxy'), 'No response yet. Please check your internet connection.'],
  [failed(400, { success: false, error: 'Taken by Ann' }), 'Taken by Ann'],
  [failed(403, 'a page of a proxy'), 'Forbidden'],
  [
    failed(403, { success: false, error: 'Read accesss denied' }),
    'This entry was not found. Maybe it has been moved or deleted.',
  ],
  [failed(418), unexpected],
  [failed(500, { error: 'no such table', hash: 'a1b2' }), 'Internal Server Error Hash: a1b2'],
  [failed(507, { error: 'No space left' }), 'No space left'],
  [failed(200, { success: false, errors: ['Too long.', 'Too late.'], error: 'Invalid' }), 'Too long. Too late.'],
  [failed(200, { success: false, errors: [{ key: '%n are missing', data: { '%n': 2 } }] }), '2 are missing'],
  [failed(200, { success: false, errors: [], error_msg: 'No picture' }), 'No picture'],
  [failed(200, { success: false }), unexpected],
  [new TypeError('x is undefined'), unexpected],
  ['Please enter name', 'Please enter name'],
  [undefined, unexpected],
])('the text for %j is %j', (failure, words) => {
  expect(errorText(failure)).toBe(words)
})
