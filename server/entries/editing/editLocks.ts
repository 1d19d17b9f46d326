import type { Answer, Id } from '../../../api/common.ts'
import { areas, findEntryType } from '../../../api/org/entryTypes.ts'
import type { Editing, EditLock } from '../../../api/entries/templates.ts'
import type { FastifyInstance, FastifyRequest } from 'fastify'
import type { Database } from '../../core/data/database.ts'
import { sessionOf } from '../../core/org/access.ts'
import { HttpError } from '../../core/httpError.ts'
import { idSchema, objectSchema } from '../../core/requests/schemas.ts'
import { secondsPerMinute, unixNow } from '../../core/time/time.ts'
import type { EntryRef } from '../entry.ts'
import { editVersion } from './edits.ts'
import { findByItem } from '../entryKinds.ts'
import { requireEntry } from '../requireEntry.ts'

type Body = { Body: EditLock }

/** Locks expire after this time. Open forms refresh their lock every minute. */
const lockTimeoutSeconds = 3 * secondsPerMinute

const isAliveSql = `time > unixepoch() - ${lockTimeoutSeconds}`

const isEditedByOther = (db: Database, { kind, ID }: Omit<EntryRef, 'dayID'>, userID: number) =>
  !!db.get(`SELECT 1 FROM editLocks WHERE kind = ? AND entryID = ? AND userID != ? AND ${isAliveSql}`, kind, ID, userID)

/**
 * Returns whether other users are editing an entry, and its current version. The form needs this to detect edit
 * conflicts.
 */
export const editingOf = (db: Database, entryRef: Omit<EntryRef, 'dayID'>, userID: number): Editing => ({
  isLocked: isEditedByOther(db, entryRef, userID) ? 1 : undefined,
  editVersion: editVersion(db, entryRef),
})

/** Warns users who edit the same entry at the same time. Nobody is blocked: each user has a lock of their own. */
export function editLockRoutes(app: FastifyInstance) {
  const { db } = app
  const types = { enum: Object.keys(areas) }
  const options = { schema: { body: objectSchema<EditLock>({ itemType: types, itemID: idSchema, quorlID: idSchema }) } }

  /**
   * Returns the entry that is being edited. The app may send any entry with occurrences as a task, even an appointment;
   * their IDs don't overlap.
   */
  function entryRefOf({ itemType, itemID }: EditLock): EntryRef {
    const sentRef = { kind: itemType, ID: Number(itemID), dayID: 0 }
    if (!findEntryType(itemType)?.hasOccurrences) return sentRef
    const entry = findByItem(db, { type: itemType, ID: 0, taskID: itemID, dayID: 0 })
    return entry ? { ...sentRef, kind: entry.kind } : sentRef
  }

  function lock(request: FastifyRequest<Body>): { ID: Id } {
    const { userID } = sessionOf(request)
    const entry = requireEntry(request, entryRefOf(request.body))
    if (!entry.rights(userID).edit) throw new HttpError(403, 'You don’t have permission to do this.')
    return db.transaction(() => {
      db.run(`DELETE FROM editLocks WHERE NOT ${isAliveSql}`)
      return db.get<{ ID: number }>(
        `INSERT INTO editLocks (kind, entryID, userID, time) VALUES (?, ?, ?, ?)
         ON CONFLICT DO UPDATE SET time = excluded.time RETURNING ID`,
        entry.kind,
        entry.ID,
        userID,
        unixNow(),
      )!
    })
  }

  app.post('/postWriteLock/lock', options, (request): Answer & { writeLock: { ID: Id } } => ({
    success: true,
    writeLock: lock(request),
  }))
  // Also creates a new lock if the previous one has expired, because the phone was asleep.
  app.post('/postWriteLock/refreshLock', options, (request): Answer & { writeLocks: { ID: Id }[] } => ({
    success: true,
    writeLocks: [lock(request)],
  }))
  app.post('/postWriteLock/unlock', options, (request): Answer & { deletedLocks?: { ID: Id }[] } => {
    const { kind, ID } = entryRefOf(request.body)
    const deletedLocks = db.all<{ ID: number }>(
      'DELETE FROM editLocks WHERE kind = ? AND entryID = ? AND userID = ? RETURNING ID',
      kind,
      ID,
      sessionOf(request).userID,
    )
    return deletedLocks.length ? { success: true, deletedLocks } : { success: false, error: 'no locks found' }
  })
}
