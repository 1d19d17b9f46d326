import { expect, test, vi } from 'vitest'
import { inThread } from './inThread.ts'

const functions = 'export const echo = word => word; export const stick = () => { for (;;); }'
type Functions = { echo(word: string): string; stick(): void }

test('a thread that rests or is stuck makes room for the next', async () => {
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] })
  const thread = inThread<Functions>(new URL(`data:text/javascript,${functions}`))
  expect(await thread.echo('first')).toBe('first')
  vi.advanceTimersByTime(61_000)
  expect(await thread.echo('after a rest')).toBe('after a rest')

  const stuck = [expect(thread.stick()).rejects.toThrow('has ended')]
  for (let minute = 0; minute < 5; minute++) {
    stuck.push(expect(thread.echo('behind it')).rejects.toThrow('has ended'))
    vi.advanceTimersByTime(60_000)
  }
  await Promise.all(stuck)
  expect(await thread.echo('again')).toBe('again')
  vi.useRealTimers()
})
