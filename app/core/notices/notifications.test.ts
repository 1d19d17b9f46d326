/*
 * Checks when a change of rights or a lost connection makes the followed notifications ask the
 * server again.
 */
import type { SessionUser } from '@api/account/session.ts'
import { expect, it, vi } from 'vitest'
import { events } from '../events.ts'
import { isOnline, setOnline } from '../requests/network.ts'
import { user } from '../session/user.ts'
import { followNotifications } from './notifications.ts'

it('reads anew when her rights change, but nothing as long as she is on her way in; and at once when a request got lost', async () => {
  const headers = { 'Content-Type': 'application/json' }
  const fetched = vi.fn(async () => new Response('{"success":true,"notifications":[]}', { headers }))
  vi.stubGlobal('fetch', fetched)
  followNotifications()
  events.emit('cacheUpdated', { names: ['rights'] })
  expect(fetched).not.toHaveBeenCalled()
  user.set({ ID: 7 } as SessionUser)
  events.emit('cacheUpdated', { names: ['rights'] })
  expect(fetched).toHaveBeenCalledOnce()
  // Lets the first answer arrive, because no second request starts while one is loading.
  await new Promise(done => setTimeout(done))
  // Going offline also lifts the five-second gap between requests, so the second one needn't wait.
  setOnline(false)
  await vi.waitFor(() => expect(isOnline.value).toBe(true))
  expect(fetched).toHaveBeenCalledTimes(2)
})
