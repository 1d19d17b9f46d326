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
import { sessionOf } from '../../core/house/access.ts'
import { fewAnswers } from '../../core/requests/takeTurns.ts'
import { Refusal } from '../../core/refusal.ts'
import { id, idOrNothing, idOrNull, record, text, textOrNull } from '../../core/requests/schemas.ts'
import { attachmentRecord, poolFor } from './attachments.ts'
import { copyIntoForm, openUploads, sessionFiles, takeOut, unseenIn } from './uploadSessions.ts'
import { cutPicture } from './cutPicture.ts'
import type { EntryPlace } from '../entry.ts'
import { entryKinds, findByItem } from '../entryKinds.ts'
import { mayOpenPool } from './fileAccess.ts'
import { findFile, keep, keepStored, openForm, receiveFile, receivePasted } from './incoming.ts'
import { linkPreview } from './linkPreview.ts'
import { openEntry } from '../openEntry.ts'
import { sweepFiles } from './sweepFiles.ts'

const ticket = text(100, 1)
const number = { type: 'number' }
const numbers = { type: 'array', items: number }
const entry = {
  ...record({}, { type: textOrNull(60), ID: idOrNothing, taskID: idOrNothing, dayID: idOrNothing }),
  nullable: true,
}

/** Pictures that are pasted into a text, as JSON, which is held in memory. Larger files go by `add`. */
const mostPasted = 7_000_000
const oneAtATime = fewAnswers(1)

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

/** The entry that a reference is added to without its form. */
function openTarget(
  request: FastifyRequest,
  item: NonNullable<AddReferenceRequest['directlyAddTo']>,
  role: string,
): EntryPlace {
  const target = findByItem(request.server.db, { type: '', ID: 0, taskID: 0, dayID: 0, ...item })
  // Whoever may comment may say what she made of it. All else belongs to the entry, and comes with its form.
  const mayAdd =
    target && role.endsWith('/followUp') && openEntry(request, target).rights(sessionOf(request).userID).comment
  if (!mayAdd) throw new Refusal(403, 'You are not allowed to do this.')
  return target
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

  app.post(
    `/${base}/getTicket`,
    { config, schema: { body: record<TicketRequest>({}, { poolId: idOrNull, userID: idOrNull }) } },
    async (request): Promise<TicketAnswer> => {
      await sweepFiles(app)
      const poolID = firstPool(request, request.body) || null
      const ticket = openUploads(db, sessionOf(request).userID, poolID)
      const files = poolID ? sessionFiles(db, openForm(request, ticket)).map(({ ID }) => ID) : undefined
      return { success: true, ticket, maxFileSize: settings.uploadLimit, files }
    },
  )

  app.post(`/${base}/add`, { config, bodyLimit: mostBytes }, async request =>
    receiveFile(request, { mostBytes, onlyPictures }),
  )

  app.post(
    `/${base}/addRef`,
    {
      // It is kept as it comes, and everybody who opens the entry gets it.
      bodyLimit: 100_000,
      schema: {
        body: record<AddReferenceRequest>(
          { ticket, role: text(100, 1) },
          {
            item: { type: 'object', nullable: true },
            hidden: { type: 'boolean' },
            replaceIndex: number,
            directlyAddTo: entry,
          },
        ),
      },
    },
    (request): UploadAnswer => {
      const { ticket, item, role, hidden, directlyAddTo, replaceIndex } = request.body
      const target = directlyAddTo && openTarget(request, directlyAddTo, role)
      const file = db.transaction(() => {
        if (replaceIndex) takeOut(db, openForm(request, ticket), [replaceIndex])
        const poolID = target ? poolFor(db, target) : null
        return keep(request, ticket, { poolID, role, item: JSON.stringify(item ?? null), hidden: hidden ? 1 : 0 })
      })
      return { success: true, files: [attachmentRecord(file)] }
    },
  )

  app.post(
    `/${base}/addCopies`,
    { schema: { body: record<AddCopiesRequest>({ ticket, poolId: id }, { indexes: numbers }) } },
    (request): UploadAnswer => {
      const { ticket, indexes } = request.body
      const poolID = readablePool(request, request.body)
      const copies = db.transaction(() => copyIntoForm(db, openForm(request, ticket), poolID, indexes))
      return { success: true, files: copies.map(attachmentRecord) }
    },
  )

  app.post(
    `/${base}/remove`,
    {
      config,
      schema: { body: record<RemoveRequest>({ ticket }, { index: number, indexes: numbers, shown: numbers }) },
    },
    (request): Answer => {
      const { ticket, index, indexes = [], shown } = request.body
      db.transaction(() => {
        const session = openForm(request, ticket)
        const unseen = shown ? unseenIn(db, session, shown) : []
        takeOut(db, session, [...(index === undefined ? [] : [index]), ...indexes, ...unseen])
      })
      return { success: true }
    },
  )

  const fraction = { type: 'number', minimum: 0, maximum: 1 }
  const percentages = record({ top: fraction, left: fraction, height: fraction, width: fraction })
  app.post(
    `/${base}/cropImage`,
    { config, schema: { body: record<CropRequest>({ ticket, index: number, newPicturePercentages: percentages }) } },
    async (request): Promise<CropAnswer> => {
      const { ticket, index, newPicturePercentages: part } = request.body
      const old = findFile(request, ticket, index)
      const stored = await cutPicture(settings.dataDir, old, part)
      const file = db.transaction(() => {
        takeOut(db, openForm(request, ticket), [index])
        return keepStored(request, ticket, old.title, stored)
      })
      return { success: true, new: attachmentRecord(file) }
    },
  )

  app.post(
    `/${base}/addExternalLink`,
    { schema: { body: record<AddExternalLinkRequest>({ ticket, link: text(2000, 1) }) } },
    async (request): Promise<UploadAnswer> => {
      const { ticket, link } = request.body
      openForm(request, ticket)
      if (!/^https?:\/\//i.test(link) || !URL.canParse(link)) throw new Refusal(400, 'This is not a web address.')
      const { title, meta } = await linkPreview(link)
      const file = keep(request, ticket, { mimeType: 'link/external', title, link, meta: JSON.stringify(meta) })
      return { success: true, files: [attachmentRecord(file)] }
    },
  )

  const pasted = record({ type: text(20), format: text(20), baseData: { type: 'string' }, hash: number })
  app.post(
    `/${base}/uploadBase64`,
    {
      bodyLimit: mostPasted,
      // Each is held in memory as a whole, several times over.
      onRequest: ({ session }, reply) => oneAtATime(reply, session!.userID),
      schema: {
        body: record<UploadBase64Request>(
          { ticket, baseMedia: { type: 'array', items: pasted, maxItems: 100 } },
          { pastedCount: number },
        ),
      },
    },
    async (request): Promise<PastedImagesAnswer> => ({
      success: true,
      files: await receivePasted(request, request.body),
    }),
  )
}
