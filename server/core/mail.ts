import { randomUUID } from 'node:crypto'
import { mkdir, writeFile } from 'node:fs/promises'
import { join } from 'node:path'

export interface Mail {
  to: string
  subject: string
  text: string
}

const encoded = (text: string) => Buffer.from(text).toString('base64')

/** There is no mail server: each mail is a file that any mail program opens. */
export async function sendMail(dataDir: string, { to, subject, text }: Mail) {
  const id = randomUUID()
  const lines = [
    'From: no-reply@localhost',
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
  const folder = join(dataDir, 'mail')
  await mkdir(folder, { recursive: true })
  await writeFile(join(folder, `${new Date().toISOString().replaceAll(':', '-')} ${id}.eml`), lines.join('\r\n'))
}
