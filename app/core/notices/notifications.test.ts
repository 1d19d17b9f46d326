import type { SessionUser } from '@api/account/session.ts'
import { expect, it, vi } from 'vitest'
import { events } from '../events.ts'
import { user } from '../session/user.ts'
import { followNotifications } from './notifications.ts'

it('reads anew when her rights change, but nothing as long as she is on her way in', () => {
  const fetched = vi.fn(() => new Promise(() => undefined))
  vi.stubGlobal('fetch', fetched)
  followNotifications()
  events.emit('cacheUpdated', { names: ['rights'] })
  expect(fetched).not.toHaveBeenCalled()
  user.set({ ID: 7 } as SessionUser)
  events.emit('cacheUpdated', { names: ['rights'] })
  expect(fetched).toHaveBeenCalledOnce()
})
