import type { Answer, Id } from '../../../api/common.ts'
import { areas, typeOfWord } from '../../../api/house/entryTypes.ts'
import type { Editing, EditLock } from '../../../api/entries/templates.ts'
import type { FastifyInstance, FastifyRequest } from 'fastify'
import type { Database } from '../../core/data/database.ts'
import { sessionOf } from '../../core/house/access.ts'
import { Refusal } from '../../core/refusal.ts'
import { id, record } from '../../core/requests/schemas.ts'
import { minute, unixNow } from '../../core/time/time.ts'
import type { EntryPlace } from '../entry.ts'
import { editVersion } from './edits.ts'
import { findByItem } from '../entryKinds.ts'
import { openEntry } from '../openEntry.ts'

type Body = { Body: EditLock }

/** Open forms tell of themselves each minute. One that has gone without a word is forgotten soon. */
const longestSilence = 3 * minute

const isAlive = `time > unixepoch() - ${longestSilence}`

const isEdited = (db: Database, { kind, ID }: Omit<EntryPlace, 'dayID'>, userID: number) =>
  !!db.get(`SELECT 1 FROM editLocks WHERE kind = ? AND entryID = ? AND userID != ? AND ${isAlive}`, kind, ID, userID)

/** For the answer of an entry's detail: what its form has to know of others who edit it. */
export const editingOf = (db: Database, place: Omit<EntryPlace, 'dayID'>, userID: number): Editing => ({
  ...(isEdited(db, place, userID) && { isLocked: 1 }),
  editVersion: editVersion(db, place),
})

/** Warns people who are about to edit the same entry. Nobody is kept from it: each has a lock of her own. */
export function editLocks(app: FastifyInstance) {
  const { db } = app
  const types = { enum: Object.keys(areas) }
  const options = { schema: { body: record<EditLock>({ itemType: types, itemID: id, quorlID: id }) } }

  /** What has days may come as a task, appointments too: no id is one of both. */
  function placeOf({ itemType, itemID }: EditLock): EntryPlace {
    const named = typeOfWord(itemType)?.hasDays && findByItem(db, { type: itemType, ID: 0, taskID: itemID, dayID: 0 })
    return { kind: named ? named.kind : itemType, ID: Number(itemID), dayID: 0 }
  }

  function lock(request: FastifyRequest<Body>): { ID: Id } {
    const { userID } = sessionOf(request)
    const entry = openEntry(request, placeOf(request.body))
    if (!entry.rights(userID).edit) throw new Refusal(403, 'You are not allowed to do this.')
    return db.transaction(() => {
      db.run(`DELETE FROM editLocks WHERE NOT ${isAlive}`)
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
  // A phone that slept for a while gets its lock back.
  app.post('/postWriteLock/refreshLock', options, (request): Answer & { writeLocks: { ID: Id }[] } => ({
    success: true,
    writeLocks: [lock(request)],
  }))
  app.post('/postWriteLock/unlock', options, (request): Answer & { deletedLocks?: { ID: Id }[] } => {
    const { kind, ID } = placeOf(request.body)
    const deletedLocks = db.all<{ ID: number }>(
      'DELETE FROM editLocks WHERE kind = ? AND entryID = ? AND userID = ? RETURNING ID',
      kind,
      ID,
      sessionOf(request).userID,
    )
    return deletedLocks.length ? { success: true, deletedLocks } : { success: false, error: 'no locks found' }
  })
}
