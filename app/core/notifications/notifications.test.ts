import type { SessionUser } from '@api/account/session.ts'
import { expect, it, vi } from 'vitest'
import { events } from '../events.ts'
import { isOnline, setOnline } from '../requests/network.ts'
import { user } from '../session/user.ts'
import { initNotifications } from './notifications.ts'

it('reloads when permissions change, but not before the user is signed in; retries at once after a failed request', async () => {
  const headers = { 'Content-Type': 'application/json' }
  const fetched = vi.fn(async () => new Response('{"success":true,"notifications":[]}', { headers }))
  vi.stubGlobal('fetch', fetched)
  initNotifications()
  events.emit('cacheUpdated', { names: ['rights'] })
  expect(fetched).not.toHaveBeenCalled()
  user.set({ ID: 7 } as SessionUser)
  events.emit('cacheUpdated', { names: ['rights'] })
  expect(fetched).toHaveBeenCalledOnce()
  await new Promise(done => setTimeout(done))
  setOnline(false)
  await vi.waitFor(() => expect(isOnline.value).toBe(true))
  expect(fetched).toHaveBeenCalledTimes(2)
})
