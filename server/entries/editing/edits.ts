import type { Id } from '../../../api/common.ts'
import type { EditConflict } from '../../../api/entries/templates.ts'
import type { FastifyRequest } from 'fastify'
import type { Database } from '../../core/data/database.ts'
import { sessionOf } from '../../core/org/access.ts'
import { idempotencyKeyOf } from '../../core/requests/idempotency.ts'
import { HttpError } from '../../core/httpError.ts'
import type { EntryRef } from '../entry.ts'
import { invalidateNotifications } from '../notifications/notify.ts'

type WholeEntryRef = Omit<EntryRef, 'dayID'>

export const editConflict = (conflict: Partial<EditConflict> = {}) =>
  new HttpError(409, 'Someone else has changed this entry in the meantime. Please check it and save again.', conflict)

const isDraft = (db: Database, { kind, ID }: WholeEntryRef) =>
  !!db.get('SELECT 1 FROM templates WHERE kind = ? AND entryID = ? AND isDraft = 1', kind, ID)

/**
 * Returns the version of an entry's form. Each change increases it, except for those with the idempotency key `ownKey`.
 */
export const editVersion = (db: Database, { kind, ID }: WholeEntryRef, ownKey = ''): number =>
  db.get<{ version: number }>(
    `SELECT coalesce(max(ID), 0) AS version FROM entryEdits
     WHERE kind = ?1 AND entryID = ?2 AND NOT (requestKey = ?3 AND ?3 != '')`,
    kind,
    ID,
    ownKey,
  )!.version

// A change concerns the whole entry, so it must not be deleted with one of its occurrences: hence the `dayID` of -1.
function insertEdit(db: Database, { kind, ID }: WholeEntryRef, userID: number, requestKey = '') {
  // Keep only the last change of a draft, which is enough to detect changes from other devices. Drafts are saved every
  // minute.
  if (isDraft(db, { kind, ID })) db.run('DELETE FROM entryEdits WHERE kind = ? AND entryID = ?', kind, ID)
  db.insert('entryEdits', { kind, entryID: ID, dayID: -1, userID, requestKey })
}

const insertEditOfRequest = (request: FastifyRequest, entryRef: WholeEntryRef) =>
  insertEdit(request.server.db, entryRef, sessionOf(request).userID, idempotencyKeyOf(request))

/**
 * Call this when changing something that the form of an entry shows, without being that form. It is never rejected, but
 * forms that were opened before become outdated.
 */
export const recordChange = (request: FastifyRequest, entryRef: WholeEntryRef) =>
  void insertEditOfRequest(request, entryRef)

/** Like `recordChange()`, for scheduled jobs that act in a user's name. */
export const recordChangeBy = (db: Database, entryRef: WholeEntryRef, userID: number) =>
  insertEdit(db, entryRef, userID)

/**
 * Call this when saving the form of an existing entry, in the same transaction. Throws if the entry was changed since
 * the form was opened, since saving the form would silently undo that. Forms without a version overwrite everything.
 */
export function recordEdit(
  request: FastifyRequest,
  { kind, ID }: WholeEntryRef,
  baseVersion = (request.body as { editVersion?: Id }).editVersion,
) {
  const { db } = request.server
  const { userID } = sessionOf(request)
  // A retry after a lost response may contain other text. The previous attempt is no conflict.
  const ownKey = idempotencyKeyOf(request) ?? ''
  const laterChanges = db.all<{ name: string; isOwn: 0 | 1 }>(
    `SELECT name, userID = ?4 AS isOwn FROM entryEdits JOIN users ON users.ID = userID
     WHERE kind = ?1 AND entryID = ?2 AND entryEdits.ID > ?3 AND NOT (userID = ?4 AND requestKey = ?5 AND ?5 != '')
     GROUP BY userID ORDER BY max(entryEdits.ID) DESC`,
    kind,
    ID,
    Number(baseVersion ?? Number.MAX_SAFE_INTEGER),
    userID,
    ownKey,
  )
  if (laterChanges.length) {
    const isOwn = laterChanges.every(change => change.isOwn)
    throw editConflict({ changedBy: laterChanges.map(({ name }) => name), isOwn: isOwn ? true : undefined })
  }
  insertEditOfRequest(request, { kind, ID })
  // Invalidate the open notifications about the entry: they may show the previous text, or go to users who lost access.
  const notifiedUsers = db.all<{ userID: number }>(
    'SELECT DISTINCT userID FROM notifications WHERE kind = ? AND entryID = ? AND isOpen = 1',
    kind,
    ID,
  )
  invalidateNotifications(db, JSON.stringify(notifiedUsers.map(notified => notified.userID)))
}
