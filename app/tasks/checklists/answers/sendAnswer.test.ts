import { failed } from '@/core/requests/fixture.ts'
import { expect, it } from 'vitest'
import { outcomeOf } from './sendAnswer.ts'

const refusal = (error: string, more = {}) => ({ success: false, error, ...more })

it.each<[string, number, unknown, number, string]>([
  ['no connection', 0, undefined, 0, 'offline'],
  ['a proxy without a server', 502, '<html>Bad Gateway</html>', 9, 'offline'],
  ['an ended session', 400, refusal('no user'), 0, 'offline'],
  ['a locked network', 403, refusal('IP not allowed'), 0, 'offline'],
  ['too many requests', 429, refusal('Slow down'), 0, 'offline'],
  ['a full disk', 507, refusal('Nothing can be saved'), 9, 'offline'],
  ['a fault of the server', 500, refusal('Internal Server Error'), 0, 'fault'],
  ['a fault that comes every time', 500, refusal('Internal Server Error'), 4, 'refused Internal Server Error'],
  ['a refusal in words', 409, refusal('Gone'), 0, 'refused Gone'],
  ['a refusal without an error status', 200, refusal('Gone'), 0, 'refused Gone'],
  ['a refusal whose reason is a text', 409, refusal('Gone', { errors: 'Gone' }), 0, 'refused Gone'],
  [
    'a refusal with the answer that holds',
    409,
    refusal('noChangeAllowed', { errors: [{ key: 'noChangeAllowed', data: { existingResponse: { state: 'done' } } }] }),
    0,
    'refused noChangeAllowed done',
  ],
])('%s', (_, status, data, faults, expected) => {
  const outcome = outcomeOf(failed(status, data), faults)
  const more = outcome.kind === 'refused' ? [...outcome.reasons, ...outcome.existing.map(({ state }) => state)] : []
  expect([outcome.kind, ...more].join(' ')).toBe(expected)
})
