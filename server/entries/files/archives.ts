import type { FastifyInstance, FastifyReply } from 'fastify'
import { existsSync } from 'node:fs'
import { open } from 'node:fs/promises'
import { join } from 'node:path'
import type { PassThrough, Readable } from 'node:stream'
import { finished } from 'node:stream/promises'
import { ZipFile } from 'yazl'
import { hashOf, randomHex } from '../../core/accounts/secrets.ts'
import { isActiveUserSql, type Session } from '../../core/accounts/sessions.ts'
import type { Database } from '../../core/data/database.ts'
import { qrPicture } from '../../core/documents/qrPicture.ts'
import { HttpError } from '../../core/httpError.ts'
import { createResponseLimit } from '../../core/requests/limitRequests.ts'
import { secondsPerMinute, unixNow } from '../../core/time/time.ts'
import type { AttachmentRow } from './attachments.ts'
import { mayOpenFile } from './fileAccess.ts'
import { filesDir } from './storedFile.ts'

const lifetimeSeconds = 10 * secondsPerMinute

/** A QR code in an archive. It is rendered only while the archive is sent. */
export interface PackedCode {
  title: string
  code: string
}

/** Stores the contents of an archive. Returns the ID by which it can be downloaded until it expires. */
export function storeArchive(db: Database, { userID }: Session, contents: number[] | PackedCode[]): string {
  const requestID = randomHex()
  db.run('DELETE FROM archives WHERE createTime < ?', unixNow() - lifetimeSeconds)
  db.run(
    'INSERT INTO archives (hash, userID, attachments, createTime) VALUES (?, ?, ?, ?)',
    hashOf(requestID),
    userID,
    JSON.stringify(contents),
    unixNow(),
  )
  return requestID
}

/**
 * Prepares an archive of these attachments, and returns the ID to download it. Undefined if there is nothing to
 * download.
 */
export function requestArchive({ db, settings }: FastifyInstance, session: Session, IDs: number[]): string | undefined {
  const requestedFiles = db.all<AttachmentRow>(
    'SELECT * FROM attachments WHERE file IS NOT NULL AND ID IN (SELECT value FROM json_each(?))',
    JSON.stringify(IDs),
  )
  const existsOnDisk = ({ file }: AttachmentRow) => existsSync(join(filesDir(settings.dataDir), file!))
  const files = requestedFiles.filter(file => mayOpenFile(db, session, file) && existsOnDisk(file))
  if (!files.length) return undefined
  const fileIDs = files.map(({ ID }) => ID)
  return storeArchive(db, session, fileIDs)
}

/** Each user can download two archives at a time; further requests wait. */
const downloadSlot = createResponseLimit(2)

/** Streams the archive while it is being created, so that it needs neither disk space nor memory. */
export async function openArchive(app: FastifyInstance, reply: FastifyReply, requestID: string): Promise<Readable> {
  const { db, settings } = app
  const archive = db.get<{ userID: number; attachments: string }>(
    `SELECT userID, attachments FROM archives JOIN users ON users.ID = userID
     WHERE hash = ? AND createTime >= ? AND ${isActiveUserSql}`,
    hashOf(requestID),
    unixNow() - lifetimeSeconds,
  )
  if (!archive) throw new HttpError(404, 'This download has expired. Please start it again.')
  await downloadSlot(reply, archive.userID)
  const contents: number[] | PackedCode[] = JSON.parse(archive.attachments)
  const zip = new ZipFile()
  const output = zip.outputStream as PassThrough
  zip.on('error', error => output.destroy(error as Error))
  const filling = isCodes(contents)
    ? addCodes(zip, contents)
    : addFiles(zip, output, filesDir(settings.dataDir), filesOf(db, archive.attachments))
  filling.catch(error => output.destroy(error))
  return output
}

const isCodes = (contents: number[] | PackedCode[]): contents is PackedCode[] => typeof contents[0] === 'object'

async function addCodes(zip: ZipFile, codes: PackedCode[]) {
  const usedNames = new Set<string>()
  for (const { title, code } of codes) {
    zip.addBuffer(await qrPicture(code), freeName(usedNames, `${title}.png`), { compress: false })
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

/**
 * Adds the files to the archive. Files may be deleted during the download: a file that is already open is sent
 * completely, the others are left out.
 */
async function addFiles(zip: ZipFile, output: PassThrough, folder: string, files: PackedFile[]) {
  const usedNames = new Set<string>()
  for (const { title, file, createTime } of files) {
    const handle = await open(join(folder, file)).catch(() => undefined)
    if (!handle) continue
    const content = handle.createReadStream()
    // Close the file if the download is cancelled.
    const close = () => void content.destroy()
    output.once('close', close)
    if (output.destroyed) close()
    zip.addReadStream(content, freeName(usedNames, title), {
      mtime: new Date(createTime * 1000),
      // Don't compress photos, videos and documents: they are compressed already.
      compress: !/\.(jpe?g|png|mp4|webp|zip|pdf)$/.test(file),
    })
    await finished(content)
    output.off('close', close)
  }
  zip.end()
}

/**
 * Returns the title as a file name, without characters that some systems don't allow, or that would lead out of the
 * folder.
 */
const safeFileName = (title: string) => title.replace(/[\\/:*?"<>|\p{Cc}]/gu, '_').replace(/^\.+/, '') || 'file'

/** Returns a unique file name. Adds a number if the name is already taken. */
function freeName(usedNames: Set<string>, title: string): string {
  let fileName = safeFileName(title)
  const [, name = '', extension = ''] = /^(.*?)(\.[^.]*)?$/s.exec(fileName) ?? []
  for (let number = 2; usedNames.has(fileName.toLowerCase()); number++) {
    fileName = `${name} (${number})${extension}`
  }
  usedNames.add(fileName.toLowerCase())
  return fileName
}
