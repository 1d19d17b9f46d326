/**
 * What a form takes off an entry's files, and what it brings to them, is collected under a ticket. Nobody else sees it before
 * the form is saved.
 */
import { hashOf, randomSecret } from '../../core/accounts/secrets.ts'
import type { Database } from '../../core/data/database.ts'
import { Refusal } from '../../core/refusal.ts'
import { day, unixNow } from '../../core/time/time.ts'
import type { EntryPlace } from '../entry.ts'
import { findEntry } from '../entryKinds.ts'
import { addFile, byName, nameInSql, nameOf, type AttachmentRow } from './attachments.ts'

export interface UploadSession {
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
    throw new Refusal(410, 'The files in this form are gone. Please add them again.')
  }
}

/** The entry that a pool of files belongs to. */
export function entryOf(db: Database, poolID: number | null) {
  const place = db.get<EntryPlace>('SELECT kind, entryID AS ID, dayID FROM attachmentPools WHERE ID = ?', poolID)
  return place && findEntry(db, place)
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
