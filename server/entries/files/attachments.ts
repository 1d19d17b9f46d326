/**
 * The files of entries. Each has one name in all its copies. What a form makes of them is collected in `uploadSessions.ts`, and
 * what comes of that with its save is done in `takeUploads.ts`.
 */
import type {
  AttachmentMeta,
  AttachmentPool,
  AttachmentRecord,
  AttachmentSort,
} from '../../../api/entries/attachments.ts'
import { randomHex } from '../../core/accounts/secrets.ts'
import { known, type Database } from '../../core/data/database.ts'
import { unixNow } from '../../core/time/time.ts'
import type { EntryPlace } from '../entry.ts'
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

export type Named = Partial<Pick<AttachmentRow, 'file' | 'link' | 'item'>>

/** By this a file is known in all its copies, however it is called there. */
export const nameOf = ({ file, link, item }: Named) => file ?? link ?? item ?? ''
export const nameInSql = "coalesce(file, link, item, '')"
export const byName = (files: AttachmentRow[]) => new Map(files.map(file => [nameOf(file), file]))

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

export type Pool = [place: EntryPlace, part?: Part]

export const findPool = (db: Database, { kind, ID, dayID }: EntryPlace, part: Part = '') =>
  db.get<PoolRow>(
    'SELECT * FROM attachmentPools WHERE kind = ? AND entryID = ? AND dayID = ? AND part = ?',
    kind,
    ID,
    dayID,
    part,
  )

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

/** What was taken off a form comes to it again. */
export const bringAgain = (db: Database, ticket: string, file: Named) =>
  db.run('DELETE FROM uploadRemovals WHERE ticket = ? AND name = ?', ticket, nameOf(file))

/** Gives an entry the files of another one; on the disk they stay the same. */
export function copyFiles(db: Database, from: EntryPlace, fromPart: Part, to: EntryPlace, toPart: Part) {
  const files = filesIn(db, from, fromPart)
  if (files.length) copyInto(db, poolFor(db, to, toPart), files)
}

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

const copied = 'role, mimeType, title, file, hash, content, link, item, hidden, meta, createrID, createTime, size'

/** The same files on the disk under another entry. Taken twice, they are there once. */
export function copyInto(db: Database, poolID: number, files: AttachmentRow[]) {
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
