import type { FastifyInstance } from 'fastify'
import { randomUUID } from 'node:crypto'
import { writeFile } from 'node:fs/promises'
import { join } from 'node:path'

export interface Mail {
  to: string
  subject: string
  text: string
}

/** Comes back when the mail is safe: it may still be on its way. */
export type SendMail = (mail: Mail) => Promise<unknown>

const encoded = (text: string) => Buffer.from(text).toString('base64')

/** Lays a mail down as a file that any mail program opens. Gives its path. */
export async function fileMail({ settings }: FastifyInstance, { to, subject, text }: Mail): Promise<string> {
  const id = randomUUID()
  const lines = [
    `From: ${settings.mailFrom}`,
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
  ]
  const path = join(settings.dataDir, 'mail', `${new Date().toISOString().replaceAll(':', '-')} ${id}.eml`)
  await writeFile(path, lines.join('\r\n'), { flush: true })
  return path
}
