import type {
  AddExternalLinkRequest,
  AddCopiesRequest,
  AddReferenceRequest,
  CropAnswer,
  CropRequest,
  PastedImagesAnswer,
  RemoveRequest,
  TicketAnswer,
  UploadAnswer,
  UploadBase64Request,
} from '../../../api/entries/attachments.ts'
import type { Answer, Id } from '../../../api/common.ts'
import type { FastifyInstance, FastifyRequest } from 'fastify'
import { sessionOf } from '../../core/org/access.ts'
import { createResponseLimit } from '../../core/requests/limitRequests.ts'
import { HttpError } from '../../core/httpError.ts'
import {
  idSchema,
  optionalIdSchema,
  idOrNull,
  objectSchema,
  stringSchema,
  nullableStringSchema,
} from '../../core/requests/schemas.ts'
import { attachmentRecord, poolFor } from './attachments.ts'
import { copyIntoForm, createUploadSession, sessionFiles, removeFromForm, filesNotShown } from './uploadSessions.ts'
import { cropPicture } from './cropPicture.ts'
import type { EntryRef } from '../entry.ts'
import { entryKinds, findByItem } from '../entryKinds.ts'
import { mayOpenPool } from './fileAccess.ts'
import {
  findFile,
  addReference,
  addStoredFile,
  requireFormSession,
  receiveFile,
  receivePasted,
} from './receiveFiles.ts'
import { linkPreview } from './linkPreview.ts'
import { requireEntry } from '../requireEntry.ts'
import { deleteOrphanFiles } from './deleteOrphanFiles.ts'

const ticket = stringSchema(100, 1)
const numberSchema = { type: 'number' }
const numbersSchema = { type: 'array', items: numberSchema }
const entrySchema = {
  ...objectSchema(
    {},
    { type: nullableStringSchema(60), ID: optionalIdSchema, taskID: optionalIdSchema, dayID: optionalIdSchema },
  ),
  nullable: true,
}

/**
 * Maximum size in bytes of the pictures in a pasted text. They are sent as JSON, which the server holds in memory.
 * Larger files are uploaded with `add`.
 */
const maxPastedBytes = 7_000_000
const pasteSlot = createResponseLimit(1)

interface TicketRequest {
  poolId?: Id | null
  userID?: Id | null
}

interface UploadOptions {
  /**
   * Whether the upload is also available to users who have to do something else first, such as changing their password.
   */
  staysOpen?: boolean
  /** Rejects files that aren't pictures. */
  onlyPictures?: boolean
  /**
   * Returns the ID of the file pool whose files an upload form starts with, or throws if the user may not use it. By
   * default, that is the pool in the request.
   */
  initialPool?: (request: FastifyRequest, body: TicketRequest) => number
}

/**
 * Returns the pool to copy files from. Throws if the user may not read its files: otherwise they could copy them into
 * an entry of their own.
 */
function requireReadablePool(request: FastifyRequest, { poolId }: TicketRequest): number {
  const { db } = request.server
  const poolID = Number(poolId ?? 0)
  // If the entry was deleted, its files are gone, too. The new entry that the form saves instead starts without them.
  if (!poolID || !db.get('SELECT 1 FROM attachmentPools WHERE ID = ?', poolID)) return 0
  if (!mayOpenPool(db, sessionOf(request), poolID)) throw new HttpError(403, 'Read accesss denied')
  return poolID
}

/** Returns the entry to which a link is added directly, without saving its form. Throws if the user may not add it. */
function requireTarget(
  request: FastifyRequest,
  item: NonNullable<AddReferenceRequest['directlyAddTo']>,
  role: string,
): EntryRef {
  const target = findByItem(request.server.db, { type: '', ID: 0, taskID: 0, dayID: 0, ...item })
  // Users who may comment may also link follow-up entries. All other links belong to the entry's content, and are only
  // saved with its form.
  const mayAdd =
    target && role.endsWith('/followUp') && requireEntry(request, target).rights(sessionOf(request).userID).comment
  if (!mayAdd) throw new HttpError(403, 'You don’t have permission to do this.')
  return target
}

/** Registers the upload routes of all kinds of entries. */
export function formUploadRoutes(app: FastifyInstance) {
  // At startup, delete uploads that were unfinished when the server stopped.
  app.addHook('onReady', () => deleteOrphanFiles(app, true))
  for (const base of new Set(entryKinds().flatMap(kind => kind.attachmentBase ?? []))) uploadRoutes(app, base)
}

/** Routes of upload sessions: a form collects its files here, and `applyUploads` applies them when it is saved. */
export function uploadRoutes(
  app: FastifyInstance,
  base: string,
  { staysOpen = false, onlyPictures = false, initialPool = requireReadablePool }: UploadOptions = {},
) {
  const { db, settings } = app
  const config = { staysOpen }
  // This must stay below the limits of a proxy and of Node.js, which would close the connection without an error
  // message.
  const maxBytes = settings.uploadLimit + 1_000_000

  app.post(
    `/${base}/getTicket`,
    { config, schema: { body: objectSchema<TicketRequest>({}, { poolId: idOrNull, userID: idOrNull }) } },
    async (request): Promise<TicketAnswer> => {
      await deleteOrphanFiles(app)
      const poolID = initialPool(request, request.body) || null
      const ticket = createUploadSession(db, sessionOf(request).userID, poolID)
      const files = poolID ? sessionFiles(db, requireFormSession(request, ticket)).map(({ ID }) => ID) : undefined
      return { success: true, ticket, maxFileSize: settings.uploadLimit, files }
    },
  )

  app.post(`/${base}/add`, { config, bodyLimit: maxBytes }, async request =>
    receiveFile(request, { maxBytes, onlyPictures }),
  )

  app.post(
    `/${base}/addRef`,
    {
      // This limits the size of the linked item, which is stored unchanged, and sent to everyone who opens the entry.
      bodyLimit: 100_000,
      schema: {
        body: objectSchema<AddReferenceRequest>(
          { ticket, role: stringSchema(100, 1) },
          {
            item: { type: 'object', nullable: true },
            hidden: { type: 'boolean' },
            replaceIndex: numberSchema,
            directlyAddTo: entrySchema,
          },
        ),
      },
    },
    (request): UploadAnswer => {
      const { ticket, item, role, hidden, directlyAddTo, replaceIndex } = request.body
      const target = directlyAddTo && requireTarget(request, directlyAddTo, role)
      const file = db.transaction(() => {
        if (replaceIndex) removeFromForm(db, requireFormSession(request, ticket), [replaceIndex])
        const poolID = target ? poolFor(db, target) : null
        return addReference(request, ticket, {
          poolID,
          role,
          item: JSON.stringify(item ?? null),
          hidden: hidden ? 1 : 0,
        })
      })
      return { success: true, files: [attachmentRecord(file)] }
    },
  )

  app.post(
    `/${base}/addCopies`,
    { schema: { body: objectSchema<AddCopiesRequest>({ ticket, poolId: idSchema }, { indexes: numbersSchema }) } },
    (request): UploadAnswer => {
      const { ticket, indexes } = request.body
      const poolID = requireReadablePool(request, request.body)
      const copies = db.transaction(() => copyIntoForm(db, requireFormSession(request, ticket), poolID, indexes))
      return { success: true, files: copies.map(attachmentRecord) }
    },
  )

  app.post(
    `/${base}/remove`,
    {
      config,
      schema: {
        body: objectSchema<RemoveRequest>(
          { ticket },
          { index: numberSchema, indexes: numbersSchema, shown: numbersSchema },
        ),
      },
    },
    (request): Answer => {
      const { ticket, index, indexes = [], shown: shownIDs } = request.body
      const removedIDs = index === undefined ? indexes : [index, ...indexes]
      db.transaction(() => {
        const session = requireFormSession(request, ticket)
        const notShownIDs = shownIDs ? filesNotShown(db, session, shownIDs) : []
        removeFromForm(db, session, [...removedIDs, ...notShownIDs])
      })
      return { success: true }
    },
  )

  const fraction = { type: 'number', minimum: 0, maximum: 1 }
  const percentages = objectSchema({ top: fraction, left: fraction, height: fraction, width: fraction })
  app.post(
    `/${base}/cropImage`,
    {
      config,
      schema: { body: objectSchema<CropRequest>({ ticket, index: numberSchema, newPicturePercentages: percentages }) },
    },
    async (request): Promise<CropAnswer> => {
      const { ticket, index, newPicturePercentages: part } = request.body
      const original = findFile(request, ticket, index)
      const stored = await cropPicture(settings.dataDir, original, part)
      const file = db.transaction(() => {
        removeFromForm(db, requireFormSession(request, ticket), [index])
        return addStoredFile(request, ticket, original.title, stored)
      })
      return { success: true, new: attachmentRecord(file) }
    },
  )

  app.post(
    `/${base}/addExternalLink`,
    { schema: { body: objectSchema<AddExternalLinkRequest>({ ticket, link: stringSchema(2000, 1) }) } },
    async (request): Promise<UploadAnswer> => {
      const { ticket, link } = request.body
      requireFormSession(request, ticket)
      if (!/^https?:\/\//i.test(link) || !URL.canParse(link))
        throw new HttpError(400, 'This isn’t a valid web address.')
      const { title, meta } = await linkPreview(link)
      const file = addReference(request, ticket, { mimeType: 'link/external', title, link, meta: JSON.stringify(meta) })
      return { success: true, files: [attachmentRecord(file)] }
    },
  )

  const pasted = objectSchema({
    type: stringSchema(20),
    format: stringSchema(20),
    baseData: { type: 'string' },
    hash: numberSchema,
  })
  app.post(
    `/${base}/uploadBase64`,
    {
      bodyLimit: maxPastedBytes,
      // Limit the simultaneous requests of each user: the server holds each request in memory as a whole, several times
      // over.
      onRequest: ({ session }, reply) => pasteSlot(reply, session!.userID),
      schema: {
        body: objectSchema<UploadBase64Request>(
          { ticket, baseMedia: { type: 'array', items: pasted, maxItems: 100 } },
          { pastedCount: numberSchema },
        ),
      },
    },
    async (request): Promise<PastedImagesAnswer> => ({
      success: true,
      files: await receivePasted(request, request.body),
    }),
  )
}
