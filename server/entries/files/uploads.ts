import type {
  AddExternalLinkRequest,
  AddCopiesRequest,
  AddReferenceRequest,
  AttachmentMeta,
  CropAnswer,
  CropRequest,
  PastedImagesAnswer,
  RemoveRequest,
  TicketAnswer,
  UploadAnswer,
  UploadBase64Request,
} from '../../../api/attachments.ts'
import type { Answer, Id } from '../../../api/common.ts'
import type { FastifyInstance, FastifyRequest } from 'fastify'
import { join } from 'node:path'
import { Readable } from 'node:stream'
import { drawPicture } from '../../core/paper/pictures.ts'
import { sessionOf } from '../../core/requests/access.ts'
import { Refusal } from '../../core/requests/refusal.ts'
import { id, idOrNothing, idOrNull, record, text, textOrNull } from '../../core/requests/schemas.ts'
import { textsForRequest } from '../../core/texts.ts'
import {
  addStored,
  addFile,
  attachmentRecord,
  copyIntoForm,
  openUploads,
  poolFor,
  sessionFiles,
  takeOut,
  unsavedBytes,
  uploadSession,
  type AttachmentRow,
} from './attachments.ts'
import { entryKinds, findByItem } from '../entryKinds.ts'
import { mayOpenPool } from './fileAccess.ts'
import { linkPreview } from './linkPreview.ts'
import { openEntry } from '../openEntry.ts'
import { deleteStored, filesDir, storeFile, type StoredFile } from './storedFile.ts'
import { sweepFiles } from './sweepFiles.ts'
import { keepFrame } from './videoPreview.ts'

const ticket = text(100, 1)
const number = { type: 'number' }
const numbers = { type: 'array', items: number }
const entry = {
  ...record({}, { type: textOrNull(60), ID: idOrNothing, taskID: idOrNothing, dayID: idOrNothing }),
  nullable: true,
}

/** Pictures that are pasted into a text, as JSON, which is held in memory. Larger files go by `add`. */
const mostPasted = 7_000_000

/** So many of the largest files. */
const formsHold = 10

/** A frame of a video comes as a data address. All fields are held in memory. */
const fieldLimits = { fieldSize: 500_000, fields: 20 }

interface TicketRequest {
  poolId?: Id | null
  userID?: Id | null
}

interface UploadOptions {
  /** Open also to those who must do something else first. */
  staysOpen?: boolean
  /** What can't be drawn is refused. */
  onlyPictures?: boolean
  /** The files that a form begins with, where it isn't the pool that the request names. Refuses whoever may not have them. */
  firstPool?: (request: FastifyRequest, body: TicketRequest) => number
}

/** Whoever may not read the files must not take them along into an entry of her own. */
function readablePool(request: FastifyRequest, { poolId }: TicketRequest): number {
  const { db } = request.server
  const poolID = Number(poolId ?? 0)
  // With an entry that somebody has deleted its files are gone. What is saved in its place begins without.
  if (!poolID || !db.get('SELECT 1 FROM attachmentPools WHERE ID = ?', poolID)) return 0
  if (!mayOpenPool(db, sessionOf(request), poolID)) throw new Refusal(403, 'Read accesss denied')
  return poolID
}

/** The files of entries. */
export function uploads(app: FastifyInstance) {
  // Uploads that a stopped server left half done.
  app.addHook('onReady', () => sweepFiles(app, true))
  for (const base of new Set(entryKinds().flatMap(kind => kind.attachmentBase ?? []))) uploadRoutes(app, base)
}

/** Upload sessions: a form collects its files here, and its save takes them over with `takeUploads`. */
export function uploadRoutes(
  app: FastifyInstance,
  base: string,
  { staysOpen = false, onlyPictures = false, firstPool = readablePool }: UploadOptions = {},
) {
  const { db, settings } = app
  const config = { staysOpen }
  // Stays below what a proxy or Node.js itself would cut off without a word.
  const mostBytes = settings.uploadLimit + 1_000_000
  const tooLarge = () => {
    const error_msg = 'This file is too large!'
    return new Refusal(413, error_msg, { error_msg, maxFileSize: settings.uploadLimit })
  }

  const own = (request: FastifyRequest, ticket: string) => uploadSession(db, ticket, sessionOf(request).userID)

  const ofForm = (request: FastifyRequest, ticket: string) => ({
    ticket: own(request, ticket).ticket,
    createrID: sessionOf(request).userID,
  })
  const keep = (request: FastifyRequest, ticket: string, file: Partial<AttachmentRow>) =>
    addFile(db, { ...ofForm(request, ticket), ...file })
  function keepStored(request: FastifyRequest, ticket: string, title: string, stored: StoredFile) {
    if (unsavedBytes(db, sessionOf(request).userID) + stored.size > formsHold * settings.uploadLimit) {
      const { t } = textsForRequest(request)
      throw new Refusal(
        422,
        t('You have too many files in forms that aren’t saved yet. Please save them.', 'attachments'),
      )
    }
    return addStored(db, stored, { ...ofForm(request, ticket), title: cleanTitle(title) })
  }

  /** The file that a form names by its number. */
  function findFile(request: FastifyRequest, ticket: string, index: number): AttachmentRow {
    const file = sessionFiles(db, own(request, ticket)).find(({ ID }) => ID === index)
    if (!file) throw new Refusal(404, 'This is no longer there.')
    return file
  }

  app.post<{ Body: TicketRequest }>(
    `/${base}/getTicket`,
    { config, schema: { body: record({}, { poolId: idOrNull, userID: idOrNull }) } },
    async (request): Promise<TicketAnswer> => {
      await sweepFiles(app)
      const poolID = firstPool(request, request.body)
      const ticket = openUploads(db, sessionOf(request).userID, poolID || null)
      const files = sessionFiles(db, own(request, ticket)).map(({ ID }) => ID)
      return { success: true, ticket, maxFileSize: settings.uploadLimit, files }
    },
  )

  app.post(`/${base}/add`, { config, bodyLimit: mostBytes }, async (request): Promise<UploadAnswer | Answer> => {
    if (Number(request.headers['content-length'] ?? 0) > mostBytes) throw tooLarge()
    const fields: Record<string, unknown> = {}
    let stored: StoredFile | undefined
    let title = ''
    try {
      for await (const part of request.parts({ limits: fieldLimits })) {
        if (part.type === 'file') {
          title = part.filename
          stored = await storeFile(settings.dataDir, part.file, { title, mimeType: part.mimetype })
        } else fields[part.fieldname] = part.value
      }
      if (!stored) throw new Refusal(400, 'No file has arrived')
      if (fields.frame) stored = await keepFrame(settings.dataDir, stored, String(fields.frame))
      title = cleanTitle(String(fields.fileName || title))
      if (onlyPictures && stored.role !== 'image')
        throw new Refusal(422, 'Please choose a picture, such as a JPEG or PNG')
      const { ticket } = own(request, String(fields.ticket))
      // The answer to the first attempt got lost on its way: the file is here already.
      const known = db.get<AttachmentRow>(
        'SELECT * FROM attachments WHERE ticket = ? AND content = ? AND title = ?',
        ticket,
        stored.content,
        title,
      )
      if (known) await deleteStored(settings.dataDir, stored.file)
      // Somebody who cancels at the last moment does not want it either.
      else if (request.raw.destroyed && !request.raw.complete) throw new Refusal(400, 'canceled')
      return {
        success: true,
        files: [attachmentRecord(known ?? keepStored(request, String(fields.ticket), title, stored))],
      }
    } catch (error) {
      if (stored) await deleteStored(settings.dataDir, stored.file)
      if (!(error instanceof Error)) throw error
      if ('statusCode' in error && error.statusCode === 413) throw tooLarge()
      if (error instanceof Refusal && error.statusCode === 422) {
        return { success: false, error: error.message, error_msg: `${title}: ${error.message}` }
      }
      throw error
    }
  })

  app.post<{ Body: AddReferenceRequest }>(
    `/${base}/addRef`,
    {
      schema: {
        body: record(
          { ticket, role: text(100, 1) },
          { hidden: { type: 'boolean' }, replaceIndex: number, directlyAddTo: entry },
        ),
      },
    },
    (request): UploadAnswer => {
      const { ticket, item, role, hidden, directlyAddTo, replaceIndex } = request.body
      const { userID } = sessionOf(request)
      const target = directlyAddTo && findByItem(db, { type: '', ID: 0, taskID: 0, dayID: 0, ...directlyAddTo })
      // Whoever may comment may say what she made of it. All else belongs to the entry, and comes with its form.
      const mayAdd = target && role.endsWith('/followUp') && openEntry(request, target).rights(userID).comment
      if (directlyAddTo && !mayAdd) {
        throw new Refusal(403, 'You are not allowed to do this.')
      }
      const file = db.transaction(() => {
        if (replaceIndex) takeOut(db, own(request, ticket), [replaceIndex])
        const poolID = target ? poolFor(db, target) : null
        return keep(request, ticket, { poolID, role, item: JSON.stringify(item ?? null), hidden: hidden ? 1 : 0 })
      })
      return { success: true, files: [attachmentRecord(file)] }
    },
  )

  app.post<{ Body: AddCopiesRequest }>(
    `/${base}/addCopies`,
    { schema: { body: record({ ticket, poolId: id }) } },
    (request): UploadAnswer => {
      const poolID = readablePool(request, request.body)
      const session = own(request, request.body.ticket)
      return { success: true, files: db.transaction(() => copyIntoForm(db, session, poolID)).map(attachmentRecord) }
    },
  )

  app.post<{ Body: RemoveRequest }>(
    `/${base}/remove`,
    { config, schema: { body: record({ ticket }, { index: number, indexes: numbers, shown: numbers }) } },
    (request): Answer => {
      const { ticket, index, indexes = [], shown } = request.body
      db.transaction(() => {
        const session = own(request, ticket)
        const brought = shown ? sessionFiles(db, session).filter(file => file.ticket === session.ticket) : []
        const unseen = brought.flatMap(({ ID }) => (shown!.includes(ID) ? [] : ID))
        takeOut(db, session, [...(index === undefined ? [] : [index]), ...indexes, ...unseen])
      })
      return { success: true }
    },
  )

  const fraction = { type: 'number', minimum: 0, maximum: 1 }
  const percentages = record({ top: fraction, left: fraction, height: fraction, width: fraction })
  app.post<{ Body: CropRequest }>(
    `/${base}/cropImage`,
    { config, schema: { body: record({ ticket, index: number, newPicturePercentages: percentages }) } },
    async (request): Promise<CropAnswer> => {
      const { ticket, index, newPicturePercentages: part } = request.body
      const old = findFile(request, ticket, index)
      if (old.role !== 'image' || !old.file) throw new Refusal(400, 'This file is not a picture')
      const meta: AttachmentMeta = JSON.parse(old.meta)
      const [wide, high] = [meta.width ?? 1, meta.height ?? 1]
      const shrink = wide * high > mostPixels ? longestSide / Math.max(wide, high) : 1
      const [width, height] = [Math.ceil(wide * shrink), Math.ceil(high * shrink)]
      const left = Math.min(Math.floor(part.left * width), width - 1)
      const top = Math.min(Math.floor(part.top * height), height - 1)
      const piece = {
        left,
        top,
        width: Math.max(1, Math.min(Math.round(part.width * width), width - left)),
        height: Math.max(1, Math.min(Math.round(part.height * height), height - top)),
      }
      const cropped = await drawPicture(join(filesDir(settings.dataDir), old.file), picture =>
        picture.autoOrient().resize({ width, height, fit: 'fill' }).extract(piece).toBuffer(),
      )
      const stored = await storeFile(settings.dataDir, Readable.from([cropped]), old)
      const file = db.transaction(() => {
        takeOut(db, own(request, ticket), [index])
        return keepStored(request, ticket, old.title, stored)
      })
      return { success: true, new: attachmentRecord(file) }
    },
  )

  app.post<{ Body: AddExternalLinkRequest }>(
    `/${base}/addExternalLink`,
    { schema: { body: record({ ticket, link: text(2000, 1) }) } },
    async (request): Promise<UploadAnswer> => {
      const { ticket, link } = request.body
      own(request, ticket)
      if (!/^https?:\/\//i.test(link) || !URL.canParse(link)) throw new Refusal(400, 'This is not a web address.')
      const { title, meta } = await linkPreview(link)
      const file = keep(request, ticket, { mimeType: 'link/external', title, link, meta: JSON.stringify(meta) })
      return { success: true, files: [attachmentRecord(file)] }
    },
  )

  const pasted = record({ type: text(20), format: text(20), baseData: { type: 'string' }, hash: number })
  app.post<{ Body: UploadBase64Request }>(
    `/${base}/uploadBase64`,
    {
      bodyLimit: mostPasted,
      schema: {
        body: record({ ticket, baseMedia: { type: 'array', items: pasted, maxItems: 100 } }, { pastedCount: number }),
      },
    },
    async (request): Promise<PastedImagesAnswer> => {
      const { ticket, baseMedia, pastedCount = 0 } = request.body
      own(request, ticket)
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
      const files = db.transaction(() =>
        pictures.map(({ title, hash, stored }) => ({
          ...attachmentRecord(keepStored(request, ticket, title, stored)),
          hash,
        })),
      )
      return { success: true, files }
    },
  )
}

/** Cutting a piece out of 200 megapixels takes a gigabyte of memory, so the largest pictures are made smaller first. */
const mostPixels = 50_000_000
const longestSide = 3000

/** A name as somebody typed it, without signs that nobody sees or that turn it around. */
export const readableTitle = (title: string): string => title.replace(/[\p{Cc}\p{Cf}\p{Zl}\p{Zp}]/gu, '').trim()

/** The name of a file that comes in, without its folders. */
const cleanTitle = (title: string): string =>
  readableTitle(title.replace(/^.*[\\/]/, ''))
    .replace(/^\.+/, '')
    .slice(-200) || 'file'
