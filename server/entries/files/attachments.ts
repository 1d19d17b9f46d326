/**
 * The files of entries. All copies of a file have the same name, by which they are recognised. `uploadSessions.ts`
 * collects what a form adds and removes, and `applyUploads.ts` applies that when the form is saved.
 */
import type {
  AttachmentMeta,
  AttachmentPool,
  AttachmentRecord,
  AttachmentSort,
} from '../../../api/entries/attachments.ts'
import { randomHex } from '../../core/accounts/secrets.ts'
import { omitNulls, type Database } from '../../core/data/database.ts'
import { unixNow } from '../../core/time/time.ts'
import type { EntryRef } from '../entry.ts'
import type { StoredFile } from './storedFile.ts'
import { isPlayable, previewName } from './videoPreview.ts'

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
  /**
   * Bytes on the disk, for the limit on unsaved forms (`unsavedBytes`). 0 for copies of files that are stored anyway.
   */
  size: number
}

/** Path of the files below the server root. The app recognises files in texts by it. */
export const fileFolder = 'uploads/f/'

/** Returns the properties of a file, such as its width and height. Videos also have the address of their preview. */
function metaOf({ role, file, mimeType, meta }: AttachmentRow): AttachmentMeta {
  const record: AttachmentMeta = JSON.parse(meta)
  if (role !== 'video' || !file) return record
  record.preview = fileFolder + previewName(file)
  if (isPlayable(mimeType)) record.mp4 = fileFolder + file
  return record
}

export function attachmentRecord(row: AttachmentRow): AttachmentRecord {
  const path = row.link ?? (row.file ? fileFolder + row.file : '')
  return omitNulls({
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

export type NamedFile = Partial<Pick<AttachmentRow, 'file' | 'link' | 'item'>>

/** Returns the key that all copies of a file have in common, whatever their titles. */
export const nameOf = ({ file, link, item }: NamedFile) => file ?? link ?? item ?? ''
export const nameSql = "coalesce(file, link, item, '')"
export const byName = (files: AttachmentRow[]) => new Map(files.map(file => [nameOf(file), file]))

interface PoolRow extends AttachmentPool {
  ID: number
  kind: string
  entryID: number
  dayID: number
  part: string
}

/**
 * The part of an entry that has its own files: '' for the entry itself, `comment/ID` for a comment, `series` for what
 * each new occurrence gets, `announcement` for the picture on the home page, `version/ID` for a version of an article.
 */
export type Part =
  '' | 'series' | 'announcement' | `comment/${number}` | `quest/${string}` | `result/${number}` | `version/${number}`

export type Pool = [place: EntryRef, part?: Part]

export const findPool = (db: Database, { kind, ID, dayID }: EntryRef, part: Part = '') =>
  db.get<PoolRow>(
    'SELECT * FROM attachmentPools WHERE kind = ? AND entryID = ? AND dayID = ? AND part = ?',
    kind,
    ID,
    dayID,
    part,
  )

/** Returns the ID of the pool with the files of an entry, or of a part of it. Creates the pool if there is none. */
export const poolFor = (db: Database, entryRef: EntryRef, part: Part = ''): number =>
  findPool(db, entryRef, part)?.ID ??
  db.insert('attachmentPools', { kind: entryRef.kind, entryID: entryRef.ID, dayID: entryRef.dayID, part })

/** Returns the files of an entry, or of a part of it. */
export const filesIn = (db: Database, { kind, ID, dayID }: EntryRef, part: Part = '') =>
  db.all<AttachmentRow>(
    `SELECT attachments.* FROM attachmentPools JOIN attachments ON poolID = attachmentPools.ID
     WHERE kind = ? AND entryID = ? AND dayID = ? AND part = ? ORDER BY attachments.ID`,
    kind,
    ID,
    dayID,
    part,
  )

/** Returns the pools of an entry with their files, by part. */
export function poolsOf(db: Database, { kind, ID, dayID }: EntryRef) {
  const keys = [kind, ID, dayID] as const
  const pools = db.all<PoolRow>('SELECT * FROM attachmentPools WHERE kind = ? AND entryID = ? AND dayID = ?', ...keys)
  const rows = db.all<AttachmentRow>(
    `SELECT attachments.* FROM attachmentPools JOIN attachments ON poolID = attachmentPools.ID
     WHERE kind = ? AND entryID = ? AND dayID = ? ORDER BY attachments.ID`,
    ...keys,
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

/** The fields of a record that describe its files. */
export interface PoolFields {
  attachementPoolID: number | '0'
  attachementPool?: { ID: number; sort: AttachmentSort }
  attachements: AttachmentRecord[]
}

export const noFiles: PoolFields = { attachementPoolID: '0', attachements: [] }

const defaults = {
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

/** Inserts a file, with defaults for all missing fields. */
export function addFile(db: Database, file: Partial<AttachmentRow>): AttachmentRow {
  const row = { ...defaults, createTime: unixNow(), ...file }
  if (row.ticket) undoRemoval(db, row.ticket, row)
  // Ignore the ID in `row`: if it was copied, this is the ID of its source.
  return { ...row, ID: db.insert('attachments', { ...row, ID: null }) }
}

/** Adds a file that is stored on the disk. */
export const addStored = (db: Database, { meta, ...stored }: StoredFile, more: Partial<AttachmentRow>) =>
  addFile(db, { ...stored, hash: randomHex(), meta: JSON.stringify(meta), ...more })

/** Undoes the removal of a file from a form, since it was added again. */
export const undoRemoval = (db: Database, ticket: string, file: NamedFile) =>
  db.run('DELETE FROM uploadRemovals WHERE ticket = ? AND name = ?', ticket, nameOf(file))

/** Copies the files of an entry to another one. On the disk they remain the same files. */
export function copyFiles(db: Database, from: EntryRef, fromPart: Part, to: EntryRef, toPart: Part) {
  const files = filesIn(db, from, fromPart)
  if (files.length) copyInto(db, poolFor(db, to, toPart), files)
}

/**
 * Copies changes to other entries: adds the files that were added to an entry since `before`, and removes those that
 * were removed. An entry has at most one checklist, which is replaced only in targets with `hasSameList`.
 */
export function syncFiles(
  db: Database,
  before: AttachmentRow[],
  from: EntryRef,
  targets: [...Pool, hasSameList?: boolean][],
) {
  const previousFiles = byName(before)
  const currentFiles = byName(filesIn(db, from))
  const removedNames = new Set([...previousFiles.keys()].filter(name => !currentFiles.has(name)))
  const addedFiles = [...currentFiles.values()].filter(file => !previousFiles.has(nameOf(file)))
  if (!removedNames.size && !addedFiles.length) return

  const isChecklist = ({ role }: AttachmentRow) => role === 'checklist'
  const currentChecklists = [...currentFiles.values()].filter(isChecklist)
  for (const [target, part = '', hasSameList] of targets) {
    for (const file of filesIn(db, target, part)) {
      const isRemoved = isChecklist(file) ? hasSameList : removedNames.has(nameOf(file))
      if (isRemoved) db.run('DELETE FROM attachments WHERE ID = ?', file.ID)
    }
    const newFiles = addedFiles.filter(file => !isChecklist(file))
    if (hasSameList) newFiles.push(...currentChecklists)
    if (newFiles.length) copyInto(db, poolFor(db, target, part), newFiles)
  }
}

const copiedColumns =
  'role, mimeType, title, file, hash, content, link, item, hidden, meta, createrID, createTime, size'

/** Adds copies of these files to a pool, unless it has them already. On the disk they remain the same files. */
export function copyInto(db: Database, poolID: number, files: AttachmentRow[]) {
  const existingNames = byName(db.all<AttachmentRow>('SELECT * FROM attachments WHERE poolID = ?', poolID))
  const missingFiles = files.filter(file => !existingNames.has(nameOf(file)))
  // Copy the files in one statement, since an occurrence may get hundreds of files, and a series has many occurrences.
  db.run(
    `INSERT INTO attachments (poolID, ${copiedColumns})
     SELECT ?, ${copiedColumns} FROM attachments WHERE ID IN (SELECT value FROM json_each(?)) ORDER BY ID`,
    poolID,
    JSON.stringify(missingFiles.map(({ ID }) => ID)),
  )
}
