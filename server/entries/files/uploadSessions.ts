/**
 * An upload session collects what a form adds to the files of an entry, and what it removes. It is identified by a
 * ticket. Nobody else sees the changes before the form is saved: then `applyUploads.ts` applies them.
 *
 * The form shows (`sessionFiles`) the files that it started with (`poolID` of the session) and those that it has added,
 * without those that it has removed (`uploadRemovals`). The columns of `attachments` say where a file belongs:
 *
 *   ticket  poolID
 *   set     null    added to a form that isn't saved yet: only its user can open the file
 *   set     set     added to a form that was saved: belongs to the entry now
 *   null    set     belongs to an entry: a copy, or a file whose session has expired
 *   null    null    the session has expired before the form was saved: deleted by `createUploadSession`
 *
 * A file is often copied, for instance to a draft or a new version. All copies have the same name (`nameOf`), so files
 * are compared and removed by name, not by ID.
 */
import { hashOf, randomSecret } from '../../core/accounts/secrets.ts'
import type { Database } from '../../core/data/database.ts'
import { HttpError } from '../../core/httpError.ts'
import { secondsPerDay, unixNow } from '../../core/time/time.ts'
import type { EntryRef } from '../entry.ts'
import { findEntry } from '../entryKinds.ts'
import { addFile, byName, nameSql, nameOf, type AttachmentRow } from './attachments.ts'

export interface UploadSession {
  ticket: string
  userID: number
  poolID: number | null
}

/** Upload sessions that weren't used for this time are deleted with their files, even if the form is still open. */
const maxIdleSeconds = 30 * secondsPerDay

export function createUploadSession(db: Database, userID: number, poolID: number | null): string {
  const ticket = randomSecret()
  db.transaction(() => {
    db.run('DELETE FROM uploadSessions WHERE createTime < ?', unixNow() - maxIdleSeconds)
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

/** Returns the upload session of this ticket. Undefined if it has expired, or belongs to another user. */
function findUploadSession(db: Database, ticket: string, userID: number): UploadSession | undefined {
  const session = db.get<UploadSession>(
    'SELECT ticket, userID, poolID FROM uploadSessions WHERE ticket = ? AND userID = ?',
    hashOf(ticket),
    userID,
  )
  if (!session) return undefined
  // Remove the original entry's files from the form if the user may no longer read that entry.
  const isOriginalHidden = entryOf(db, session.poolID)?.mayRead(userID) === false
  return isOriginalHidden ? { ...session, poolID: null } : session
}

/** Keeps a session from expiring, since its form is in use. Storing that once a day is enough. */
function extendUploadSession(db: Database, { ticket }: UploadSession) {
  const now = unixNow()
  db.run(
    'UPDATE uploadSessions SET createTime = ? WHERE ticket = ? AND createTime < ?',
    now,
    ticket,
    now - secondsPerDay,
  )
}

/** Returns the upload session of a form that is being edited, and extends it. Throws if it has expired. */
export function requireUploadSession(db: Database, ticket: string, userID: number): UploadSession {
  const session = findUploadSession(db, ticket, userID)
  // The app recognises this text: it requests a new ticket and retries.
  if (!session) throw new HttpError(400, 'invalidTicket')
  extendUploadSession(db, session)
  return session
}

/**
 * Returns the upload session of a form that is being saved, and extends it, since the form of a draft stays open. Throws
 * if it has expired: the form then keeps its text, and requests a new ticket with the next file.
 */
export function requireSavedSession(db: Database, ticket: string, userID: number): UploadSession {
  const session = findUploadSession(db, ticket, userID)
  if (!session) throw new HttpError(410, 'The files in this form are gone. Please add them again.')
  extendUploadSession(db, session)
  return session
}

/** Returns the entry that a pool of files belongs to. */
export function entryOf(db: Database, poolID: number | null) {
  const entryRef = db.get<EntryRef>('SELECT kind, entryID AS ID, dayID FROM attachmentPools WHERE ID = ?', poolID)
  return entryRef && findEntry(db, entryRef)
}

/** Returns the files that the form shows: those it started with and those it added, without those it removed. */
export const sessionFiles = (db: Database, { ticket, poolID }: UploadSession) =>
  db.all<AttachmentRow>(
    `SELECT * FROM attachments
     WHERE (ticket = ?1 OR poolID = ?2) AND ${nameSql} NOT IN (SELECT name FROM uploadRemovals WHERE ticket = ?1)
     ORDER BY ID`,
    ticket,
    poolID,
  )

/** Whether the form has so many attachments that loading them would delay other requests. */
export const isFull = (db: Database, { ticket, poolID }: UploadSession): boolean =>
  !!db.get<{ isFull: 0 | 1 }>(
    `SELECT count(*) >= 1000 OR total(octet_length(item)) > 1000000 AS isFull
     FROM attachments WHERE ticket = ? OR poolID = ?`,
    ticket,
    poolID,
  )!.isFull

/** Returns how many bytes a user has uploaded to forms that aren't saved yet. */
export const unsavedBytes = (db: Database, userID: number): number =>
  db.get<{ size: number }>(
    `SELECT coalesce(sum(size), 0) AS size FROM uploadSessions JOIN attachments USING (ticket)
     WHERE userID = ? AND attachments.poolID IS NULL`,
    userID,
  )!.size

/**
 * Removes files from a form. Saving the form also removes them from the draft or entry that it is saved to, which may
 * have copies of them.
 */
export function removeFromForm(db: Database, session: UploadSession, IDs: number[]) {
  const { ticket, userID, poolID } = session
  const fileIDs = JSON.stringify(IDs)
  const files = db.all<AttachmentRow>('SELECT * FROM attachments WHERE ID IN (SELECT value FROM json_each(?))', fileIDs)
  // Only remove files that the form started with or has added, and those of entries that the user may edit.
  const mayRemoveFrom = (filePoolID: number | null) =>
    filePoolID === poolID || entryOf(db, filePoolID)?.rights(userID).edit
  const poolIDs = new Set(files.map(file => file.poolID))
  const editablePoolIDs = new Set([...poolIDs].filter(mayRemoveFrom))
  const removableFiles = files.filter(file => file.ticket === ticket || editablePoolIDs.has(file.poolID))
  db.run(
    'DELETE FROM attachments WHERE ticket = ? AND poolID IS NULL AND ID IN (SELECT value FROM json_each(?))',
    ticket,
    fileIDs,
  )
  db.run(
    'INSERT OR IGNORE INTO uploadRemovals (ticket, name) SELECT ?, value FROM json_each(?)',
    ticket,
    JSON.stringify(removableFiles.map(nameOf)),
  )
}

/**
 * Returns the files that a form has added but doesn't show. Files are compared by name, since the form may show a
 * colleague's copy of the same file.
 */
export function filesNotShown(db: Database, session: UploadSession, shownIDs: number[]): number[] {
  const shownFiles = db.all<AttachmentRow>(
    'SELECT * FROM attachments WHERE ID IN (SELECT value FROM json_each(?))',
    JSON.stringify(shownIDs),
  )
  const shownNames = byName(shownFiles)
  const addedFiles = sessionFiles(db, session).filter(({ ticket }) => ticket === session.ticket)
  return addedFiles.filter(file => !shownNames.has(nameOf(file))).map(({ ID }) => ID)
}

/**
 * Adds copies of another entry's files to a form, or only of those in `IDs`. Files that the form has already are not
 * added again. Checklists and links between entries are only copied if `IDs` names them, when the form continues a
 * draft.
 */
export function copyIntoForm(db: Database, session: UploadSession, poolID: number, IDs?: number[]): AttachmentRow[] {
  const existingFiles = byName(sessionFiles(db, session))
  const files = db.all<AttachmentRow>(
    `SELECT * FROM attachments WHERE poolID = ?1 AND iif(?2 IS NULL, role != 'checklist' AND role NOT LIKE '%/%',
       ID IN (SELECT value FROM json_each(?2))) ORDER BY ID`,
    poolID,
    IDs ? JSON.stringify(IDs) : null,
  )
  // Until the form is saved, the copies belong to its user.
  const copyFields = { poolID: null, ticket: session.ticket, createrID: session.userID, size: 0 }
  return files.map(file => existingFiles.get(nameOf(file)) ?? addFile(db, { ...file, ...copyFields }))
}
