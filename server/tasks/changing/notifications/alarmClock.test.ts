import { expect, test, vi } from 'vitest'
import { secondsPerDay, unixNow } from '../../../core/time/time.ts'
import { simulateLongUptime } from '../../../testing/fixture.ts'
import { ann, ben, openTaskHotel } from '../../fixture.ts'
import { sendDeadlineReminders } from './alarms.ts'

test('deadline reminders are sent once, and again if the server clock was ahead', async () => {
  const { app, call } = await openTaskHotel()
  const deadline = unixNow() + 2 * secondsPerDay
  await call(ann, 'tasks2/edit', {
    editOptions: { taskID: 0, type: 'TASK' },
    stateOptions: { finishType: 'one' },
    timeOptions: { start: `@${deadline}` },
    basicData: { head: 'Pool', text: '', quorlID: 1, isPublic: 1 },
    recipients: { user: [ben] },
    observers: {},
    notificationOptions: { role: { RECIPIENTS: 60 } },
  })
  const remindersAt = (time: number) => {
    app.db.run('DELETE FROM notifications WHERE userID = ?', ben)
    vi.useFakeTimers({ toFake: ['Date'], now: time * 1000 })
    sendDeadlineReminders(app.db)
    vi.useRealTimers()
    return app.db
      .all<{ action: string }>('SELECT action FROM notifications WHERE userID = ?', ben)
      .map(({ action }) => action)
  }
  const soon = deadline - 1800
  // Right after its start, the clock of the server may be behind, so reminders aren't sent again.
  expect([
    remindersAt(deadline + 30 * secondsPerDay),
    remindersAt(deadline - secondsPerDay),
    remindersAt(soon),
  ]).toEqual([['due'], [], []])
  simulateLongUptime()
  expect([remindersAt(deadline - secondsPerDay), remindersAt(soon), remindersAt(soon)]).toEqual([[], ['deadline'], []])
})
