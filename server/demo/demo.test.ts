import { expect, onTestFinished, test, vi } from 'vitest'
import { createApp } from '../app.ts'
import { temporaryFolder } from '../testing/fixture.ts'
import { readSettings } from '../settings.ts'
import { fillManyTasks } from './fillManyTasks.ts'
import { largeChain } from './hotels.ts'
import { prepareDemo } from './index.ts'

function openFolder() {
  const dataDir = temporaryFolder()
  return async (DEMO: string, DEMO_PASSWORD?: string) => {
    const settings = readSettings({ DATA_DIR: dataDir, DEMO, DEMO_PASSWORD })
    const app = await createApp(settings)
    const words = await prepareDemo(app.db, settings)
    const count = app.db.get<{ people: number; quorls: number }>(
      'SELECT (SELECT count(*) FROM users) AS people, (SELECT count(*) FROM quorls) AS quorls',
    )
    const signIn = async (username: string, password: string) => {
      const answer = await app.inject({ method: 'POST', url: '/user/json-login', payload: { username, password } })
      return answer.json().success
    }
    return { app, words, count, signIn }
  }
}

test('fills an empty folder once, and accepts a new password at every start', async () => {
  // Right after midnight, hardly anything can have happened yet.
  vi.setSystemTime(new Date().setHours(24, 0, 30))
  onTestFinished(() => void vi.useRealTimers())
  const start = openFolder()
  const first = await start('small', 'the first one')
  expect(first.count?.quorls).toBe(3)
  expect(first.words).toContain('the first one')
  await first.app.close()

  const second = await start('large')
  expect(second.count).toEqual(first.count)
  expect(second.words).toContain('DEMO_PASSWORD')
  expect(await second.signIn('admin', 'the first one')).toBe(true)
  await second.app.close()

  const third = await start('small', 'the second one')
  expect(await third.signIn('admin', 'the first one')).toBe(false)
  expect(await third.signIn('technician', 'the second one')).toBe(true)
  await third.app.close()
})

test('provides a large chain for benchmarks, and has activities in the order of time', async () => {
  const chain = largeChain(5000)
  expect([chain.length, chain.reduce((sum, { staff }) => sum + staff, 0)]).toEqual([60, 5000])

  const { app } = await openFolder()('small')
  for (const table of ['activities', 'notifications']) {
    const late = app.db.get(
      `SELECT * FROM (SELECT timestamp, lag(timestamp) OVER (ORDER BY ID) AS before FROM ${table}) WHERE timestamp < before`,
    )
    expect(late, table).toBeUndefined()
  }
  // The texts fit the rooms, and each cleaned room has a completed checklist.
  const closed = app.db.all<{ name: string }>(
    "SELECT name FROM workUnits WHERE quorlID = 1 AND housekeepingStatus = 'out_of_order'",
  )
  expect(closed.map(({ name }) => name)).toContain('606')
  const unticked = app.db.get(
    `SELECT works.ID FROM works JOIN workEntries AS entries ON workID = works.ID
     WHERE status = 'done' AND checklistID IS NOT NULL AND NOT EXISTS (
       SELECT 1 FROM questResponses WHERE kind = 'workGroup' AND entryID = works.ID AND dayID = entries.ID)`,
  )
  expect(unticked).toBeUndefined()
  // Users can crop their portrait in the profile, so its original file must exist.
  const flat = app.db.get(
    `SELECT ID FROM users
     WHERE image IS NOT NULL AND ID NOT IN (SELECT entryID FROM attachmentPools WHERE kind = 'person')`,
  )
  expect(flat).toBeUndefined()
  app.db.transaction(() => fillManyTasks(app.db, 500))
  const lost = () =>
    app.db.get(
      "SELECT ID FROM tasks WHERE list != 'template' AND ID NOT IN (SELECT entryID FROM searchPlaces WHERE kind = 'task')",
    )
  await expect.poll(lost, { timeout: 60_000 }).toBeUndefined()
  await app.close()
})
