import type { InjectOptions } from 'fastify'
import { mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { Writable } from 'node:stream'
import { setImmediate } from 'node:timers/promises'
import { onTestFinished, vi } from 'vitest'
import { createApp } from '../app.ts'
import { hashPassword } from '../core/accounts/passwords.ts'
import { createSession, xsrfToken } from '../core/accounts/sessions.ts'
import { grantAccess, memberRights } from '../core/org/memberRights.ts'
import { secondsPerDay } from '../core/time/time.ts'
import type { Settings } from '../settings.ts'
import { checkRequestsAfterTest } from './checkRequestsAfterTest.ts'

/** Uses a low hash cost, since nobody attacks these passwords. */
const passwordHash = await hashPassword('right password', { N: 2, r: 1, p: 1 })

/**
 * SQL for the hotels Seaview (1) and Park (2) with their users. Ann administers Seaview and works in both; Ben works in
 * Seaview, Cem in Park. Dora works in Seaview and signs on through the identity provider.
 */
const peopleSql = `
  INSERT INTO quorls (ID, name, language, mainColor, timezone, domain, edition, createTime, lastChange) VALUES
    (1, 'Seaview', 'en_US.utf8.stavora', '0b6b62', 'Europe/London', NULL, '', 1, 1),
    (2, 'Park', 'de_DE.utf8.stavora', '7a2e3a', 'Europe/Berlin', 'park.example', 'salvora', 1, 1);
  INSERT INTO users (ID, login, name, givenName, surName, email, signsOn, homequorlID, lastChange) VALUES
    (1, 'ann', 'Ann Lee', 'Ann', 'Lee', 'ann@hotel.example', 0, 1, 1),
    (2, 'ben', 'Ben Bo', 'Ben', 'Bo', NULL, 0, 1, 1),
    (3, 'cem', 'Cem Ay', 'Cem', 'Ay', NULL, 0, 2, 1),
    (4, 'dora', 'Dora Fox', 'Dora', 'Fox', NULL, 1, 1, 1);
  INSERT INTO memberships (quorlID, userID) VALUES (1, 1), (2, 1), (1, 2), (2, 3), (1, 4);
  INSERT INTO groups (ID, quorlID, name, isPublic) VALUES (1, 1, 'Admin', 0), (2, 2, 'Admin', 0), (3, 1, 'Kitchen', 1);
  INSERT INTO groupMembers (groupID, userID) VALUES (1, 1), (2, 3), (3, 2);
`

export function temporaryFolder(): string {
  const folder = mkdtempSync(join(tmpdir(), 'hotel-'))
  onTestFinished(() => rmSync(folder, { recursive: true, force: true }))
  return folder
}

/**
 * Simulates a server that has been running for a day. Right after its start, it doesn't rely on the clock of the
 * machine.
 */
export function simulateLongUptime() {
  const uptime = vi.spyOn(process, 'uptime').mockReturnValue(secondsPerDay)
  onTestFinished(() => uptime.mockRestore())
}

/** Starts a server with a few users and a temporary data folder. It is closed after the test. */
export async function openHotel(settings: Partial<Settings> = {}) {
  const dataDir = temporaryFolder()
  const loginDelays: number[] = []
  const log: string[] = []
  const timerCreation = vi.spyOn(globalThis, 'setInterval')
  const app = await createApp(
    {
      port: 0,
      host: '127.0.0.1',
      dataDir,
      clientDir: join(dataDir, 'dist'),
      demo: 'none',
      logLevel: 'silent',
      uploadLimit: 1_000_000,
      mailFrom: 'no-reply@localhost',
      ...settings,
    },
    {
      wait: async pause => loginDelays.push(pause),
      rendersReportsHere: true,
      logStream: new Writable({
        write(line, _encoding, done) {
          log.push(String(line))
          done()
        },
      }),
    },
  )
  const jobTimers = timerCreation.mock.results.map(({ value }) => value as NodeJS.Timeout)
  timerCreation.mockRestore()
  onTestFinished(() => app.close())
  // Wait for the jobs that run at the start of the server, so that they don't process the test data.
  await setImmediate()
  for (const statement of peopleSql.split(';\n')) if (statement.trim()) app.db.run(statement)
  app.db.run('UPDATE users SET password = ?', passwordHash)
  for (const quorlID of [1, 2]) grantAccess(app.db, quorlID, null, memberRights)
  checkRequestsAfterTest(app, jobTimers)

  return {
    app,
    dataDir,
    /** The delay of each login attempt, in milliseconds. */
    loginDelays,
    log,
    /** Signs this user in, and returns the headers of the new session. */
    enter(userID: number, deviceID = '') {
      const sessionID = createSession(app.db, userID, { deviceID, appOS: '', webAppVersion: '' })
      return { 'x-si': sessionID, 'x-xsrf-token': xsrfToken(sessionID) }
    },
    get: (url: string, headers: InjectOptions['headers'] = {}) => app.inject({ url, headers }),
    post: (url: string, payload: object, headers: InjectOptions['headers'] = {}, remoteAddress = '127.0.0.1') =>
      app.inject({ method: 'POST', url, payload, headers, remoteAddress }),
  }
}

export type Hotel = Awaited<ReturnType<typeof openHotel>>
