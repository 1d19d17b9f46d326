import type { FastifyRequest } from 'fastify'
import { join } from 'node:path'
import type { Readable } from 'node:stream'
import { ZipFile } from 'yazl'
import type { Database } from '../../core/database.ts'
import { Refusal } from '../../core/refusal.ts'
import { hashOf, randomHex } from '../../core/secrets.ts'
import type { Session } from '../../core/sessions.ts'
import { minute, unixNow } from '../../core/time.ts'
import type { AttachmentRow } from './attachments.ts'
import { mayOpenFile } from './fileAccess.ts'
import { filesDir } from './storedFile.ts'

const lifetime = 10 * minute

/** Gives the id under which the archive can be fetched for a while; nothing when there is nothing to pack. */
export function requestArchive(db: Database, session: Session, IDs: number[]): string | undefined {
  const files = db
    .all<AttachmentRow>(
      'SELECT * FROM attachments WHERE file IS NOT NULL AND ID IN (SELECT value FROM json_each(?))',
      JSON.stringify(IDs),
    )
    .filter(file => mayOpenFile(db, session, file))
  if (!files.length) return undefined
  const requestID = randomHex()
  db.run('DELETE FROM archives WHERE createTime < ?', unixNow() - lifetime)
  db.run(
    'INSERT INTO archives (hash, userID, attachments, createTime) VALUES (?, ?, ?, ?)',
    hashOf(requestID),
    session.userID,
    JSON.stringify(files.map(file => file.ID)),
    unixNow(),
  )
  return requestID
}

/** Packs while it sends: no archive lies on the disk, or in memory. */
export function openArchive({ server: { db, settings } }: FastifyRequest, requestID: string): Readable {
  const archive = db.get<{ attachments: string }>(
    'SELECT attachments FROM archives WHERE hash = ? AND createTime >= ?',
    hashOf(requestID),
    unixNow() - lifetime,
  )
  if (!archive) throw new Refusal(404, 'This archive is no longer there. Please ask for it once more.')
  const files = db.all<{ title: string; file: string; createTime: number }>(
    'SELECT title, file, createTime FROM attachments WHERE ID IN (SELECT value FROM json_each(?)) ORDER BY ID',
    archive.attachments,
  )
  const zip = new ZipFile()
  const taken = new Set<string>()
  for (const { title, file, createTime } of files) {
    zip.addFile(join(filesDir(settings.dataDir), file), freeName(taken, title), {
      mtime: new Date(createTime * 1000),
      // Photos and videos are packed already.
      compress: !/\.(jpe?g|png|mp4|webp|zip|pdf)$/.test(file),
    })
  }
  zip.end()
  return zip.outputStream as Readable
}

/** The second file of a name gets a number. */
export function freeName(taken: Set<string>, title: string): string {
  const [, name = '', extension = ''] = /^(.*?)(\.[^.]*)?$/s.exec(title) ?? []
  let free = title
  for (let number = 2; taken.has(free.toLowerCase()); number++) free = `${name} (${number})${extension}`
  taken.add(free.toLowerCase())
  return free
}
