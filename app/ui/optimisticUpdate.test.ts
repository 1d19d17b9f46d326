/*
 * Replays changes and server answers in a fixed order, and compares the value shown after each
 * event, the requests sent and the number of error dialogs.
 */
import { expect, test, vi } from 'vitest'
import { ref } from 'vue'
import { optimisticUpdate } from './optimisticUpdate.ts'
import { dismissAllDialogs, openDialogs } from './dialogs/dialogs.ts'

/**
 * A timer runs after the pending promise callbacks, so the effects of an event are complete by
 * then.
 */
const settle = () => new Promise(done => setTimeout(done))

/**
 * In `events`, each letter changes the value to that letter. "+" means that the server accepts the pending request, "-"
 * that it rejects it.
 */
test.each<[events: string, shown: string, sent: string, told: number]>([
  ['a+', 'aa', 'a', 0],
  ['a-', 'ao', 'a', 1],
  ['a+b-', 'aaba', 'ab', 1],
  ['ab++', 'abbb', 'ab', 0],
  ['ab-+', 'abbb', 'ab', 0],
  ['ab+-', 'abba', 'ab', 1],
  ['ab--', 'abbo', 'ab', 1],
  ['abc++', 'abccc', 'ac', 0],
  ['aba+', 'abaa', 'a', 0],
  ['ao-+', 'aooo', 'ao', 0],
])('the events %s show %s', async (events, expected, requests, dialogCount) => {
  const value = ref('o')
  const sent: string[] = []
  let respond!: Record<string, () => void>
  const change = optimisticUpdate(value, next => {
    sent.push(next)
    // Keeps only the newest request answerable. In `abc++`, b and c are made while a is pending.
    // The first "+" accepts a, then only c is sent, and the second "+" accepts it.
    return new Promise<void>((done, reject) => (respond = { '+': done, '-': reject }))
  })
  let shown = ''
  for (const event of events) {
    if (event === '+' || event === '-') respond[event]!()
    else void change(event)
    await settle()
    shown += value.value
  }
  expect([shown, sent.join(''), openDialogs.length]).toEqual([expected, requests, dialogCount])
  // Open dialogs outlast a row, and would be counted in the next one.
  dismissAllDialogs()
})

test('passes on the response to a change, unless a newer one is pending', async () => {
  const taken = vi.fn()
  const change = optimisticUpdate(ref(0), async next => next * 10, taken)
  // The second change is made while the first is pending, so the response 10 is not passed on,
  // only 20.
  await Promise.all([change(1), change(2)])
  expect(taken.mock.calls).toEqual([[20]])
})
