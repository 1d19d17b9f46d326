import { expect, test, vi } from 'vitest'
import { day, unixNow } from '../../core/time/time.ts'
import { runForLong } from '../../testing/fixture.ts'
import { ann, ben, openTaskHotel } from '../fixture.ts'
import { ringAlarms } from './alarms.ts'

test('deadlines are told once, and once more where a clock was ahead', async () => {
  const { app, call } = await openTaskHotel()
  const deadline = unixNow() + 2 * day
  await call(ann, 'tasks2/edit', {
    editOptions: { taskID: 0, type: 'TASK' },
    stateOptions: { finishType: 'one' },
    timeOptions: { start: `@${deadline}` },
    basicData: { head: 'Pool', text: '', quorlID: 1, isPublic: 1 },
    recipients: { user: [ben] },
    observers: {},
    notificationOptions: { role: { RECIPIENTS: 60 } },
  })
  const told = (time: number) => {
    app.db.run('DELETE FROM notifications WHERE userID = ?', ben)
    vi.useFakeTimers({ toFake: ['Date'], now: time * 1000 })
    ringAlarms(app.db)
    vi.useRealTimers()
    return app.db
      .all<{ action: string }>('SELECT action FROM notifications WHERE userID = ?', ben)
      .map(({ action }) => action)
  }
  const soon = deadline - 1800
  // A server that has just started may be behind itself.
  expect([told(deadline + 30 * day), told(deadline - day), told(soon)]).toEqual([['due'], [], []])
  runForLong()
  expect([told(deadline - day), told(soon), told(soon)]).toEqual([[], ['deadline'], []])
})
