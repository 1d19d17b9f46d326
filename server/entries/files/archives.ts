import type { FastifyInstance, FastifyReply } from 'fastify'
import { existsSync } from 'node:fs'
import { open } from 'node:fs/promises'
import { join } from 'node:path'
import type { PassThrough, Readable } from 'node:stream'
import { finished } from 'node:stream/promises'
import { ZipFile } from 'yazl'
import { hashOf, randomHex } from '../../core/accounts/secrets.ts'
import { worksSomewhere, type Session } from '../../core/accounts/sessions.ts'
import type { Database } from '../../core/data/database.ts'
import { qrPicture } from '../../core/paper/qrPicture.ts'
import { Refusal } from '../../core/refusal.ts'
import { fewAnswers } from '../../core/requests/takeTurns.ts'
import { minute, unixNow } from '../../core/time/time.ts'
import type { AttachmentRow } from './attachments.ts'
import { mayOpenFile } from './fileAccess.ts'
import { filesDir } from './storedFile.ts'

const lifetime = 10 * minute

/** A QR code that is drawn when it is packed. */
export interface PackedCode {
  title: string
  code: string
}

/** Gives the id under which the archive can be fetched for a while. */
export function keepArchive(db: Database, { userID }: Session, contents: number[] | PackedCode[]): string {
  const requestID = randomHex()
  db.run('DELETE FROM archives WHERE createTime < ?', unixNow() - lifetime)
  db.run(
    'INSERT INTO archives (hash, userID, attachments, createTime) VALUES (?, ?, ?, ?)',
    hashOf(requestID),
    userID,
    JSON.stringify(contents),
    unixNow(),
  )
  return requestID
}

/** An archive of these attachments; nothing when there is nothing to pack. */
export function requestArchive({ db, settings }: FastifyInstance, session: Session, IDs: number[]): string | undefined {
  const files = db
    .all<AttachmentRow>(
      'SELECT * FROM attachments WHERE file IS NOT NULL AND ID IN (SELECT value FROM json_each(?))',
      JSON.stringify(IDs),
    )
    .filter(file => mayOpenFile(db, session, file) && existsSync(join(filesDir(settings.dataDir), file.file!)))
  if (!files.length) return undefined
  return keepArchive(
    db,
    session,
    files.map(file => file.ID),
  )
}

/** Whoever fetches many at once has them one after the other. */
const turn = fewAnswers(2)

/** Packs while it sends: no archive lies on the disk, or in memory. */
export async function openArchive(app: FastifyInstance, reply: FastifyReply, requestID: string): Promise<Readable> {
  const { db, settings } = app
  const archive = db.get<{ userID: number; attachments: string }>(
    `SELECT userID, attachments FROM archives JOIN users ON users.ID = userID
     WHERE hash = ? AND createTime >= ? AND ${worksSomewhere}`,
    hashOf(requestID),
    unixNow() - lifetime,
  )
  if (!archive) throw new Refusal(404, 'This archive no longer exists. Please ask for it again.')
  await turn(reply, archive.userID)
  const contents: number[] | PackedCode[] = JSON.parse(archive.attachments)
  const zip = new ZipFile()
  const output = zip.outputStream as PassThrough
  zip.on('error', error => output.destroy(error as Error))
  const packing = isCodes(contents)
    ? packCodes(zip, contents)
    : pack(zip, output, filesDir(settings.dataDir), filesOf(db, archive.attachments))
  packing.catch(error => output.destroy(error))
  return output
}

const isCodes = (contents: number[] | PackedCode[]): contents is PackedCode[] => typeof contents[0] === 'object'

async function packCodes(zip: ZipFile, codes: PackedCode[]) {
  const taken = new Set<string>()
  for (const { title, code } of codes) {
    zip.addBuffer(await qrPicture(code), freeName(taken, `${title}.png`), { compress: false })
  }
  zip.end()
}

const filesOf = (db: Database, IDs: string) =>
  db.all<PackedFile>(
    'SELECT title, file, createTime FROM attachments WHERE ID IN (SELECT value FROM json_each(?)) ORDER BY ID',
    IDs,
  )

interface PackedFile {
  title: string
  file: string
  createTime: number
}

/** Files can be deleted while others are sent: one that is open by then comes whole, the next ones are left out. */
async function pack(zip: ZipFile, output: PassThrough, folder: string, files: PackedFile[]) {
  const taken = new Set<string>()
  for (const { title, file, createTime } of files) {
    const handle = await open(join(folder, file)).catch(() => undefined)
    if (!handle) continue
    const content = handle.createReadStream()
    // Whoever gives up the download leaves the file open otherwise.
    const close = () => void content.destroy()
    output.once('close', close)
    if (output.destroyed) close()
    zip.addReadStream(content, freeName(taken, title), {
      mtime: new Date(createTime * 1000),
      // Photos and videos are packed already.
      compress: !/\.(jpe?g|png|mp4|webp|zip|pdf)$/.test(file),
    })
    await finished(content)
    output.off('close', close)
  }
  zip.end()
}

/** What no system takes in a file's name, and what would lead out of the folder. */
const packedName = (title: string) => title.replace(/[\\/:*?"<>|\p{Cc}]/gu, '_').replace(/^\.+/, '') || 'file'

/** The second file of a name gets a number. */
function freeName(taken: Set<string>, title: string): string {
  const wanted = packedName(title)
  const [, name = '', extension = ''] = /^(.*?)(\.[^.]*)?$/s.exec(wanted) ?? []
  let free = wanted
  for (let number = 2; taken.has(free.toLowerCase()); number++) free = `${name} (${number})${extension}`
  taken.add(free.toLowerCase())
  return free
}
