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
import { requireRight } from '../../core/house/rights.ts'
import { sessionOf } from '../../core/house/access.ts'
import { Refusal } from '../../core/refusal.ts'
import { id, idOrNull, record, text, textOrNull, time, unused } from '../../core/requests/schemas.ts'
import { textsFor } from '../../core/texts.ts'
import { minute, unixNow } from '../../core/time/time.ts'
import { commentCount } from '../commentRows.ts'
import { editVersion, noteEdit } from '../editing/edits.ts'
import { itemOf, type Entry, type EntryPlace } from '../entry.ts'
import { entryKinds, findByItem, findEntry, findKind } from '../entryKinds.ts'
import { findPool, poolsOf } from '../files/attachments.ts'
import { takeNewUploads } from '../files/takeUploads.ts'
import { entryReader, openEntry } from '../openEntry.ts'
import { readerRow } from '../readers.ts'
import { excerpt } from '../richText.ts'
import { backgrounds, backgroundUrl, isBackground } from './backgrounds.ts'

interface Row {
  ID: number
  kind: string
  entryID: number
  dayID: number
  quorlID: number
  /** Empty where it is the title of the entry, which may change. */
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
 * What is known of announcements, by their ids. Each app asks every minute, and to go through all whom one is for takes its
 * time.
 */
interface Known {
  /** Somebody whom it is for, at best who hadn't read it yet: mostly nothing has changed for her. */
  one: Map<number, number>
  /** When everybody had read it. Few come to it later, and they may wait for a while. */
  over: Map<number, number>
}
const patience = 10 * minute

function isOver(db: Database, { ID, expiration, expirationTime }: Row, entry: Entry, known: Known): boolean {
  if (expiration === 'time') return (expirationTime ?? 0) <= unixNow()
  if ((known.over.get(ID) ?? 0) > unixNow() - patience) return true
  const isUnread = (userID: number) => !readerRow(db, entry, userID)?.firstReadTime
  const one = known.one.get(ID)
  if (one && isUnread(one) && entry.isAddressedTo?.(one)) return false
  const people = entry.addressees?.() ?? []
  const next = people.find(isUnread)
  if (next) known.one.set(ID, next)
  else if (people.length) known.over.set(ID, unixNow())
  return people.length > 0 && !next
}

/** What still has to be handed out is addressed to nobody yet, and shown to all who may read it. */
function isFor(entry: Entry, { ID, isForAll }: Row, userID: number, known: Known): boolean {
  if (isForAll || entry.isAddressedTo?.(userID)) return true
  const one = known.one.get(ID)
  if (one && entry.isAddressedTo?.(one)) return false
  const people = entry.addressees?.() ?? []
  if (people[0]) known.one.set(ID, people[0])
  return !people.length || people.includes(userID)
}

const idOf = ({ info, ID }: Entry): AnnouncedID =>
  info?.taskID ? { taskID: info.taskID, dayID: info.dayID ?? 0 } : { ID }

function announcementRecord(db: Database, row: Row, entry: Entry): AnnouncementRecord {
  const [image] = poolsOf(db, entry).get('announcement')?.attachements.slice(-1) ?? []
  const { ID, quorlID, headline, teaser, imgType, imgKey, imgUrl, expiration, expirationTime } = row
  return {
    ID,
    itemType: entry.itemType,
    itemID: idOf(entry),
    quorlID,
    headline: headline || entry.title,
    teaser,
    imgType,
    ...(imgType === 'predefined' && imgKey && { imgKey, predefinedImg: { url: backgroundUrl(imgKey) } }),
    ...(imgType === 'url' && imgUrl && { imgUrl }),
    ...(imgType === 'upload' && image && { image, imgUrl: image.fileName }),
    expiration,
    expirationTime,
    showToAllAllowed: !!row.isForAll,
  }
}

/** What stands below the headline where nobody has written anything for it. */
function startOf(db: Database, { kind, ID, dayID }: Entry): string {
  const days = findKind(kind)?.search?.findables(db, [ID]) ?? []
  const own = days.findLast(day => day.dayID <= dayID) ?? days[0]
  return excerpt(own?.texts[0] ?? '', longestStart)
}
const longestStart = 200

const rowOf = (db: Database, { kind, ID, dayID }: Entry) =>
  db.get<Row>('SELECT * FROM announcements WHERE kind = ? AND entryID = ? AND dayID = ?', kind, ID, dayID)

/** By this its changes are told apart from those of the entry itself. */
const placeOf = ({ kind, ID, dayID }: EntryPlace): EntryPlace => ({ kind: `${kind}/announcement`, ID, dayID })

const mostShown = 20

interface Item {
  itemType?: string
  itemID: { ID?: Id; taskID?: Id; dayID?: Id | null }
}

const item = { itemType: text(50), itemID: record({}, { ID: id, taskID: id, dayID: idOrNull }) }

/** What stands on top of everybody's home page for a while. */
export function announcements(app: FastifyInstance) {
  const { db } = app
  const known: Known = { one: new Map(), over: new Map() }

  /** The entry, for somebody who may announce what is in its quorl. */
  function openItem(request: FastifyRequest, { itemType, itemID }: Item): Entry {
    const kinds = itemType ? [itemType] : entryKinds().map(({ name }) => name)
    const found = kinds.map(type => findByItem(db, { ID: 0, taskID: 0, dayID: 0, ...itemID, type })).find(Boolean)
    if (!found) throw new Refusal(404, 'This no longer exists.')
    const entry = openEntry(request, found)
    requireRight(request, entry.quorlID, 'announcement', 'edit')
    return entry
  }

  app.get('/home/getAnnouncementBackgrounds', (request): BackgroundsAnswer => {
    const imgs = backgrounds(textsFor(db, sessionOf(request).userID))
    return { success: true, imgs }
  })

  app.post(
    '/home/isAnnounced',
    { schema: { body: record<Item>({ itemID: item.itemID }, item) } },
    (request): IsAnnouncedAnswer => {
      const entry = openItem(request, request.body)
      const row = rowOf(db, entry)
      const isActive = !!row && !isOver(db, row, entry, known)
      return { success: true, isAnnounced: !!row, isActive, editVersion: editVersion(db, placeOf(entry)) }
    },
  )

  app.post(
    '/home/getAnnouncement',
    { schema: { body: record<Item>({ itemID: item.itemID }, item) } },
    (request): AnnouncementAnswer => {
      const entry = openItem(request, request.body)
      const row = rowOf(db, entry)
      if (!row) throw new Refusal(404, 'This no longer exists.')
      return { success: true, announcement: announcementRecord(db, row, entry) }
    },
  )

  const form = record<AnnouncementRequest>(
    {
      ...item,
      headline: text(500),
      imgType: { enum: ['predefined', 'upload', 'url'] },
      expiration: { enum: ['time', 'read'] },
    },
    {
      announcementID: id,
      quorlID: unused,
      teaser: textOrNull(5000),
      imgKey: text(50),
      imgTicket: text(200),
      imgUrl: text(2000),
      expirationTime: time,
      showToAllAllowed: { type: 'boolean' },
      editVersion: id,
    },
  )
  app.post('/home/editAnnouncement', { schema: { body: form } }, (request): AnnouncementAnswer => {
    const { body } = request
    const { userID } = sessionOf(request)
    const entry = openItem(request, body)
    const former = rowOf(db, entry)
    // Somebody else has taken it off the home page.
    if (body.announcementID && former?.ID !== Number(body.announcementID)) {
      throw new Refusal(404, 'This no longer exists.')
    }
    if (body.expiration === 'time' && !body.expirationTime) throw new Refusal(400, 'Please choose how long to show it')
    const { imgType } = body
    if (imgType === 'predefined' && !isBackground(body.imgKey ?? ''))
      throw new Refusal(400, 'Please choose a picture first.')
    if (imgType === 'url' && !/^https?:\/\/[^\s]+$/i.test(body.imgUrl ?? '')) {
      throw new Refusal(400, 'This is not a web address.')
    }
    const headline = body.headline.trim()
    const row = {
      kind: entry.kind,
      entryID: entry.ID,
      dayID: entry.dayID,
      quorlID: entry.quorlID,
      headline: headline === entry.title ? '' : headline,
      teaser: body.teaser?.trim() || null,
      imgType,
      imgKey: imgType === 'predefined' ? body.imgKey! : null,
      imgUrl: imgType === 'url' ? body.imgUrl! : null,
      expiration: body.expiration,
      expirationTime: body.expiration === 'time' ? body.expirationTime! : null,
      isForAll: body.showToAllAllowed ? 1 : 0,
    }
    db.transaction(() => {
      noteEdit(request, placeOf(entry))
      if (former) {
        db.update('announcements', former.ID, row)
        known.over.delete(former.ID)
      } else db.insert('announcements', { ...row, createrID: userID, createTime: unixNow() })
      if (imgType === 'upload') takeNewUploads(db, { ticket: body.imgTicket, userID }, entry, 'announcement')
      if (imgType === 'upload' && !findPool(db, entry, 'announcement'))
        throw new Refusal(400, 'Please choose a picture first.')
    })
    return { success: true, announcement: announcementRecord(db, rowOf(db, entry)!, entry) }
  })

  app.post(
    '/home/deleteAnnouncement',
    { schema: { body: record<{ announcementID: Id }>({ announcementID: id }) } },
    (request): Answer => {
      const row = db.get<Row>('SELECT * FROM announcements WHERE ID = ?', Number(request.body.announcementID))
      const entry = row && findEntry(db, { kind: row.kind, ID: row.entryID, dayID: row.dayID })
      if (!entry) return { success: true }
      requireRight(request, openEntry(request, entry).quorlID, 'announcement', 'edit')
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
    const { quorlIDs, find } = entryReader(db, session)
    const rows = db.all<Row>(
      `SELECT * FROM announcements
       WHERE quorlID IN (SELECT value FROM json_each(?)) AND (expiration != 'time' OR expirationTime > ?)
       ORDER BY createTime DESC LIMIT 200`,
      JSON.stringify(quorlIDs),
      unixNow(),
    )
    const shown: AnnouncementRecord[] = []
    for (const row of rows) {
      if (shown.length === mostShown) break
      const entry = find({ kind: row.kind, ID: row.entryID, dayID: row.dayID })
      if (!entry || isOver(db, row, entry, known) || !isFor(entry, row, session.userID, known)) continue
      const itemObj = {
        ...itemOf(entry),
        ID: entry.ID,
        ...entry.info,
        commentCount: commentCount(db, entry),
        createrID: entry.createrID,
      }
      shown.push({ ...announcementRecord(db, row, entry), teaser: row.teaser ?? startOf(db, entry), itemObj })
    }
    return { success: true, announcements: shown }
  })
}
