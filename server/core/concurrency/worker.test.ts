import { expect, test, vi } from 'vitest'
import { createWorker } from './worker.ts'

const functions = 'export const echo = word => word; export const stick = () => { for (;;); }'
type Functions = { echo(word: string): string; stick(): void }

test('an idle or stuck worker thread is replaced', async () => {
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] })
  const thread = createWorker<Functions>(new URL(`data:text/javascript,${functions}`))
  expect(await thread.echo('first')).toBe('first')
  vi.advanceTimersByTime(61_000)
  expect(await thread.echo('after a rest')).toBe('after a rest')

  const stuck = expect(thread.stick()).rejects.toThrow('has ended')
  const behind = thread.echo('behind it')
  await vi.advanceTimersByTimeAsync(300_000)
  await stuck
  expect(await behind).toBe('behind it')
  vi.useRealTimers()
})
