import { once } from 'node:events'
import { createServer, type AddressInfo } from 'node:net'
import { createInterface } from 'node:readline'
import { onTestFinished } from 'vitest'

/**
 * Starts a minimal SMTP server. It sends these greetings and these responses to recipients, and then accepts
 * everything. Mails to "nobody" end the connection.
 */
export async function openMailServer({ greetings = [] as string[], answers = [] as string[] }) {
  const mails: string[] = []
  const server = createServer(async socket => {
    const send = (line: string) => socket.write(`${line}\r\n`)
    socket.on('error', () => {})
    send(greetings.shift() ?? '220 mail.example')
    /** The lines of the mail that is being received. */
    let mail: string[] | undefined
    for await (const line of createInterface(socket)) {
      if (mail && line === '.') {
        mails.push(mail.join('\n'))
        mail = undefined
        send('250 Taken')
      } else if (mail) {
        mail.push(line)
      } else if (line === 'DATA') {
        mail = []
        send('354 Go on')
      } else if (line.includes('<nobody@')) {
        socket.destroy()
      } else if (line.startsWith('RCPT')) {
        send(answers.shift() || '250 Fine')
      } else {
        send('250 Fine')
      }
    }
  })
  onTestFinished(() => void server.close())
  await once(server.listen(0, '127.0.0.1'), 'listening')
  return { mails, smtpUrl: `smtp://127.0.0.1:${(server.address() as AddressInfo).port}` }
}
