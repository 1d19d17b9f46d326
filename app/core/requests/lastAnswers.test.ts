import { expect, it, vi } from 'vitest'
import { events } from '../events.ts'
import { fromLastAnswer, readTogether } from './lastAnswers.ts'

it('answers at once with what was read last, until somebody logs out', async () => {
  async function ask(read: () => Promise<string>) {
    const asked = fromLastAnswer('rooms', read)
    return { stored: asked.stored, fresh: await asked.catch(String) }
  }
  expect(await ask(async () => 'first')).toEqual({ stored: undefined, fresh: 'first' })
  expect(await ask(() => Promise.reject('offline'))).toEqual({ stored: 'first', fresh: 'offline' })
  expect(await ask(async () => 'second')).toEqual({ stored: 'first', fresh: 'second' })
  events.emit('logoutComplete')
  expect(await ask(async () => 'third')).toEqual({ stored: undefined, fresh: 'third' })
})

it('reads once what several ask for at the same time', async () => {
  const read = vi.fn(async () => 'answer')
  expect(await Promise.all([readTogether('one', read), readTogether('one', read)])).toEqual(['answer', 'answer'])
  await readTogether('one', read)
  expect(read).toHaveBeenCalledTimes(2)
})
