import type { FastifyInstance } from 'fastify'
import { createTransport } from 'nodemailer'
import { randomUUID } from 'node:crypto'
import { readdir, rm, stat, writeFile } from 'node:fs/promises'
import { join } from 'node:path'
import { everyMinute } from '../time/everyMinute.ts'
import { secondsPerDay, unixNow } from '../time/time.ts'

export interface Mail {
  to: string
  subject: string
  text: string
  /** The same text as HTML. */
  html?: string
  attachments?: {
    filename: string
    contentType: string
    content: string
    encoding: 'base64'
    /** Content ID, by which the HTML shows the attachment as a picture: "cid:…". */
    cid?: string
  }[]
}

/**
 * Sends a mail. Resolves once it is stored safely, which may be before it is sent. After an interruption, callers can
 * pass the same mail again with the same key: it is sent only once.
 */
export type SendMail = (mail: Mail, key?: string) => Promise<unknown>

const encoded = (text: string) => Buffer.from(text).toString('base64')

/** Writes the mail to an EML file, which any mail program opens, and returns its path. */
export async function writeMailFile({ settings }: FastifyInstance, mail: Mail, key?: string): Promise<string> {
  const id = key ?? randomUUID()
  const isPlain = !mail.html && !mail.attachments?.length
  const content = isPlain ? plainMail(settings.mailFrom, id, mail) : await composedMail(settings.mailFrom, mail)
  const name = key ?? `${new Date().toISOString().replaceAll(':', '-')} ${id}`
  const path = join(settings.dataDir, 'mail', `${name}.eml`)
  await writeFile(path, content, { flush: true })
  return path
}

/** Deletes stored mails after a year. */
export function deleteOldMails(app: FastifyInstance) {
  const folder = join(app.settings.dataDir, 'mail')
  let nextRun = 0
  async function clear() {
    for (const name of await readdir(folder)) {
      const { mtimeMs } = await stat(join(folder, name))
      if (mtimeMs / 1000 < unixNow() - 365 * secondsPerDay) await rm(join(folder, name), { force: true })
    }
  }
  everyMinute(app, 'Clearing old mails', () => {
    if (unixNow() < nextRun) return
    nextRun = unixNow() + secondsPerDay
    clear().catch(err => app.log.error({ err }, 'Deleting old mails failed'))
  })
}

async function composedMail(from: string, mail: Mail): Promise<Buffer> {
  const transport = createTransport({ streamTransport: true, buffer: true })
  // Without an envelope, this would throw if the recipient's address is invalid.
  const { message } = await transport.sendMail({ envelope: { from, to: from }, from, ...mail })
  return message as Buffer
}

/** Formats a mail without encoding its text, so that the file is readable in any editor. */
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
