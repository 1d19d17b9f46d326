import type { FastifyInstance } from 'fastify'
import { createTransport } from 'nodemailer'
import { randomUUID } from 'node:crypto'
import { readdir, rm, stat, writeFile } from 'node:fs/promises'
import { join } from 'node:path'
import { everyMinute } from '../time/everyMinute.ts'
import { day, unixNow } from '../time/time.ts'

export interface Mail {
  to: string
  subject: string
  text: string
  /** The same for programs that show markup. */
  html?: string
  attachments?: {
    filename: string
    contentType: string
    content: string
    encoding: 'base64'
    /** By which the markup shows it as a picture: "cid:…". */
    cid?: string
  }[]
}

/**
 * Comes back when the mail is safe: it may still be on its way. Whoever doesn't know whether she has handed one over
 * already gives it the same key again, and it leaves once.
 */
export type SendMail = (mail: Mail, key?: string) => Promise<unknown>

const encoded = (text: string) => Buffer.from(text).toString('base64')

/** Lays a mail down as a file that any mail program opens. Gives its path. */
export async function fileMail({ settings }: FastifyInstance, mail: Mail, key?: string): Promise<string> {
  const id = key ?? randomUUID()
  const isPlain = !mail.html && !mail.attachments?.length
  const content = isPlain ? plainMail(settings.mailFrom, id, mail) : await composedMail(settings.mailFrom, mail)
  const name = key ?? `${new Date().toISOString().replaceAll(':', '-')} ${id}`
  const path = join(settings.dataDir, 'mail', `${name}.eml`)
  await writeFile(path, content, { flush: true })
  return path
}

/** Nobody looks any more for a mail that has lain there for a year. */
export function clearMails(app: FastifyInstance) {
  const folder = join(app.settings.dataDir, 'mail')
  let next = 0
  async function clear() {
    for (const name of await readdir(folder)) {
      const { mtimeMs } = await stat(join(folder, name))
      if (mtimeMs / 1000 < unixNow() - 365 * day) await rm(join(folder, name), { force: true })
    }
  }
  everyMinute(app, 'Clearing old mails', () => {
    if (unixNow() < next) return
    next = unixNow() + day
    clear().catch(err => app.log.error({ err }, 'Old mails can’t be cleared'))
  })
}

async function composedMail(from: string, mail: Mail): Promise<Buffer> {
  const { message } = await createTransport({ streamTransport: true, buffer: true }).sendMail({ from, ...mail })
  return message as Buffer
}

/** Whoever opens the file reads it at a glance. */
function plainMail(from: string, id: string, { to, subject, text }: Mail): string {
  return [
    `From: ${from}`,
    `To: ${to.replace(/[\r\n]/g, '')}`,
    `Subject: =?utf-8?B?${encoded(subject)}?=`,
    `Date: ${new Date().toUTCString().replace('GMT', '+0000')}`,
    `Message-ID: <${id}@localhost>`,
    'MIME-Version: 1.0',
    'Content-Type: text/plain; charset=utf-8',
    'Content-Transfer-Encoding: 8bit',
    '',
    ...text.split('\n'),
    '',
  ].join('\r\n')
}
