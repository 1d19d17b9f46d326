import { readdirSync } from 'node:fs'
import { join } from 'node:path'
import { expect, onTestFinished, test, vi } from 'vitest'
import { openHotel } from '../../testing/fixture.ts'
import { openMailServer } from '../../testing/mailServer.ts'

test('a mail is retried until the mail server accepts it', async () => {
  vi.useFakeTimers({ toFake: ['setInterval', 'Date'] })
  onTestFinished(() => void vi.useRealTimers())
  const { mails, smtpUrl } = await openMailServer({ greetings: ['421 Away', '421 Away'], answers: ['450 Later'] })
  const { app, dataDir, log } = await openHotel({ logLevel: 'error', smtpUrl, mailFrom: 'desk@hotel.example' })
  const waiting = () => readdirSync(join(dataDir, 'outbox')).length
  await app.sendMail({ to: 'ann@hotel.example', subject: 'Grüße', text: 'Your name is "ann".\n.\nBye' })
  await vi.waitFor(() => expect(log.join('')).toContain('tried again'))
  await vi.waitFor(() => expect(waiting()).toBe(1))

  vi.advanceTimersByTime(60_000)
  await vi.waitFor(() => expect(log.join('')).toContain('450 Later'))
  expect([waiting(), mails]).toEqual([1, []])

  vi.advanceTimersByTime(120_000)
  await vi.waitFor(() => expect(waiting()).toBe(0))
  expect(mails).toHaveLength(1)
  expect(mails[0]).toMatch(/^From: desk@hotel\.example\nTo: ann@hotel\.example\n/)
  expect(mails[0]).toContain('Your name is "ann".\n..\nBye')

  for (const to of ['nobody@hotel.example', 'ben@hotel.example']) await app.sendMail({ to, subject: 'x', text: 'y' })
  await vi.waitFor(() => expect(mails[1]).toContain('To: ben@hotel.example'))
  await vi.waitFor(() => expect(waiting()).toBe(1))
})

test.each(['without', 'with'])('%s a mail server, a mail to an invalid address is written to a file', async server => {
  const { smtpUrl } = await openMailServer({})
  const { app, dataDir } = await openHotel(server === 'with' ? { smtpUrl } : {})
  await app.sendMail({ to: 'ann@hotel..example', subject: 'x', text: 'y', html: '<p>y</p>' }, 'key')
  await vi.waitFor(() => expect(readdirSync(join(dataDir, 'mail'))).toEqual(['key.eml']))
})
