/**
 * The files of entries. Each has one name in all its copies. A form says what it takes off an entry and what it brings, and
 * its save makes that of the files that the entry has by then: whatever others have made of them stays. Drafts and templates
 * get copies, and give copies to the forms that begin with them. An entry gets the files themselves, which go with it.
 */
import type {
  AttachmentMeta,
  AttachmentPool,
  AttachmentRecord,
  AttachmentSort,
} from '../../../api/entries/attachments.ts'
import { hashOf, randomHex, randomSecret } from '../../core/accounts/secrets.ts'
import { known, type Database } from '../../core/data/database.ts'
import { Refusal } from '../../core/refusal.ts'
import { day, unixNow } from '../../core/time/time.ts'
import type { EntryPlace } from '../entry.ts'
import { findEntry } from '../entryKinds.ts'
import type { StoredFile } from './storedFile.ts'
import { isPlayed, previewOf } from './videoPreview.ts'

export interface AttachmentRow {
  ID: number
  poolID: number | null
  ticket: string | null
  role: string
  mimeType: string
  title: string
  file: string | null
  hash: string
  content: string | null
  link: string | null
  item: string | null
  hidden: 0 | 1
  meta: string
  createrID: number | null
  createTime: number
  /** In bytes, where it came with a form; copies take no room. */
  size: number
}

/** The folder of files below the server root; the app recognises files in texts by it. */
export const fileFolder = 'uploads/f/'

const metaOf = ({ role, file, mimeType, meta }: AttachmentRow): AttachmentMeta => ({
  ...JSON.parse(meta),
  ...(role === 'video' && file && { preview: fileFolder + previewOf(file) }),
  ...(role === 'video' && file && isPlayed(mimeType) && { mp4: fileFolder + file }),
})

export function attachmentRecord(row: AttachmentRow): AttachmentRecord {
  const path = row.link ?? (row.file ? fileFolder + row.file : '')
  return known({
    ID: row.ID,
    index: row.ID,
    role: row.role,
    mimeType: row.mimeType,
    title: row.title,
    fileName: path,
    file_name: path,
    hash: row.hash || null,
    hidden: row.hidden,
    meta: metaOf(row),
    item: row.item && JSON.parse(row.item),
  }) as AttachmentRecord
}

interface PoolRow extends AttachmentPool {
  ID: number
  kind: string
  entryID: number
  dayID: number
  part: string
}

/**
 * '' for the entry's own files, `comment/ID` for those of a comment, `series` for what each new day gets, `announcement`
 * for its picture on the home page, `version/ID` for what one version of an article has.
 */
export type Part =
  '' | 'series' | 'announcement' | `comment/${number}` | `quest/${string}` | `result/${number}` | `version/${number}`

export const findPool = (db: Database, { kind, ID, dayID }: EntryPlace, part: Part = '') =>
  db.get<PoolRow>(
    'SELECT * FROM attachmentPools WHERE kind = ? AND entryID = ? AND dayID = ? AND part = ?',
    kind,
    ID,
    dayID,
    part,
  )

/** The pools of an entry by their part, each with its files. */
export function poolsOf(db: Database, { kind, ID, dayID }: EntryPlace) {
  const place = [kind, ID, dayID] as const
  const pools = db.all<PoolRow>('SELECT * FROM attachmentPools WHERE kind = ? AND entryID = ? AND dayID = ?', ...place)
  const rows = db.all<AttachmentRow>(
    `SELECT attachments.* FROM attachmentPools JOIN attachments ON poolID = attachmentPools.ID
     WHERE kind = ? AND entryID = ? AND dayID = ? ORDER BY attachments.ID`,
    ...place,
  )
  const files = Map.groupBy(rows, row => row.poolID)
  return new Map<string, PoolFields>(
    pools.map(({ ID, sort, part }) => [
      part,
      {
        attachementPoolID: ID,
        attachementPool: { ID, sort },
        attachements: (files.get(ID) ?? []).map(attachmentRecord),
      },
    ]),
  )
}

/** What a record carries of its files. */
export interface PoolFields {
  attachementPoolID: number | '0'
  attachementPool?: { ID: number; sort: AttachmentSort }
  attachements: AttachmentRecord[]
}

export const noFiles: PoolFields = { attachementPoolID: '0', attachements: [] }

type Named = Partial<Pick<AttachmentRow, 'file' | 'link' | 'item'>>

/** By this a file is known in all its copies, however it is called there. */
export const nameOf = ({ file, link, item }: Named) => file ?? link ?? item ?? ''
const nameInSql = "coalesce(file, link, item, '')"
const byName = (files: AttachmentRow[]) => new Map(files.map(file => [nameOf(file), file]))

interface UploadSession {
  ticket: string
  userID: number
  poolID: number | null
}

/** Whoever doesn't touch an open form for longer has to add her files again. */
const longestPause = 30 * day

export function openUploads(db: Database, userID: number, poolID: number | null): string {
  const ticket = randomSecret()
  db.transaction(() => {
    db.run('DELETE FROM uploadSessions WHERE createTime < ?', unixNow() - longestPause)
    db.run('DELETE FROM attachments WHERE poolID IS NULL AND ticket IS NULL')
    db.run(
      'INSERT INTO uploadSessions (ticket, userID, poolID, createTime) VALUES (?, ?, ?, ?)',
      hashOf(ticket),
      userID,
      poolID,
      unixNow(),
    )
  })
  return ticket
}

export function uploadSession(db: Database, ticket: string, userID: number): UploadSession {
  const session = db.get<UploadSession>('SELECT * FROM uploadSessions WHERE ticket = ?', hashOf(ticket))
  // The app asks for a new ticket at these words, and sends once more.
  if (session?.userID !== userID) throw new Refusal(400, 'invalidTicket')
  // Once a day is enough to know that somebody is still at it.
  const now = unixNow()
  db.run('UPDATE uploadSessions SET createTime = ? WHERE ticket = ? AND createTime < ?', now, session.ticket, now - day)
  // It began with an entry that is closed to her by now.
  if (entryOf(db, session.poolID)?.mayRead(userID) === false) session.poolID = null
  return session
}

/** The session of a form that is saved. The form keeps its text, and asks for a new ticket with the next file. */
export function savedSession(db: Database, ticket: string, userID: number): UploadSession {
  try {
    return uploadSession(db, ticket, userID)
  } catch {
    throw new Refusal(410, 'The files of this form are no longer there. Please add them once more.')
  }
}

/** What the form shows: what it began with and what it brought, without what it took off. */
export const sessionFiles = (db: Database, { ticket, poolID }: UploadSession) =>
  db.all<AttachmentRow>(
    `SELECT * FROM attachments
     WHERE (ticket = ?1 OR poolID = ?2) AND ${nameInSql} NOT IN (SELECT name FROM uploadRemovals WHERE ticket = ?1)
     ORDER BY ID`,
    ticket,
    poolID,
  )

/** Has more than anybody looks through: all others would wait whenever it is read. */
export const isFull = (db: Database, { ticket, poolID }: UploadSession): boolean =>
  !!db.get<{ isFull: 0 | 1 }>(
    `SELECT count(*) >= 1000 OR total(octet_length(item)) > 1000000 AS isFull
     FROM attachments WHERE ticket = ? OR poolID = ?`,
    ticket,
    poolID,
  )!.isFull

/** How many bytes somebody has uploaded to forms that aren't saved. */
export const unsavedBytes = (db: Database, userID: number): number =>
  db.get<{ size: number }>(
    `SELECT coalesce(sum(size), 0) AS size FROM uploadSessions JOIN attachments USING (ticket)
     WHERE userID = ? AND attachments.poolID IS NULL`,
    userID,
  )!.size

/**
 * Takes files out of the form. With its save they go from whatever that is saved to, which may have copies of them: a draft,
 * or an entry that the form didn't begin with.
 */
export function takeOut(db: Database, session: UploadSession, IDs: number[]) {
  const { ticket, userID, poolID } = session
  const list = JSON.stringify(IDs)
  const files = db.all<AttachmentRow>('SELECT * FROM attachments WHERE ID IN (SELECT value FROM json_each(?))', list)
  const mayTakeFrom = (pool: number | null) => pool === poolID || entryOf(db, pool)?.rights(userID).edit
  const pools = new Set([...new Set(files.map(file => file.poolID))].filter(mayTakeFrom))
  const names = files.filter(file => file.ticket === ticket || pools.has(file.poolID)).map(nameOf)
  db.run(
    'DELETE FROM attachments WHERE ticket = ? AND poolID IS NULL AND ID IN (SELECT value FROM json_each(?))',
    ticket,
    list,
  )
  db.run(
    'INSERT OR IGNORE INTO uploadRemovals (ticket, name) SELECT ?, value FROM json_each(?)',
    ticket,
    JSON.stringify(names),
  )
}

/** What a form has brought besides all that it `shows`, which may name the same file as a colleague has brought it. */
export function unseenIn(db: Database, session: UploadSession, shows: number[]): number[] {
  const list = JSON.stringify(shows)
  const seen = byName(db.all('SELECT * FROM attachments WHERE ID IN (SELECT value FROM json_each(?))', list))
  const brought = sessionFiles(db, session).filter(({ ticket }) => ticket === session.ticket)
  return brought.flatMap(file => (seen.has(nameOf(file)) ? [] : file.ID))
}

/** What was taken off a form comes to it again. */
export const bringAgain = (db: Database, ticket: string, file: Named) =>
  db.run('DELETE FROM uploadRemovals WHERE ticket = ? AND name = ?', ticket, nameOf(file))

/** The entry that a pool of files belongs to. */
function entryOf(db: Database, poolID: number | null) {
  const place = db.get<EntryPlace>('SELECT kind, entryID AS ID, dayID FROM attachmentPools WHERE ID = ?', poolID)
  return place && findEntry(db, place)
}

/**
 * Gives a form copies of another entry's files, or of some of them. Asked for twice, they are there once. A checklist has to
 * be copied itself, and links between entries belong to those alone, unless the form asks for them: it goes on with a draft.
 */
export function copyIntoForm(db: Database, session: UploadSession, poolID: number, IDs?: number[]): AttachmentRow[] {
  const known = byName(sessionFiles(db, session))
  return db
    .all<AttachmentRow>(
      `SELECT * FROM attachments WHERE poolID = ?1 AND iif(?2 IS NULL, role != 'checklist' AND role NOT LIKE '%/%',
         ID IN (SELECT value FROM json_each(?2))) ORDER BY ID`,
      poolID,
      IDs ? JSON.stringify(IDs) : null,
    )
    .map(
      file =>
        known.get(nameOf(file)) ??
        // Until the form is saved, they are hers.
        addFile(db, { ...file, poolID: null, ticket: session.ticket, createrID: session.userID, size: 0 }),
    )
}

interface Author {
  ticket?: string | null
  userID: number
  /** It is a draft or a template: the form goes on with its files, and leaves copies there. */
  isHidden?: boolean
}

/**
 * The save of a form: what it took off goes from the files that the entry has now, or the part of it, and what it brings
 * comes to them. A new version has now what the `former` one has. To be called in the transaction that saves the rest.
 */
export function takeUploads(db: Database, author: Author, place: EntryPlace, part: Part = '', former?: Pool) {
  if (former) copyFiles(db, former[0], former[1] ?? '', place, part)
  if (!author.ticket) return
  const session = savedSession(db, author.ticket, author.userID)
  // What the form began with comes, too, unless that was this entry: then only what it has now counts.
  if (former && !isOfOther(db, session, former[0])) session.poolID = null
  const files = sessionFiles(db, session)
  const target = files.length ? poolFor(db, place, part) : findPool(db, place, part)?.ID
  if (!target) return

  db.run(
    `DELETE FROM attachments
     WHERE poolID = ? AND ${nameInSql} IN (SELECT name FROM uploadRemovals WHERE ticket = ?)`,
    target,
    session.ticket,
  )
  const there = filesIn(db, place, part)
  const known = byName(there)
  // An answer to a checklist that is sent again brings its photos with another ticket. Elsewhere a text may show both.
  const isAgain = ({ content, title }: AttachmentRow) =>
    part.startsWith('quest/') &&
    content !== null &&
    there.some(file => file.content === content && file.title === title)
  // A link may have come twice, as its answer got lost.
  const brought = [...byName(files).values()].filter(file => !known.has(nameOf(file)) && !isAgain(file))
  const own = JSON.stringify(brought.flatMap(({ ID, poolID }) => (poolID === null ? ID : [])))
  // Those of the former version have just been copied, and stay before what is new.
  const isNewVersion = former && findPool(db, ...former)?.ID !== target
  const change = author.isHidden || isNewVersion ? 'size = 0' : 'poolID = ?1'
  db.run(`UPDATE attachments SET ${change} WHERE ID IN (SELECT value FROM json_each(?2))`, target, own)
  copyInto(db, target, brought)
}

/** An answer to an entry, or what stands for it, brings its own files, and not those of the entry. */
export const takeNewUploads = (db: Database, author: Author, place: EntryPlace, part: Part) =>
  takeUploads(db, author, place, part, [place, part])

/** The entry's pool, or that of a part of it, made when there is none yet. */
export const poolFor = (db: Database, place: EntryPlace, part: Part = ''): number =>
  findPool(db, place, part)?.ID ??
  db.insert('attachmentPools', { kind: place.kind, entryID: place.ID, dayID: place.dayID, part })

/** The files of an entry, or of a part of it. */
export const filesIn = (db: Database, { kind, ID, dayID }: EntryPlace, part: Part = '') =>
  db.all<AttachmentRow>(
    `SELECT attachments.* FROM attachmentPools JOIN attachments ON poolID = attachmentPools.ID
     WHERE kind = ? AND entryID = ? AND dayID = ? AND part = ? ORDER BY attachments.ID`,
    kind,
    ID,
    dayID,
    part,
  )

/** Gives an entry the files of another one; on the disk they stay the same. */
export function copyFiles(db: Database, from: EntryPlace, fromPart: Part, to: EntryPlace, toPart: Part) {
  const files = filesIn(db, from, fromPart)
  if (files.length) copyInto(db, poolFor(db, to, toPart), files)
}

type Pool = [place: EntryPlace, part?: Part]

/**
 * What has come to an entry's files since they were these, and what has gone, comes and goes elsewhere, too. There is one
 * checklist at most: its place among the files is taken where the same one counts now.
 */
export function followFiles(
  db: Database,
  before: AttachmentRow[],
  from: EntryPlace,
  others: [...Pool, hasSameList?: boolean][],
) {
  const [had, has] = [byName(before), byName(filesIn(db, from))]
  const gone = new Map([...had].filter(([name]) => !has.has(name)))
  const added = [...has].flatMap(([name, file]) => (had.has(name) ? [] : file))
  if (!gone.size && !added.length) return
  const isList = ({ role }: AttachmentRow) => role === 'checklist'
  const lists = [...has.values()].filter(isList)
  for (const [place, part = '', hasSameList] of others) {
    const goes = (file: AttachmentRow) => (isList(file) ? hasSameList : gone.has(nameOf(file)))
    for (const file of filesIn(db, place, part)) if (goes(file)) db.run('DELETE FROM attachments WHERE ID = ?', file.ID)
    const taken = [...added.filter(file => !isList(file)), ...(hasSameList ? lists : [])]
    if (taken.length) copyInto(db, poolFor(db, place, part), taken)
  }
}

/** A text may still show what a colleague has taken out of its entry meanwhile: then that stays. */
export function keepShown(db: Database, place: EntryPlace, part: Part, text: string) {
  const shown = text.match(new RegExp(`(?<=${fileFolder})\\w+`, 'g'))
  if (!shown) return
  const missing = db.all<AttachmentRow>(
    `SELECT attachments.* FROM attachmentPools JOIN attachments ON poolID = attachmentPools.ID
     WHERE kind = ? AND entryID = ? AND substr(file, 1, instr(file, '.') - 1) IN (SELECT value FROM json_each(?))
     GROUP BY file HAVING NOT max(part = ?)`,
    place.kind,
    place.ID,
    JSON.stringify(shown),
    part,
  )
  if (missing.length) copyInto(db, poolFor(db, place, part), missing)
}

/** Whether a form began with the files of another entry, such as a draft. Those that are gone were its own. */
function isOfOther(db: Database, { poolID }: UploadSession, entry: EntryPlace): boolean {
  const other = entryOf(db, poolID)
  return !!other && other.ID !== findEntry(db, entry)?.ID
}

const copied = 'role, mimeType, title, file, hash, content, link, item, hidden, meta, createrID, createTime, size'

/** The same files on the disk under another entry. Taken twice, they are there once. */
function copyInto(db: Database, poolID: number, files: AttachmentRow[]) {
  const known = byName(db.all<AttachmentRow>('SELECT * FROM attachments WHERE poolID = ?', poolID))
  const missing = files.filter(file => !known.has(nameOf(file)))
  // All at once: a day of a series may get hundreds, and the series all its days.
  db.run(
    `INSERT INTO attachments (poolID, ${copied})
     SELECT ?, ${copied} FROM attachments WHERE ID IN (SELECT value FROM json_each(?)) ORDER BY ID`,
    poolID,
    JSON.stringify(missing.map(({ ID }) => ID)),
  )
}

const usual = {
  poolID: null,
  ticket: null,
  role: 'attachement',
  mimeType: '',
  title: '',
  file: null,
  hash: '',
  content: null,
  link: null,
  item: null,
  hidden: 0,
  meta: '{}',
  createrID: null,
  size: 0,
} as const

/** What isn't said of it is as usual. */
export function addFile(db: Database, file: Partial<AttachmentRow>): AttachmentRow {
  const row = { ...usual, createTime: unixNow(), ...file }
  if (row.ticket) bringAgain(db, row.ticket, row)
  // A copy comes with the number of its source.
  return { ...row, ID: db.insert('attachments', { ...row, ID: null }) }
}

/** One that lies on the disk. */
export const addStored = (db: Database, { meta, ...stored }: StoredFile, more: Partial<AttachmentRow>) =>
  addFile(db, { ...stored, hash: randomHex(), meta: JSON.stringify(meta), ...more })
