import type {
  MemorizedItem,
  ShowOptionsRequest,
  WatchListAddAnswer,
  WatchListAnswer,
  WatchListRequest,
  WatchListType,
} from '../../api/entries/activities.ts'
import type { Answer } from '../../api/common.ts'
import type { FastifyInstance, FastifyRequest } from 'fastify'
import { changeOptions, readOptions } from '../core/accounts/userOptions.ts'
import type { Database } from '../core/data/database.ts'
import { sessionOf } from '../core/org/access.ts'
import { HttpError } from '../core/httpError.ts'
import { idSchema, idOrNull, objectSchema, stringSchema, timeSchema } from '../core/requests/schemas.ts'
import { unixNow } from '../core/time/time.ts'
import { itemOf, type Entry, type EntryRef } from './entry.ts'
import { findByItem } from './entryKinds.ts'
import { resolveActionRequests } from './notifications/notify.ts'
import { entryReader, requireEntry } from './requireEntry.ts'

interface MemorizedRow {
  kind: string
  entryID: number
  dayID: number
  tags: string
  notes: string
  remindTime: number | null
}

const listType = { enum: ['watchList', 'favList'] }
const defaultShowOptions = { watchList: true, favList: false }

function watchListItem(entry: Entry, { tags, notes, remindTime }: MemorizedRow): MemorizedItem {
  const item = itemOf(entry)
  return {
    ...item,
    itemType: entry.watchListType || item.itemType,
    quorlID: entry.quorlID,
    headline: entry.title,
    tags,
    notes,
    creater: { ID: entry.createrID },
    objectCreateTime: { int: entry.createTime },
    remindTime: remindTime || undefined,
  }
}

/** Returns the saved entries of a list, except for those that the user may no longer read. */
function readList(
  db: Database,
  userID: number,
  list: WatchListType,
  findReadable: (entryRef: EntryRef) => Entry | undefined,
): MemorizedItem[] {
  const rows = db.all<MemorizedRow>(
    'SELECT * FROM memorized WHERE userID = ? AND listType = ? ORDER BY createTime DESC',
    userID,
    list,
  )
  const items: MemorizedItem[] = []
  for (const row of rows) {
    const entry = findReadable({ kind: row.kind, ID: row.entryID, dayID: row.dayID })
    if (entry) items.push(watchListItem(entry, row))
  }
  return items
}

/** Routes for the entries that users save for themselves: the watch list, and bookmarks (`favList`). */
export function watchList(app: FastifyInstance) {
  const { db } = app

  app.get('/watchList/get', (request): WatchListAnswer => {
    const session = sessionOf(request)
    const { userID } = session
    const { findReadable } = entryReader(db, session)
    return {
      success: true,
      items: readList(db, userID, 'watchList', findReadable),
      favList: readList(db, userID, 'favList', findReadable),
      showOptions: { ...defaultShowOptions, ...readOptions(db, userID).showOptions },
    }
  })

  type Change = { Params: { type: string }; Body: WatchListRequest }

  /** Returns the entry that a request refers to. Tasks and appointments have the type "tm2". */
  function findEntry({ params, body }: FastifyRequest<Change>): Entry | undefined {
    const { id, taskID = 0, dayID = 0 } = body
    return findByItem(db, { type: params.type, ID: id ?? 0, taskID, dayID })
  }

  const keys = { id: idSchema, taskID: idSchema, dayID: idOrNull, listType }

  app.post<Change>(
    '/watchList/add/:type',
    {
      schema: {
        body: objectSchema<WatchListRequest>(
          {},
          { ...keys, tags: stringSchema(2000), notes: stringSchema(10_000), remindTime: timeSchema },
        ),
      },
    },
    (request): WatchListAddAnswer => {
      const foundEntry = findEntry(request)
      if (!foundEntry) throw new HttpError(404, 'This no longer exists.')
      const entry = requireEntry(request, foundEntry)
      const { userID } = sessionOf(request)
      const { listType = 'watchList', tags, notes, remindTime } = request.body
      const stored = db.get<MemorizedRow>(
        'SELECT * FROM memorized WHERE userID = ? AND listType = ? AND kind = ? AND entryID = ? AND dayID = ?',
        userID,
        listType,
        entry.kind,
        entry.ID,
        entry.dayID,
      )
      // Keep the notes: the device that adds the entry may not know what the user noted on another one.
      const hasNewValues = tags !== undefined || notes !== undefined || !!remindTime
      if (stored && !hasNewValues) return { success: true, item: watchListItem(entry, stored) }
      const row = {
        kind: entry.kind,
        entryID: entry.ID,
        dayID: entry.dayID,
        tags: tags ?? '',
        notes: notes ?? '',
        // Only the watch list has reminders, not the bookmarks.
        remindTime: listType === 'watchList' && remindTime ? Math.ceil(remindTime) : null,
      }
      db.run(
        `INSERT INTO memorized (userID, listType, kind, entryID, dayID, tags, notes, remindTime, createTime)
         VALUES (?, ?, ?, ?, ?, ?, ?, ?, ?)
         ON CONFLICT DO UPDATE SET tags = excluded.tags, notes = excluded.notes, remindTime = excluded.remindTime,
           hasReminded = iif(remindTime IS excluded.remindTime, hasReminded, 0)`,
        userID,
        listType,
        row.kind,
        row.entryID,
        row.dayID,
        row.tags,
        row.notes,
        row.remindTime,
        unixNow(),
      )
      return { success: true, item: watchListItem(entry, row) }
    },
  )

  app.post<Change>(
    '/watchList/remove/:type',
    { schema: { body: objectSchema<Pick<WatchListRequest, keyof typeof keys>>({}, keys) } },
    (request): Answer => {
      const entry = findEntry(request)
      // The device may still list an entry that was deleted.
      if (!entry) return { success: true }
      const { userID } = sessionOf(request)
      const { listType = 'watchList' } = request.body
      db.transaction(() => {
        db.run(
          'DELETE FROM memorized WHERE userID = ? AND listType = ? AND kind = ? AND entryID = ? AND dayID = ?',
          userID,
          listType,
          entry.kind,
          entry.ID,
          entry.dayID,
        )
        if (listType === 'watchList') resolveActionRequests(db, entry, { people: [userID], actions: ['reminder'] })
      })
      return { success: true }
    },
  )

  app.post(
    '/watchList/showOptions',
    { schema: { body: objectSchema<ShowOptionsRequest>({ type: listType, showOptions: { type: 'boolean' } }) } },
    (request): Answer => {
      const { userID } = sessionOf(request)
      const { type, showOptions } = request.body
      changeOptions(db, userID, { showOptions: { ...readOptions(db, userID).showOptions, [type]: showOptions } })
      return { success: true }
    },
  )
}
