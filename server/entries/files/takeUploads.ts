/**
 * A save makes what its form has collected of the files that the entry has by then: whatever others have made of them stays.
 * Drafts and templates get copies, and give copies to the forms that begin with them. An entry gets the files themselves,
 * which go with it.
 */
import type { Database } from '../../core/data/database.ts'
import type { EntryPlace } from '../entry.ts'
import { findEntry } from '../entryKinds.ts'
import {
  byName,
  copyFiles,
  copyInto,
  fileFolder,
  filesIn,
  findPool,
  nameInSql,
  nameOf,
  poolFor,
  type AttachmentRow,
  type Part,
  type Pool,
} from './attachments.ts'
import { entryOf, savedSession, sessionFiles, type UploadSession } from './uploadSessions.ts'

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
  const brought = newTo(filesIn(db, place, part), files, part)
  const own = JSON.stringify(brought.flatMap(({ ID, poolID }) => (poolID === null ? ID : [])))
  // Those of the former version have just been copied, and stay before what is new.
  const isNewVersion = former && findPool(db, ...former)?.ID !== target
  const change = author.isHidden || isNewVersion ? 'size = 0' : 'poolID = ?1'
  db.run(`UPDATE attachments SET ${change} WHERE ID IN (SELECT value FROM json_each(?2))`, target, own)
  copyInto(db, target, brought)
}

/** Those that aren't there yet. A link may have come twice, as its answer got lost. */
function newTo(there: AttachmentRow[], files: AttachmentRow[], part: Part): AttachmentRow[] {
  const known = byName(there)
  // An answer to a checklist that is sent again brings its photos with another ticket. Elsewhere a text may show both.
  const isAgain = ({ content, title }: AttachmentRow) =>
    part.startsWith('quest/') &&
    content !== null &&
    there.some(file => file.content === content && file.title === title)
  return [...byName(files).values()].filter(file => !known.has(nameOf(file)) && !isAgain(file))
}

/** An answer to an entry, or what stands for it, brings its own files, and not those of the entry. */
export const takeNewUploads = (db: Database, author: Author, place: EntryPlace, part: Part) =>
  takeUploads(db, author, place, part, [place, part])

/** Whether a form began with the files of another entry, such as a draft. Those that are gone were its own. */
function isOfOther(db: Database, { poolID }: UploadSession, entry: EntryPlace): boolean {
  const other = entryOf(db, poolID)
  return !!other && other.ID !== findEntry(db, entry)?.ID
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
