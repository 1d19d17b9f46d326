import type { FastifyInstance } from 'fastify'
import { createTransport, type NodemailerError } from 'nodemailer'
import { randomUUID } from 'node:crypto'
import { existsSync, readdirSync, rmSync } from 'node:fs'
import { readdir, readFile, rename, rm, writeFile } from 'node:fs/promises'
import { join } from 'node:path'
import type { Database } from '../data/database.ts'
import { writeThrough } from '../data/writeThrough.ts'
import { everyMinute } from '../time/everyMinute.ts'
import { day, minute, unixNow } from '../time/time.ts'
import { fileMail, type Mail, type SendMail } from './mail.ts'

interface WaitingMail extends Mail {
  /** The same at every attempt: should one have arrived after all, the recipient's program knows the next. */
  messageId: string
  createTime: number
}

/** So long a mail is tried again that the mail server refuses. */
const patience = 3 * day

const isRefused = ({ code = '' }: NodemailerError) => ['EENVELOPE', 'EMESSAGE'].includes(code)

/** There is no such address, now or later. */
const isForGood = ({ command, responseCode = 0 }: NodemailerError) => command === 'RCPT TO' && responseCode >= 500

const placesOf = ({ settings }: FastifyInstance, key: string) => ({
  waiting: join(settings.dataDir, 'outbox', `${key}.json`),
  refused: join(settings.dataDir, 'mail', `${key}.eml`),
})

/** Where a mail is that the mail server hasn't taken, by its key: it is asked again, or has refused it. */
export function missedMail(app: FastifyInstance, key: string): 'waiting' | 'refused' | undefined {
  if (!app.settings.smtpUrl) return undefined
  const { waiting, refused } = placesOf(app, key)
  return existsSync(waiting) ? 'waiting' : existsSync(refused) ? 'refused' : undefined
}

/** Nobody wants this mail any more. */
export function takeBackMail(app: FastifyInstance, key: string) {
  for (const path of Object.values(placesOf(app, key))) rmSync(path, { force: true })
}

/** By their database: servers that couldn't reach their mail server when they last tried. */
const cutOff = new WeakSet<Database>()
export const isCutOff = (db: Database) => cutOff.has(db)

/** Keeps mails in a folder until the mail server has taken them, also when this server stops meanwhile. */
export function createOutbox(app: FastifyInstance, url: string): SendMail {
  const { dataDir, mailFrom: from } = app.settings
  const folder = join(dataDir, 'outbox')
  // A server that was killed while it wrote them has promised them to nobody.
  for (const name of readdirSync(folder)) if (name.endsWith('.part')) rmSync(join(folder, name))
  const transport = createTransport({ url, connectionTimeout: 10_000, greetingTimeout: 10_000, socketTimeout: 30_000 })
  /** When a mail that didn't get through has its next turn. */
  const nextTurns = new Map<string, number>()

  /** What has left since the start: whoever was killed before she noted that hands it over again now. */
  const left = new Set<string>()

  async function send(name: string) {
    // It was taken back.
    if (!existsSync(join(folder, name))) return
    const content = await readFile(join(folder, name), 'utf8')
    const { createTime, ...mail }: WaitingMail = JSON.parse(content)
    try {
      await transport.sendMail({ from, ...mail })
      left.add(name)
    } catch (err) {
      // A server that still answers has broken off at this mail. One that is away fails here, and every mail waits.
      if (!isRefused(err as NodemailerError)) await transport.verify()
      const age = unixNow() - createTime
      // Each pause is as long as the mail is old.
      nextTurns.set(name, unixNow() + Math.max(minute, age))
      app.log.error({ err }, 'The mail server doesn’t take a mail')
      if (age < patience && !isForGood(err as NodemailerError)) return
      app.log.error(`It is given up, and lies in ${await fileMail(app, mail, name.replace(/\.json$/, ''))}`)
    }
    nextTurns.delete(name)
    await rm(join(folder, name), { force: true })
  }

  /** What failed before comes last, and reports after what people wait for. */
  const order = (name: string) => `${Number(nextTurns.has(name))} ${name}`

  async function nextMail(): Promise<string | undefined> {
    const names = (await readdir(folder)).filter(
      name => name.endsWith('.json') && (nextTurns.get(name) ?? 0) <= unixNow(),
    )
    return names.length ? names.reduce((first, name) => (order(name) < order(first) ? name : first)) : undefined
  }

  async function sendDue() {
    try {
      // Somebody who wants a new password doesn't wait for a thousand reports.
      for (let name; (name = await nextMail());) await send(name)
      cutOff.delete(app.db)
    } catch (err) {
      cutOff.add(app.db)
      app.log.error({ err }, `Mails wait in ${folder}, and are tried again every minute`)
    }
  }

  let round = Promise.resolve()
  const startRound = () => void (round = round.then(sendDue))
  everyMinute(app, 'Sending mails', startRound)

  return async (mail, key) => {
    const name = `${key ?? `${Date.now()} ${randomUUID()}`}.json`
    if (left.has(name)) return
    const waiting: WaitingMail = {
      ...mail,
      messageId: `<${key ?? randomUUID()}@${from.split('@')[1]}>`,
      createTime: unixNow(),
    }
    const part = join(folder, `${name}.part`)
    await writeFile(part, JSON.stringify(waiting), { flush: true })
    await rename(part, join(folder, name))
    await writeThrough(folder)
    startRound()
  }
}
