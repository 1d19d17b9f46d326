import { expect, test, vi } from 'vitest'
import { ref } from 'vue'
import { changeAtOnce } from './changeAtOnce.ts'
import { dismissAllDialogs, openDialogs } from './dialogs/dialogs.ts'

const settle = () => new Promise(done => setTimeout(done))

/** A letter is a change to it, "+" and "-" are the server's answer to the request that waits. */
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
])('after %s it showed %s', async (events, expected, requests, told) => {
  const value = ref('o')
  const sent: string[] = []
  let answer!: Record<string, () => void>
  const change = changeAtOnce(value, next => {
    sent.push(next)
    return new Promise<void>((done, refuse) => (answer = { '+': done, '-': refuse }))
  })
  let shown = ''
  for (const event of events) {
    if (event === '+' || event === '-') answer[event]!()
    else void change(event)
    await settle()
    shown += value.value
  }
  expect([shown, sent.join(''), openDialogs.length]).toEqual([expected, requests, told])
  dismissAllDialogs()
})

test('what the server says to a change is heard, unless a newer one is on its way', async () => {
  const heard = vi.fn()
  const change = changeAtOnce(ref(0), async next => next * 10, heard)
  await Promise.all([change(1), change(2)])
  expect(heard.mock.calls).toEqual([[20]])
})
