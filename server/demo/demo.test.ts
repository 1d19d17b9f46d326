import { expect, test } from 'vitest'
import { createApp } from '../app.ts'
import { temporaryFolder } from '../fixture.ts'
import { readSettings } from '../settings.ts'
import { prepareDemo } from './index.ts'

test('fills an empty folder once, and takes a new password at any start', async () => {
  const dataDir = temporaryFolder()
  const start = async (DEMO: string, DEMO_PASSWORD?: string) => {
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

  const first = await start('large', 'the first one')
  expect(first.count).toEqual({ people: 5000, quorls: 60 })
  expect(first.words).toContain('the first one')
  await first.app.close()

  const second = await start('small')
  expect(second.count).toEqual(first.count)
  expect(second.words).toContain('DEMO_PASSWORD')
  expect(await second.signIn('admin', 'the first one')).toBe(true)
  await second.app.close()

  const third = await start('small', 'the second one')
  expect(await third.signIn('admin', 'the first one')).toBe(false)
  expect(await third.signIn('technician', 'the second one')).toBe(true)
  await third.app.close()
})
