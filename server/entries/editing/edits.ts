import type { Id } from '../../../api/common.ts'
import type { EditConflict } from '../../../api/entries/templates.ts'
import type { FastifyRequest } from 'fastify'
import type { Database } from '../../core/data/database.ts'
import { sessionOf } from '../../core/house/access.ts'
import { requestKeyOf } from '../../core/requests/answerOnce.ts'
import { Refusal } from '../../core/refusal.ts'
import type { EntryPlace } from '../entry.ts'
import { notificationsChanged } from '../telling/happenings.ts'

type Place = Omit<EntryPlace, 'dayID'>

export const changedByOthers = (conflict: Partial<EditConflict> = {}) =>
  new Refusal(409, 'Somebody else has changed this entry in the meantime. Please check it and save again.', conflict)

const isDraft = (db: Database, { kind, ID }: Place) =>
  !!db.get('SELECT 1 FROM templates WHERE kind = ? AND entryID = ? AND isDraft = 1', kind, ID)

/** Grows with each change of what its form shows. Those under the `ownKey` don't count. */
export const editVersion = (db: Database, { kind, ID }: Place, ownKey = ''): number =>
  db.get<{ version: number }>(
    `SELECT coalesce(max(ID), 0) AS version FROM entryEdits
     WHERE kind = ?1 AND entryID = ?2 AND NOT (requestKey = ?3 AND ?3 != '')`,
    kind,
    ID,
    ownKey,
  )!.version

// A change counts for the whole entry: it is not forgotten with one of its days.
function write(db: Database, { kind, ID }: Place, userID: number, requestKey = '') {
  // Drafts are kept each minute, and one device only asks whether another was faster.
  if (isDraft(db, { kind, ID })) db.run('DELETE FROM entryEdits WHERE kind = ? AND entryID = ?', kind, ID)
  db.insert('entryEdits', { kind, entryID: ID, dayID: -1, userID, requestKey })
}

const add = (request: FastifyRequest, place: Place) =>
  write(request.server.db, place, sessionOf(request).userID, requestKeyOf(request))

/**
 * To be called by whatever changes something that the form of an entry shows, without being that form. It is never
 * refused, but a form that was opened before hears of it.
 */
export const noteChange = (request: FastifyRequest, place: Place) => void add(request, place)

/** The same for what comes with time, in somebody's name. */
export const noteChangeOf = (db: Database, place: Place, userID: number) => write(db, place, userID)

/**
 * To be called by whatever saves the form of an entry that is there, in the transaction that does so. A form that was
 * opened before somebody else's change would undo it unseen, so it is refused. One that doesn't say from when it is goes
 * over all.
 */
export function noteEdit(
  request: FastifyRequest,
  { kind, ID }: Place,
  known = (request.body as { editVersion?: Id }).editVersion,
) {
  const { db } = request.server
  const { userID } = sessionOf(request)
  // A form whose answer got lost comes again, maybe with other words: its own change is nobody else's.
  const key = requestKeyOf(request) ?? ''
  const others = db.all<{ name: string; isOwn: 0 | 1 }>(
    `SELECT name, userID = ?4 AS isOwn FROM entryEdits JOIN users ON users.ID = userID
     WHERE kind = ?1 AND entryID = ?2 AND entryEdits.ID > ?3 AND NOT (userID = ?4 AND requestKey = ?5 AND ?5 != '')
     GROUP BY userID ORDER BY max(entryEdits.ID) DESC`,
    kind,
    ID,
    Number(known ?? Number.MAX_SAFE_INTEGER),
    userID,
    key,
  )
  if (others.length) {
    throw changedByOthers({
      changedBy: others.map(({ name }) => name),
      ...(others.every(({ isOwn }) => isOwn) && { isOwn: true }),
    })
  }
  add(request, { kind, ID })
  // She may have taken it from people whose bells show its words: they look again.
  const told = db.all<{ userID: number }>(
    'SELECT DISTINCT userID FROM notifications WHERE kind = ? AND entryID = ? AND isOpen = 1',
    kind,
    ID,
  )
  notificationsChanged(db, JSON.stringify(told.map(one => one.userID)))
}
