import { expect, it, vi } from 'vitest'
import { computed } from 'vue'
import { events } from '../events.ts'
import { ajax } from './ajax.ts'
import { cachedResource } from './cachedResource.ts'

it('loads shared data again after a server error, as soon as another request succeeds', async () => {
  let status = 500
  vi.stubGlobal('fetch', async () => new Response(JSON.stringify({ success: true, name: 'Villa Anna' }), { status }))
  events.emit('loginComplete', { isCache: false })
  const resource = cachedResource('hotel.json', 'hotel', (response: { success: true; name: string }) => response.name)
  const name = computed(() => resource.value)
  expect(name.value).toBeUndefined()
  await expect(resource.ready()).rejects.toMatchObject({ status: 500 })

  status = 200
  await ajax('news.json').get()
  await vi.waitFor(() => expect(name.value).toBe('Villa Anna'))
})
