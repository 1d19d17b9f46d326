import type {
  AnnouncedID,
  AnnouncementAnswer,
  AnnouncementRecord,
  AnnouncementRequest,
  AnnouncementsAnswer,
  BackgroundsAnswer,
  IsAnnouncedAnswer,
} from '../../../api/entries/announcements.ts'
import type { Answer, Id } from '../../../api/common.ts'
import type { FastifyInstance, FastifyRequest } from 'fastify'
import type { Database } from '../../core/data/database.ts'
import { requireRight } from '../../core/org/rights.ts'
import { sessionOf } from '../../core/org/access.ts'
import { HttpError } from '../../core/httpError.ts'
import {
  idSchema,
  idOrNull,
  objectSchema,
  stringSchema,
  nullableStringSchema,
  timeSchema,
  unused,
} from '../../core/requests/schemas.ts'
import { textsFor } from '../../core/texts.ts'
import { secondsPerMinute, unixNow } from '../../core/time/time.ts'
import { commentCount } from '../commentRows.ts'
import { editVersion, recordEdit } from '../editing/edits.ts'
import { itemOf, type Entry, type EntryRef } from '../entry.ts'
import { entryKinds, findByItem, findEntry, findKind } from '../entryKinds.ts'
import { findPool, poolsOf } from '../files/attachments.ts'
import { applyNewUploads } from '../files/applyUploads.ts'
import { entryReader, requireEntry } from '../requireEntry.ts'
import { findReader } from '../readers.ts'
import { excerpt } from '../richText.ts'
import { backgrounds, backgroundUrl, isBackground } from './backgrounds.ts'

interface Row {
  ID: number
  kind: string
  entryID: number
  dayID: number
  quorlID: number
  /** Empty if the announcement shows the title of the entry, which may change. */
  headline: string
  teaser: string | null
  imgType: AnnouncementRecord['imgType']
  imgKey: string | null
  imgUrl: string | null
  expiration: AnnouncementRecord['expiration']
  expirationTime: number | null
  isForAll: 0 | 1
}

/**
 * Caches recipients by the ID of the announcement. Each app polls every minute, and checking all recipients takes long.
 */
interface RecipientCache {
  /**
   * Caches one recipient of each announcement, preferably one who hasn't read it yet. As long as that user hasn't read
   * it, the other recipients needn't be checked.
   */
  recipients: Map<number, number>
  /**
   * By announcement, when all recipients had read it, in Unix seconds. This isn't checked again for a few minutes: new
   * recipients are rare, and then see the announcement with a delay.
   */
  readTimes: Map<number, number>
}
const recheckSeconds = 10 * secondsPerMinute

/** Whether an announcement is no longer shown: its time has passed, or all recipients have read the entry. */
function isOver(db: Database, { ID, expiration, expirationTime }: Row, entry: Entry, cache: RecipientCache): boolean {
  const now = unixNow()
  if (expiration === 'time') return (expirationTime ?? 0) <= now
  const lastReadTime = cache.readTimes.get(ID) ?? 0
  if (lastReadTime > now - recheckSeconds) return true

  const isUnread = (userID: number) => !findReader(db, entry, userID)?.firstReadTime
  const cachedRecipient = cache.recipients.get(ID)
  if (cachedRecipient && isUnread(cachedRecipient) && entry.isAddressedTo?.(cachedRecipient)) return false

  const recipients = entry.getRecipients?.() ?? []
  if (!recipients.length) return false
  const unreadRecipient = recipients.find(isUnread)
  if (unreadRecipient) {
    cache.recipients.set(ID, unreadRecipient)
    return false
  }
  cache.readTimes.set(ID, now)
  return true
}

/** Whether the user sees an announcement. Entries without recipients are shown to all who may read them. */
function isShownTo(entry: Entry, { ID, isForAll }: Row, userID: number, cache: RecipientCache): boolean {
  if (isForAll || entry.isAddressedTo?.(userID)) return true
  const cachedRecipient = cache.recipients.get(ID)
  const hasOtherRecipient = cachedRecipient && entry.isAddressedTo?.(cachedRecipient)
  if (hasOtherRecipient) return false
  const recipients = entry.getRecipients?.() ?? []
  const [firstRecipient] = recipients
  // For example, a task that isn't assigned yet.
  if (!firstRecipient) return true
  cache.recipients.set(ID, firstRecipient)
  return recipients.includes(userID)
}

/** Returns the ID of the announced entry. Entries with occurrences have a `taskID`. */
const idOf = ({ info, ID }: Entry): AnnouncedID =>
  info?.taskID ? { taskID: info.taskID, dayID: info.dayID ?? 0 } : { ID }

/** Returns the fields for the picture of an announcement. */
function imageFields(db: Database, { imgType, imgKey, imgUrl }: Row, entry: Entry): Partial<AnnouncementRecord> {
  switch (imgType) {
    case 'predefined':
      return imgKey ? { imgKey, predefinedImg: { url: backgroundUrl(imgKey) } } : {}
    case 'url':
      return imgUrl ? { imgUrl } : {}
    case 'upload': {
      const image = poolsOf(db, entry).get('announcement')?.attachements.at(-1)
      return image ? { image, imgUrl: image.fileName } : {}
    }
  }
}

const announcementRecord = (db: Database, row: Row, entry: Entry): AnnouncementRecord => ({
  ID: row.ID,
  itemType: entry.itemType,
  itemID: idOf(entry),
  quorlID: row.quorlID,
  headline: row.headline || entry.title,
  teaser: row.teaser,
  imgType: row.imgType,
  ...imageFields(db, row, entry),
  expiration: row.expiration,
  expirationTime: row.expirationTime,
  showToAllAllowed: !!row.isForAll,
})

/** Returns an excerpt of the entry's text, which is shown if the announcement has no text of its own. */
function excerptOf(db: Database, { kind, ID, dayID }: Entry): string {
  const searchItems = findKind(kind)?.search?.searchItems(db, [ID]) ?? []
  // Of several occurrences with the same text, only the first one is in the search index.
  const occurrence = searchItems.findLast(item => item.dayID <= dayID) ?? searchItems[0]
  return excerpt(occurrence?.texts[0] ?? '', maxExcerptLength)
}
const maxExcerptLength = 200

const rowOf = (db: Database, { kind, ID, dayID }: Entry) =>
  db.get<Row>('SELECT * FROM announcements WHERE kind = ? AND entryID = ? AND dayID = ?', kind, ID, dayID)

/** The announcement has its own edit history, separate from that of the entry. */
const announcementRef = ({ kind, ID, dayID }: EntryRef): EntryRef => ({ kind: `${kind}/announcement`, ID, dayID })

const maxShown = 20

interface Item {
  itemType?: string
  itemID: { ID?: Id; taskID?: Id; dayID?: Id | null }
}

const item = {
  itemType: stringSchema(50),
  itemID: objectSchema({}, { ID: idSchema, taskID: idSchema, dayID: idOrNull }),
}

/** Returns the entry to announce. Some requests don't contain its type. */
function findItem(db: Database, { itemType, itemID }: Item): Entry | undefined {
  const types = itemType ? [itemType] : entryKinds().map(({ name }) => name)
  for (const type of types) {
    const entry = findByItem(db, { ID: 0, taskID: 0, dayID: 0, ...itemID, type })
    if (entry) return entry
  }
}

/** Throws if the form has no valid picture, or no time for an announcement that ends at a certain time. */
function requireValidForm({ expiration, expirationTime, imgType, imgKey = '', imgUrl = '' }: AnnouncementRequest) {
  if (expiration === 'time' && !expirationTime) throw new HttpError(400, 'Please choose how long to show it')
  if (imgType === 'predefined' && !isBackground(imgKey)) throw new HttpError(400, 'Please choose a picture first.')
  if (imgType === 'url' && !/^https?:\/\/[^\s]+$/i.test(imgUrl))
    throw new HttpError(400, 'This isn’t a valid web address.')
}

/** Returns the columns that the form sets. */
function rowToSave(body: AnnouncementRequest, entry: Entry): Omit<Row, 'ID'> {
  const { imgType, expiration } = body
  const headline = body.headline.trim()
  return {
    kind: entry.kind,
    entryID: entry.ID,
    dayID: entry.dayID,
    quorlID: entry.quorlID,
    headline: headline === entry.title ? '' : headline,
    teaser: body.teaser?.trim() || null,
    imgType,
    imgKey: imgType === 'predefined' ? body.imgKey! : null,
    imgUrl: imgType === 'url' ? body.imgUrl! : null,
    expiration,
    expirationTime: expiration === 'time' ? body.expirationTime! : null,
    isForAll: body.showToAllAllowed ? 1 : 0,
  }
}

/** Routes for announcements: entries that are shown on top of home pages for a while. */
export function announcements(app: FastifyInstance) {
  const { db } = app
  const cache: RecipientCache = { recipients: new Map(), readTimes: new Map() }

  /** Returns the entry to announce, or throws if the user may not make announcements in its hotel. */
  function requireItem(request: FastifyRequest, item: Item): Entry {
    const entryRef = findItem(db, item)
    if (!entryRef) throw new HttpError(404, 'This no longer exists.')
    const entry = requireEntry(request, entryRef)
    requireRight(request, entry.quorlID, 'announcement', 'edit')
    return entry
  }

  app.get('/home/getAnnouncementBackgrounds', (request): BackgroundsAnswer => {
    const imgs = backgrounds(textsFor(db, sessionOf(request).userID))
    return { success: true, imgs }
  })

  app.post(
    '/home/isAnnounced',
    { schema: { body: objectSchema<Item>({ itemID: item.itemID }, item) } },
    (request): IsAnnouncedAnswer => {
      const entry = requireItem(request, request.body)
      const row = rowOf(db, entry)
      const isActive = !!row && !isOver(db, row, entry, cache)
      return { success: true, isAnnounced: !!row, isActive, editVersion: editVersion(db, announcementRef(entry)) }
    },
  )

  app.post(
    '/home/getAnnouncement',
    { schema: { body: objectSchema<Item>({ itemID: item.itemID }, item) } },
    (request): AnnouncementAnswer => {
      const entry = requireItem(request, request.body)
      const row = rowOf(db, entry)
      if (!row) throw new HttpError(404, 'This no longer exists.')
      return { success: true, announcement: announcementRecord(db, row, entry) }
    },
  )

  const form = objectSchema<AnnouncementRequest>(
    {
      ...item,
      headline: stringSchema(500),
      imgType: { enum: ['predefined', 'upload', 'url'] },
      expiration: { enum: ['time', 'read'] },
    },
    {
      announcementID: idSchema,
      quorlID: unused,
      teaser: nullableStringSchema(5000),
      imgKey: stringSchema(50),
      imgTicket: stringSchema(200),
      imgUrl: stringSchema(2000),
      expirationTime: timeSchema,
      showToAllAllowed: { type: 'boolean' },
      editVersion: idSchema,
    },
  )
  app.post('/home/editAnnouncement', { schema: { body: form } }, (request): AnnouncementAnswer => {
    const { body } = request
    const { userID } = sessionOf(request)
    const entry = requireItem(request, body)
    const previous = rowOf(db, entry)
    const isDeletedByOther = body.announcementID && previous?.ID !== Number(body.announcementID)
    if (isDeletedByOther) throw new HttpError(404, 'This no longer exists.')
    requireValidForm(body)

    const row = rowToSave(body, entry)
    db.transaction(() => {
      recordEdit(request, announcementRef(entry))
      if (previous) {
        db.update('announcements', previous.ID, row)
        cache.readTimes.delete(previous.ID)
      } else {
        db.insert('announcements', { ...row, createrID: userID, createTime: unixNow() })
      }
      if (row.imgType !== 'upload') return
      applyNewUploads(db, { ticket: body.imgTicket, userID }, entry, 'announcement')
      if (!findPool(db, entry, 'announcement')) throw new HttpError(400, 'Please choose a picture first.')
    })
    return { success: true, announcement: announcementRecord(db, rowOf(db, entry)!, entry) }
  })

  app.post(
    '/home/deleteAnnouncement',
    { schema: { body: objectSchema<{ announcementID: Id }>({ announcementID: idSchema }) } },
    (request): Answer => {
      const row = db.get<Row>('SELECT * FROM announcements WHERE ID = ?', Number(request.body.announcementID))
      const entry = row && findEntry(db, { kind: row.kind, ID: row.entryID, dayID: row.dayID })
      if (!entry) return { success: true }
      requireRight(request, requireEntry(request, entry).quorlID, 'announcement', 'edit')
      db.transaction(() => {
        db.run('DELETE FROM announcements WHERE ID = ?', row.ID)
        const pool = findPool(db, entry, 'announcement')
        if (pool) db.run('DELETE FROM attachmentPools WHERE ID = ?', pool.ID)
      })
      return { success: true }
    },
  )

  app.post('/home/getAnnouncements', (request): AnnouncementsAnswer => {
    const session = sessionOf(request)
    const { quorlIDs, findReadable } = entryReader(db, session)
    const rows = db.all<Row>(
      `SELECT * FROM announcements
       WHERE quorlID IN (SELECT value FROM json_each(?)) AND (expiration != 'time' OR expirationTime > ?)
       ORDER BY createTime DESC LIMIT 200`,
      JSON.stringify(quorlIDs),
      unixNow(),
    )
    const records: AnnouncementRecord[] = []
    for (const row of rows) {
      if (records.length === maxShown) break
      const entry = findReadable({ kind: row.kind, ID: row.entryID, dayID: row.dayID })
      if (!entry || isOver(db, row, entry, cache) || !isShownTo(entry, row, session.userID, cache)) continue
      const itemObj = {
        ...itemOf(entry),
        ID: entry.ID,
        ...entry.info,
        commentCount: commentCount(db, entry),
        createrID: entry.createrID,
      }
      records.push({ ...announcementRecord(db, row, entry), teaser: row.teaser ?? excerptOf(db, entry), itemObj })
    }
    return { success: true, announcements: records }
  })
}
