import { expect, test } from 'vitest'
import { FailedReply } from './ajax.ts'
import { failureText } from './refusal.ts'

const reply = (status: number, data?: unknown) =>
  new FailedReply({
    status,
    data,
    text: '',
    headers: new Headers(),
    request: { method: 'POST', path: 'x', config: {} },
  })

const unexpected = 'Sorry, an unexpected error occured. Please try again or inform the support team.'

test.each<[failure: unknown, words: string]>([
  [reply(0), 'No Internet Connection (offline mode)'],
  [reply(400, { success: false, error: 'Taken by Ann' }), 'Taken by Ann'],
  [reply(403, 'a page of a proxy'), 'Forbidden'],
  [reply(418), unexpected],
  [reply(500, { error: 'no such table', hash: 'a1b2' }), 'Internal Server Error Hash: a1b2'],
  [reply(507, { error: 'No space left' }), 'No space left'],
  [{ success: false, errors: ['Too long.', 'Too late.'], error: 'Invalid' }, 'Too long. Too late.'],
  [{ success: false, errors: [{ key: '%n are missing', data: { '%n': 2 } }] }, '2 are missing'],
  [{ success: false, errors: [], error_msg: 'No picture' }, 'No picture'],
  [{ success: false }, unexpected],
  [new TypeError('x is undefined'), unexpected],
  ['Please enter name', 'Please enter name'],
  [undefined, unexpected],
])('%j reads %j', (failure, words) => {
  expect(failureText(failure)).toBe(words)
})
