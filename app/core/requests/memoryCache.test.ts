import { expect, it, vi } from 'vitest'
import { events } from '../events.ts'
import { withLastResponse, shareRequest } from './memoryCache.ts'

it('returns the last response immediately, until the user signs out', async () => {
  async function ask(read: () => Promise<string>) {
    const response = withLastResponse('rooms', read)
    return { stored: response.stored, fresh: await response.catch(String) }
  }
  expect(await ask(async () => 'first')).toEqual({ stored: undefined, fresh: 'first' })
  expect(await ask(() => Promise.reject('offline'))).toEqual({ stored: 'first', fresh: 'offline' })
  expect(await ask(async () => 'second')).toEqual({ stored: 'first', fresh: 'second' })
  events.emit('logoutComplete')
  expect(await ask(async () => 'third')).toEqual({ stored: undefined, fresh: 'third' })
})

it('shares one request between simultaneous calls', async () => {
  const read = vi.fn(async () => 'answer')
  expect(await Promise.all([shareRequest('one', read), shareRequest('one', read)])).toEqual(['answer', 'answer'])
  await shareRequest('one', read)
  expect(read).toHaveBeenCalledTimes(2)
})
