import type { PastedImagesAnswer, UploadAnswer, UploadBase64Request } from '../../../api/entries/attachments.ts'
import type { Answer } from '../../../api/common.ts'
import type { FastifyRequest } from 'fastify'
import { Readable } from 'node:stream'
import { sessionOf } from '../../core/house/access.ts'
import { Refusal } from '../../core/refusal.ts'
import { textsForRequest } from '../../core/texts.ts'
import { addFile, addStored, attachmentRecord, bringAgain, nameOf, type AttachmentRow } from './attachments.ts'
import { isFull, sessionFiles, unsavedBytes, uploadSession } from './uploadSessions.ts'
import { deleteStored, storeFile, type StoredFile } from './storedFile.ts'
import { keepFrame } from './videoPreview.ts'

/** So many of the largest files. */
const formsHold = 10

/** A frame of a video comes as a data address. All fields are held in memory. */
const fieldLimits = { fieldSize: 500_000, fields: 20 }

/** The upload session of somebody's form. */
export const openForm = (request: FastifyRequest, ticket: string) =>
  uploadSession(request.server.db, ticket, sessionOf(request).userID)

/** The file that a form names by its number. */
export function findFile(request: FastifyRequest, ticket: string, index: number): AttachmentRow {
  const file = sessionFiles(request.server.db, openForm(request, ticket)).find(({ ID }) => ID === index)
  if (!file) throw new Refusal(404, 'This no longer exists.')
  return file
}

function ofForm(request: FastifyRequest, ticket: string) {
  const form = openForm(request, ticket)
  if (isFull(request.server.db, form))
    throw new Refusal(422, textsForRequest(request).t('There is no space for more files here.', 'attachments'))
  return { ticket: form.ticket, createrID: form.userID }
}

/** Adds to a form what doesn't lie on the disk, unless the form shows it already. */
export function keep(request: FastifyRequest, ticket: string, file: Partial<AttachmentRow>): AttachmentRow {
  const { db } = request.server
  const known = sessionFiles(db, openForm(request, ticket)).find(one => nameOf(one) === nameOf(file))
  return known ?? addFile(db, { ...ofForm(request, ticket), ...file })
}

/** Adds to a form what does. */
export function keepStored(request: FastifyRequest, ticket: string, title: string, stored: StoredFile): AttachmentRow {
  const { db, settings } = request.server
  if (unsavedBytes(db, sessionOf(request).userID) + stored.size > formsHold * settings.uploadLimit) {
    const { t } = textsForRequest(request)
    throw new Refusal(
      422,
      t('You have too many files in forms that aren’t saved yet. Please save them.', 'attachments'),
    )
  }
  return addStored(db, stored, { ...ofForm(request, ticket), title: cleanTitle(title) })
}

/** A file on its way in, with the fields beside it. */
interface Arrival {
  title: string
  fields: Record<string, unknown>
  /** Once it lies on the disk. */
  stored?: StoredFile
}

/** Takes in a file that comes by itself. One that isn't kept leaves nothing behind. */
export async function receiveFile(
  request: FastifyRequest,
  { mostBytes, onlyPictures }: { mostBytes: number; onlyPictures: boolean },
): Promise<UploadAnswer | Answer> {
  const { dataDir, uploadLimit } = request.server.settings
  const tooLarge = () => {
    const error_msg = 'This file is too large!'
    return new Refusal(413, error_msg, { error_msg, maxFileSize: uploadLimit })
  }
  if (Number(request.headers['content-length'] ?? 0) > mostBytes) throw tooLarge()
  const arrival: Arrival = { title: '', fields: {} }
  try {
    const stored = await readParts(request, arrival)
    if (onlyPictures && stored.role !== 'image') {
      throw new Refusal(422, 'Please choose a picture, such as a JPEG or PNG')
    }
    return { success: true, files: [attachmentRecord(await keepOnce(request, arrival, stored))] }
  } catch (error) {
    if (arrival.stored) await deleteStored(dataDir, arrival.stored.file)
    if (!(error instanceof Error)) throw error
    if ('statusCode' in error && error.statusCode === 413) throw tooLarge()
    if (error instanceof Refusal && error.statusCode === 422) {
      return { success: false, error: error.message, error_msg: `${arrival.title}: ${error.message}` }
    }
    throw error
  }
}

async function readParts(request: FastifyRequest, arrival: Arrival): Promise<StoredFile> {
  const { dataDir } = request.server.settings
  const { fields } = arrival
  for await (const part of request.parts({ limits: fieldLimits })) {
    if (part.type === 'file') {
      // As browsers write a quotation mark there.
      arrival.title = part.filename.replaceAll('%22', '"')
      arrival.stored = await storeFile(dataDir, part.file, { title: part.filename, mimeType: part.mimetype })
    } else fields[part.fieldname] = part.value
  }
  if (!arrival.stored) throw new Refusal(400, 'No file has been uploaded')
  if (fields.frame) arrival.stored = await keepFrame(dataDir, arrival.stored, String(fields.frame))
  arrival.title = cleanTitle(String(fields.fileName || arrival.title))
  return arrival.stored
}

async function keepOnce(request: FastifyRequest, { title, fields }: Arrival, stored: StoredFile) {
  const { db, settings } = request.server
  const ticket = String(fields.ticket)
  // The answer to the first attempt got lost on its way: the file is here already.
  const known = db.get<AttachmentRow>(
    'SELECT * FROM attachments WHERE ticket = ? AND content = ? AND title = ?',
    openForm(request, ticket).ticket,
    stored.content,
    title,
  )
  if (known) {
    await deleteStored(settings.dataDir, stored.file)
    // She may have taken it off in between.
    bringAgain(db, known.ticket!, known)
  }
  // Somebody who cancels at the last moment does not want it either.
  else if (request.raw.destroyed && !request.raw.complete) throw new Refusal(400, 'canceled')
  return known ?? keepStored(request, ticket, title, stored)
}

/** Takes in the pictures of a text that somebody has pasted: all of them or none. */
export async function receivePasted(
  request: FastifyRequest,
  { ticket, baseMedia, pastedCount = 0 }: UploadBase64Request,
): Promise<PastedImagesAnswer['files']> {
  const { db, settings } = request.server
  openForm(request, ticket)
  const pictures: { title: string; hash: number; stored: StoredFile }[] = []
  try {
    for (const [at, { type, format, baseData, hash }] of baseMedia.entries()) {
      const title = `${pastedCount + at + 1}.${format.replace(/\W.*/, '')}`
      const content = Readable.from([Buffer.from(baseData.replace(/"$/, ''), 'base64')])
      const stored = await storeFile(settings.dataDir, content, { title, mimeType: `${type}/${format}` })
      pictures.push({ title, hash, stored })
    }
  } catch (error) {
    // A text with half of its pictures is not pasted, so none of them may stay with the form.
    for (const { stored } of pictures) await deleteStored(settings.dataDir, stored.file)
    throw error
  }
  return db.transaction(() =>
    pictures.map(({ title, hash, stored }) => ({
      ...attachmentRecord(keepStored(request, ticket, title, stored)),
      hash,
    })),
  )
}

/** A name as somebody typed it, without signs that nobody sees or that turn it around. */
export const readableTitle = (title: string): string => title.replace(/[\p{Cc}\p{Cf}\p{Zl}\p{Zp}]/gu, '').trim()

/** The name of a file that comes in, without its folders. */
const cleanTitle = (title: string): string =>
  readableTitle(title.replace(/^.*[\\/]/, ''))
    .replace(/^\.+/, '')
    .slice(-200) || 'file'
