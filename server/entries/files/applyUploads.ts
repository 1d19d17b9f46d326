/**
 * When a form is saved, applies what it has added and removed to the current files of the entry, so that changes by
 * others are kept. For example, an entry has a.jpg and b.jpg. Ann removes a.jpg and saves. Ben, whose form still shows
 * both, adds c.jpg and saves: the entry now has b.jpg and c.jpg.
 *
 * The steps, in this order:
 *
 *   1. A new version of an entry gets copies of the files of the previous version.
 *   2. Files that the form has removed are deleted from the entry, also if it has only copies of them.
 *   3. Files that the form has added are moved to the entry, and deleted with it. They are copied instead
 *      - to drafts and templates, since the form continues with its files,
 *      - to new versions, so that they come after the previous files.
 *   4. If the form started with another entry, such as a template or draft, the files of that one are copied.
 *   5. Articles keep files that their text still shows, though a colleague has removed them (`restoreShownFiles`).
 */
import type { Database } from '../../core/data/database.ts'
import type { EntryRef } from '../entry.ts'
import { findEntry } from '../entryKinds.ts'
import {
  byName,
  copyFiles,
  copyInto,
  fileFolder,
  filesIn,
  findPool,
  nameSql,
  nameOf,
  poolFor,
  type AttachmentRow,
  type Part,
  type Pool,
} from './attachments.ts'
import { entryOf, requireSavedSession, sessionFiles, type UploadSession } from './uploadSessions.ts'

interface Author {
  ticket?: string | null
  userID: number
  /** Whether the entry is a draft or a template. It gets copies of the files, since the form continues with them. */
  isHidden?: boolean
}

/**
 * Applies the uploads of a form that is being saved: removes what the form removed from the current files of the entry,
 * or of a part of it, and adds what it added. A new version starts with the files of the `previous` one. Call this in
 * the transaction that saves the rest.
 */
export function applyUploads(db: Database, author: Author, entryRef: EntryRef, part: Part = '', previous?: Pool) {
  if (previous) copyFiles(db, previous[0], previous[1] ?? '', entryRef, part)
  if (!author.ticket) return
  const session = requireSavedSession(db, author.ticket, author.userID)
  // The files that the form started with are added, too, unless they are from this entry: then only its current files
  // count.
  if (previous && !startedElsewhere(db, session, previous[0])) session.poolID = null
  const files = sessionFiles(db, session)
  // Only create a pool if there are files for it.
  const targetPoolID = files.length ? poolFor(db, entryRef, part) : findPool(db, entryRef, part)?.ID
  if (!targetPoolID) return

  db.run(
    `DELETE FROM attachments
     WHERE poolID = ? AND ${nameSql} IN (SELECT name FROM uploadRemovals WHERE ticket = ?)`,
    targetPoolID,
    session.ticket,
  )
  const addedFiles = missingFiles(filesIn(db, entryRef, part), files, part)
  const uploadedFiles = addedFiles.filter(({ poolID }) => poolID === null)
  // A new version has just got copies of the previous files. The new ones are copied as well, not moved, so that they
  // come after these.
  const isNewVersion = previous && findPool(db, ...previous)?.ID !== targetPoolID
  const isCopied = author.isHidden || isNewVersion
  // Once a file is copied to an entry, it no longer counts as unsaved.
  const change = isCopied ? 'size = 0' : 'poolID = ?1'
  db.run(
    `UPDATE attachments SET ${change} WHERE ID IN (SELECT value FROM json_each(?2))`,
    targetPoolID,
    JSON.stringify(uploadedFiles.map(({ ID }) => ID)),
  )
  // This leaves out the files that were moved, since the pool has them already.
  copyInto(db, targetPoolID, addedFiles)
}

/** Returns the files that the entry doesn't have yet. A link may have been sent twice, after a lost response. */
function missingFiles(existing: AttachmentRow[], files: AttachmentRow[], part: Part): AttachmentRow[] {
  const existingNames = byName(existing)
  const isAnswer = part.startsWith('quest/')
  // A checklist answer that is sent again has the same photos, but another ticket. Elsewhere, keep both files, since a
  // text may contain both.
  const isSentAgain = ({ content, title }: AttachmentRow) =>
    isAnswer && content !== null && existing.some(file => file.content === content && file.title === title)
  const distinctFiles = [...byName(files).values()]
  return distinctFiles.filter(file => !existingNames.has(nameOf(file)) && !isSentAgain(file))
}

/**
 * Applies the uploads for a part of an entry, such as its announcement. The files of the entry itself aren't copied.
 */
export const applyNewUploads = (db: Database, author: Author, entryRef: EntryRef, part: Part) =>
  applyUploads(db, author, entryRef, part, [entryRef, part])

/**
 * Whether a form started with the files of another entry, such as a draft. If that entry was deleted, its files count
 * as the form's own.
 */
function startedElsewhere(db: Database, { poolID }: UploadSession, entryRef: EntryRef): boolean {
  const initialEntry = entryOf(db, poolID)
  return !!initialEntry && initialEntry.ID !== findEntry(db, entryRef)?.ID
}

/** Keeps files that the text still shows, though a colleague has removed them from the entry meanwhile. */
export function restoreShownFiles(db: Database, entryRef: EntryRef, part: Part, text: string) {
  // The names without their extensions, since a text may show the preview of a video.
  const shownNames = text.match(new RegExp(`(?<=${fileFolder})\\w+`, 'g'))
  if (!shownNames) return
  const removedFiles = db.all<AttachmentRow>(
    `SELECT attachments.* FROM attachmentPools JOIN attachments ON poolID = attachmentPools.ID
     WHERE kind = ? AND entryID = ? AND substr(file, 1, instr(file, '.') - 1) IN (SELECT value FROM json_each(?))
     GROUP BY file HAVING NOT max(part = ?)`,
    entryRef.kind,
    entryRef.ID,
    JSON.stringify(shownNames),
    part,
  )
  if (removedFiles.length) copyInto(db, poolFor(db, entryRef, part), removedFiles)
}
