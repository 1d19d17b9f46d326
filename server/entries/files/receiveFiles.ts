import type { PastedImagesAnswer, UploadAnswer, UploadBase64Request } from '../../../api/entries/attachments.ts'
import type { Answer } from '../../../api/common.ts'
import type { FastifyRequest } from 'fastify'
import { Readable } from 'node:stream'
import { sessionOf } from '../../core/org/access.ts'
import { HttpError } from '../../core/httpError.ts'
import { textsForRequest } from '../../core/texts.ts'
import { addFile, addStored, attachmentRecord, undoRemoval, nameOf, type AttachmentRow } from './attachments.ts'
import { isFull, sessionFiles, unsavedBytes, requireUploadSession } from './uploadSessions.ts'
import { deleteStored, storeFile, type StoredFile } from './storedFile.ts'
import { replacePreview } from './videoPreview.ts'

/**
 * Limits the size of a user's files in unsaved forms: together, they may be as large as this number of files of the
 * maximum size.
 */
const maxUnsavedFiles = 10

/**
 * Limits for the text fields of an upload, which are held in memory. One of them is the preview of a video, as a data
 * URL.
 */
const fieldLimits = { fieldSize: 500_000, fields: 20 }

/** Returns the upload session of the user's form. */
export const requireFormSession = (request: FastifyRequest, ticket: string) =>
  requireUploadSession(request.server.db, ticket, sessionOf(request).userID)

/** Returns a file of a form by its ID, or throws. */
export function findFile(request: FastifyRequest, ticket: string, index: number): AttachmentRow {
  const file = sessionFiles(request.server.db, requireFormSession(request, ticket)).find(({ ID }) => ID === index)
  if (!file) throw new HttpError(404, 'This no longer exists.')
  return file
}

/** Returns the fields by which a new file belongs to a form. Throws if the form has too many files. */
function newFileFields(request: FastifyRequest, ticket: string) {
  const form = requireFormSession(request, ticket)
  if (isFull(request.server.db, form)) {
    throw new HttpError(422, textsForRequest(request).t('There is no space for more files here.', 'attachments'))
  }
  return { ticket: form.ticket, createrID: form.userID }
}

/** Adds a link or reference to a form, unless the form has it already. */
export function addReference(request: FastifyRequest, ticket: string, file: Partial<AttachmentRow>): AttachmentRow {
  const { db } = request.server
  const formFiles = sessionFiles(db, requireFormSession(request, ticket))
  const existingFile = formFiles.find(formFile => nameOf(formFile) === nameOf(file))
  return existingFile ?? addFile(db, { ...newFileFields(request, ticket), ...file })
}

/** Adds a file that is stored on the disk to a form. */
export function addStoredFile(
  request: FastifyRequest,
  ticket: string,
  title: string,
  stored: StoredFile,
): AttachmentRow {
  const { db, settings } = request.server
  const totalBytes = unsavedBytes(db, sessionOf(request).userID) + stored.size
  if (totalBytes > maxUnsavedFiles * settings.uploadLimit) {
    const { t } = textsForRequest(request)
    throw new HttpError(422, t('You have too many files in unsaved forms. Please save the forms first.', 'attachments'))
  }
  return addStored(db, stored, { ...newFileFields(request, ticket), title: cleanTitle(title) })
}

/** A file that is being uploaded, with the other fields of the request. */
interface IncomingFile {
  title: string
  fields: Record<string, unknown>
  /** Set once the file is on the disk. */
  stored?: StoredFile
}

/** Handles the upload of a single file. If it is rejected, nothing stays on the disk. */
export async function receiveFile(
  request: FastifyRequest,
  { maxBytes, onlyPictures }: { maxBytes: number; onlyPictures: boolean },
): Promise<UploadAnswer | Answer> {
  const { dataDir, uploadLimit } = request.server.settings
  const tooLarge = () => {
    const error_msg = 'This file is too large'
    return new HttpError(413, error_msg, { error_msg, maxFileSize: uploadLimit })
  }
  if (Number(request.headers['content-length'] ?? 0) > maxBytes) throw tooLarge()
  const incoming: IncomingFile = { title: '', fields: {} }
  try {
    const stored = await readParts(request, incoming)
    if (onlyPictures && stored.role !== 'image') {
      throw new HttpError(422, 'Please choose a picture, such as a JPEG or PNG')
    }
    return { success: true, files: [attachmentRecord(await addOnce(request, incoming, stored))] }
  } catch (error) {
    if (incoming.stored) await deleteStored(dataDir, incoming.stored.file)
    if (!(error instanceof Error)) throw error
    if ('statusCode' in error && error.statusCode === 413) throw tooLarge()
    if (error instanceof HttpError && error.statusCode === 422) {
      return { success: false, error: error.message, error_msg: `${incoming.title}: ${error.message}` }
    }
    throw error
  }
}

/** Stores the uploaded file on the disk, and reads the other fields of the request into `incoming`. */
async function readParts(request: FastifyRequest, incoming: IncomingFile): Promise<StoredFile> {
  const { dataDir } = request.server.settings
  const { fields } = incoming
  for await (const part of request.parts({ limits: fieldLimits })) {
    if (part.type === 'file') {
      // Browsers send quotation marks in file names as %22.
      incoming.title = part.filename.replaceAll('%22', '"')
      incoming.stored = await storeFile(dataDir, part.file, { title: part.filename, mimeType: part.mimetype })
    } else {
      fields[part.fieldname] = part.value
    }
  }
  if (!incoming.stored) throw new HttpError(400, 'No file has been uploaded')
  if (fields.frame) incoming.stored = await replacePreview(dataDir, incoming.stored, String(fields.frame))
  incoming.title = cleanTitle(String(fields.fileName || incoming.title))
  return incoming.stored
}

/** Adds an uploaded file to a form. If this is a retry after a lost response, returns the file that was added before. */
async function addOnce(request: FastifyRequest, { title, fields }: IncomingFile, stored: StoredFile) {
  const { db, settings } = request.server
  const ticket = String(fields.ticket)
  const existing = db.get<AttachmentRow>(
    'SELECT * FROM attachments WHERE ticket = ? AND content = ? AND title = ?',
    requireFormSession(request, ticket).ticket,
    stored.content,
    title,
  )
  if (existing) {
    await deleteStored(settings.dataDir, stored.file)
    // The user may have removed the file in between, so restore it.
    undoRemoval(db, existing.ticket!, existing)
    return existing
  }
  const isCancelled = request.raw.destroyed && !request.raw.complete
  if (isCancelled) throw new HttpError(400, 'canceled')
  return addStoredFile(request, ticket, title, stored)
}

/** Stores the pictures of a pasted text: all of them or none. */
export async function receivePasted(
  request: FastifyRequest,
  { ticket, baseMedia, pastedCount = 0 }: UploadBase64Request,
): Promise<PastedImagesAnswer['files']> {
  const { db, settings } = request.server
  requireFormSession(request, ticket)
  const pictures: { title: string; hash: number; stored: StoredFile }[] = []
  try {
    for (const [index, { type, format, baseData, hash }] of baseMedia.entries()) {
      // For example "3.png" for the third pasted picture. The format can be "svg+xml".
      const title = `${pastedCount + index + 1}.${format.replace(/\W.*/, '')}`
      const content = Readable.from([Buffer.from(baseData.replace(/"$/, ''), 'base64')])
      const stored = await storeFile(settings.dataDir, content, { title, mimeType: `${type}/${format}` })
      pictures.push({ title, hash, stored })
    }
  } catch (error) {
    // The app doesn't paste a text with missing pictures, so none of them may stay in the form.
    for (const { stored } of pictures) await deleteStored(settings.dataDir, stored.file)
    throw error
  }
  return db.transaction(() =>
    pictures.map(({ title, hash, stored }) => ({
      ...attachmentRecord(addStoredFile(request, ticket, title, stored)),
      hash,
    })),
  )
}

/** Removes characters from a title that are invisible, or that reverse the text. */
export const readableTitle = (title: string): string => title.replace(/[\p{Cc}\p{Cf}\p{Zl}\p{Zp}]/gu, '').trim()

/** Returns a title for an uploaded file: its name without folders and leading dots, at most 200 characters. */
const cleanTitle = (title: string): string =>
  readableTitle(title.replace(/^.*[\\/]/, ''))
    .replace(/^\.+/, '')
    .slice(-200) || 'file'
