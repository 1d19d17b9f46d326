import { once } from 'node:events'
import { readdirSync } from 'node:fs'
import { createServer, type AddressInfo } from 'node:net'
import { join } from 'node:path'
import { createInterface } from 'node:readline'
import { expect, onTestFinished, test, vi } from 'vitest'
import { openHotel } from '../../testing/fixture.ts'

/**
 * Speaks as much SMTP as one mail needs: at first it is away, then it refuses, then it takes what comes. At mails to
 * "nobody" it breaks off.
 */
async function openMailServer() {
  const mails: string[] = []
  const greetings = ['421 Away', '421 Away']
  const answers = ['450 Later']
  const server = createServer(async socket => {
    const say = (line: string) => socket.write(`${line}\r\n`)
    socket.on('error', () => {})
    say(greetings.shift() ?? '220 mail.example')
    let mail: string[] | undefined
    for await (const line of createInterface(socket)) {
      if (mail && line === '.') {
        mails.push(mail.join('\n'))
        mail = undefined
        say('250 Taken')
      } else if (mail) mail.push(line)
      else if (line === 'DATA') {
        mail = []
        say('354 Go on')
      } else if (line.includes('<nobody@')) socket.destroy()
      else say((line.startsWith('RCPT') && answers.shift()) || '250 Fine')
    }
  })
  onTestFinished(() => void server.close())
  await once(server.listen(0, '127.0.0.1'), 'listening')
  return { mails, smtpUrl: `smtp://127.0.0.1:${(server.address() as AddressInfo).port}` }
}

test('a mail waits until the mail server takes it', async () => {
  vi.useFakeTimers({ toFake: ['setInterval', 'Date'] })
  onTestFinished(() => void vi.useRealTimers())
  const { mails, smtpUrl } = await openMailServer()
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
