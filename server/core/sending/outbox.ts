import type { FastifyInstance } from 'fastify'
import { createTransport, type NodemailerError } from 'nodemailer'
import { randomUUID } from 'node:crypto'
import { existsSync, readdirSync, rmSync } from 'node:fs'
import { readdir, readFile, rename, rm, writeFile } from 'node:fs/promises'
import { join } from 'node:path'
import type { Database } from '../data/database.ts'
import { syncToDisk } from '../data/syncToDisk.ts'
import { everyMinute } from '../time/everyMinute.ts'
import { secondsPerDay, secondsPerMinute, unixNow } from '../time/time.ts'
import { writeMailFile, type Mail, type SendMail } from './mail.ts'

interface QueuedMail extends Mail {
  /**
   * The `Message-ID` header. It is the same for each attempt, so that the recipient's mail program recognises
   * duplicates.
   */
  messageId: string
  createTime: number
}

/** How long a rejected mail is retried, in seconds. */
const maxRetrySeconds = 3 * secondsPerDay

const isRefused = ({ code = '' }: NodemailerError) => ['EENVELOPE', 'EMESSAGE'].includes(code)

/** Whether the recipient's address is invalid or was rejected by the mail server, so that a retry makes no sense. */
function isPermanent({ command, responseCode = 0, rejected }: NodemailerError): boolean {
  // Invalid addresses aren't sent to the mail server.
  if (command === 'API') return Boolean(rejected?.length)
  return command === 'RCPT TO' && responseCode >= 500
}

const pathsOf = ({ settings }: FastifyInstance, key: string) => ({
  waiting: join(settings.dataDir, 'outbox', `${key}.json`),
  refused: join(settings.dataDir, 'mail', `${key}.eml`),
})

/** Finds a mail that the mail server hasn't accepted: it is either waiting for a retry, or was rejected for good. */
export function undeliveredMail(app: FastifyInstance, key: string): 'waiting' | 'refused' | undefined {
  if (!app.settings.smtpUrl) return undefined
  const { waiting, refused } = pathsOf(app, key)
  if (existsSync(waiting)) return 'waiting'
  return existsSync(refused) ? 'refused' : undefined
}

/** Deletes a mail that hasn't been sent, since it is no longer needed. */
export function cancelMail(app: FastifyInstance, key: string) {
  for (const path of Object.values(pathsOf(app, key))) rmSync(path, { force: true })
}

/** Databases of the servers that couldn't reach their mail server at the last attempt. */
const unreachableServers = new WeakSet<Database>()
export const isMailServerUnreachable = (db: Database) => unreachableServers.has(db)

/** Stores mails in a folder until the mail server has accepted them, so that they survive a restart. */
export function createOutbox(app: FastifyInstance, url: string): SendMail {
  const { dataDir, mailFrom: from } = app.settings
  const folder = join(dataDir, 'outbox')
  // Delete incomplete files of a server that was killed while writing them. Their callers never got a confirmation.
  for (const name of readdirSync(folder)) if (name.endsWith('.part')) rmSync(join(folder, name))
  const transport = createTransport({ url, connectionTimeout: 10_000, greetingTimeout: 10_000, socketTimeout: 30_000 })
  /** When a failed mail is retried next, in unix seconds. */
  const nextAttempts = new Map<string, number>()

  /**
   * The mails that were sent since the server started. A caller that was interrupted before it recorded that a mail was
   * sent passes this mail again.
   */
  const sent = new Set<string>()

  async function send(name: string) {
    // The mail was deleted in the meantime.
    if (!existsSync(join(folder, name))) return
    const content = await readFile(join(folder, name), 'utf8')
    const { createTime, ...mail }: QueuedMail = JSON.parse(content)
    try {
      await transport.sendMail({ from, ...mail })
      sent.add(name)
    } catch (err) {
      // If the mail server still responds, only this mail is affected. If not, `verify()` throws, and all mails wait.
      if (!isRefused(err as NodemailerError)) await transport.verify()
      const age = unixNow() - createTime
      // Retry after as much time as the mail is old, so that retries become less frequent.
      nextAttempts.set(name, unixNow() + Math.max(secondsPerMinute, age))
      app.log.error({ err }, 'The mail server did not accept a mail')
      if (age < maxRetrySeconds && !isPermanent(err as NodemailerError)) return
      const key = name.replace(/\.json$/, '')
      const path = await writeMailFile(app, mail, key)
      app.log.error(`This mail is not retried any more. It is stored in ${path}`)
    }
    // The mail was sent, or is given up.
    nextAttempts.delete(name)
    await rm(join(folder, name), { force: true })
  }

  /** Sort key of a queued mail. Failed mails come last, and reports after mails that users wait for. */
  const sortKey = (name: string) => `${Number(nextAttempts.has(name))} ${name}`

  async function findNextMail(): Promise<string | undefined> {
    let nextMail: string | undefined
    for (const name of await readdir(folder)) {
      const isDue = name.endsWith('.json') && (nextAttempts.get(name) ?? 0) <= unixNow()
      if (!isDue) continue
      if (nextMail === undefined || sortKey(name) < sortKey(nextMail)) nextMail = name
    }
    return nextMail
  }

  async function sendDue() {
    try {
      // Choose the next mail only when the previous one was sent: a password link must not wait for a thousand reports.
      let name = await findNextMail()
      while (name) {
        await send(name)
        name = await findNextMail()
      }
      unreachableServers.delete(app.db)
    } catch (err) {
      unreachableServers.add(app.db)
      app.log.error(
        { err },
        `The mail server can't be reached. Mails are stored in ${folder}, and tried again every minute`,
      )
    }
  }

  let queue = Promise.resolve()
  const startSending = () => void (queue = queue.then(sendDue))
  everyMinute(app, 'Sending mails', startSending)

  return async (mail, key) => {
    const name = `${key ?? `${Date.now()} ${randomUUID()}`}.json`
    if (sent.has(name)) return
    const queuedMail: QueuedMail = {
      ...mail,
      messageId: `<${key ?? randomUUID()}@${from.split('@')[1]}>`,
      createTime: unixNow(),
    }
    // Only a complete file gets its final name, so that a half-written mail is never sent.
    const incompleteFile = join(folder, `${name}.part`)
    await writeFile(incompleteFile, JSON.stringify(queuedMail), { flush: true })
    await rename(incompleteFile, join(folder, name))
    await syncToDisk(folder)
    startSending()
  }
}
