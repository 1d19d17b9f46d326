/*
 * Applies the pure functions of `localChanges.ts` to one shared fixture and compares the results
 * as short texts. Sharing it works because each function returns a new object and leaves `local`
 * unchanged.
 */
import { expect, it } from 'vitest'
import { add, confirm, hasLeftQueue, reject, type LocalChanges, type PendingChange } from './localChanges.ts'

const change = (title: string, fields: Partial<PendingChange> = {}): PendingChange => ({
  key: title,
  path: 'status',
  body: {},
  title,
  about: 'work 1',
  ...fields,
})
const queued = change('queued')
/**
 * `old` and `queued` belong to `work 1`, and `other` to `work 2`, so each case also shows whether
 * the other page is left alone.
 */
const local: LocalChanges = {
  changes: [change('old', { refusal: 'Conflict' }), change('other', { refusal: 'Conflict', about: 'work 2' }), queued],
  taken: ['work 1', 'work 2'].map(about => ({ about, body: {}, since: 1 })),
}

it.each([
  ['a new change', add(local, change('new')), 'old: Conflict, other: Conflict, queued, new', 'work 1, work 2'],
  ['a new step', add(local, change('new', { isStep: true })), 'other: Conflict, queued, new', 'work 1, work 2'],
  ['an accepted change', confirm(local, queued), 'old: Conflict, other: Conflict', 'work 1, work 2'],
  ['an accepted step', confirm(local, queued, 2), 'old: Conflict, other: Conflict', 'work 1, work 2, work 1'],
  [
    'a rejected change, if no screen waits',
    reject(local, queued, { refusal: 'Gone' }),
    'old: Conflict, other: Conflict, queued: Gone',
    'work 2',
  ],
  ['a rejected change, if a screen waits', reject(local, queued), 'old: Conflict, other: Conflict', 'work 2'],
])('stored changes and confirmed steps after %s', (_, { changes, taken }, titles, steps) => {
  expect(changes.map(({ title, refusal }) => (refusal ? `${title}: ${refusal}` : title)).join(', ')).toBe(titles)
  // A step accepted with `since` 2 is appended as a second `work 1`, while a rejection for `work
  // 1` leaves just `work 2`.
  expect(taken.map(({ about }) => about).join(', ')).toBe(steps)
})

it('notices that a change has left the queue, even if another was added', () => {
  const added = add(local, change('new'))
  // `queued` is still in the queue, and `new` was never in `local`, so nothing has left.
  expect(hasLeftQueue(added, local)).toBe(false)
  expect(hasLeftQueue(confirm(added, queued), local)).toBe(true)
})
