import type { Id } from '../../api/common.ts'
import type { Session } from '../core/accounts/sessions.ts'
import type { Database } from '../core/data/database.ts'
import { visibleQuorls } from '../core/org/directory.ts'
import { requireQuorl, sessionOf, type RequestContext } from '../core/org/access.ts'
import { HttpError } from '../core/httpError.ts'
import { idSchema, idOrNull } from '../core/requests/schemas.ts'
import type { Entry, EntryRef } from './entry.ts'
import type { EntryKind } from './entryKind.ts'
import { findEntry } from './entryKinds.ts'

/** The keys by which requests identify an entry. */
export interface Subject {
  taskID?: Id
  dayID?: Id | null
  subjectID?: Id
}

export const subjectKeys = { taskID: idSchema, dayID: idOrNull, subjectID: idSchema }

export const subjectRef = (kind: EntryKind, { taskID, dayID, subjectID }: Subject): EntryRef =>
  kind.hasOccurrences
    ? { kind: kind.name, ID: Number(taskID ?? 0), dayID: Number(dayID ?? 0) }
    : { kind: kind.name, ID: Number(subjectID ?? 0), dayID: 0 }

/**
 * Returns the entry, or throws if the user may not read it in this session. The error doesn't reveal whether the entry
 * exists.
 */
export function requireEntry(request: RequestContext, entryRef: EntryRef): Entry {
  const entry = findEntry(request.server.db, entryRef)
  // The app recognises this text, including the misspelling.
  if (!entry?.mayRead(sessionOf(request).userID)) throw new HttpError(403, 'Read accesss denied')
  requireQuorl(request, entry.quorlID)
  return entry
}

/** For lists: finds the entries that this session may read, and caches them. */
export function entryReader(db: Database, session: Session) {
  const { open } = visibleQuorls(db, session)
  const cache = new Map<string, Entry | undefined>()
  return {
    quorlIDs: open,
    find(entryRef: EntryRef): Entry | undefined {
      const key = `${entryRef.kind} ${entryRef.ID} ${entryRef.dayID}`
      if (!cache.has(key)) {
        const entry = findEntry(db, entryRef)
        cache.set(key, entry && open.includes(entry.quorlID) && entry.mayRead(session.userID) ? entry : undefined)
      }
      return cache.get(key)
    },
  }
}

interface RowOfEntry {
  ID: number
  kind: string
  entryID: number
  dayID: number
}

const maxRounds = 20

/**
 * Returns a page of rows about entries, newest first, without those that the user may not read. `newest` loads up to
 * `size` rows that are older than an ID. The page can be shorter than `size`, or slightly longer.
 */
export function readablePage<Row extends RowOfEntry>(
  find: (entryRef: EntryRef) => Entry | undefined,
  { first, size }: { first?: Id; size: number },
  newest: (before: number) => Row[],
) {
  const found: { row: Row; entry: Entry }[] = []
  let next = Number(first ?? Number.MAX_SAFE_INTEGER)
  let showMore = true
  for (let round = 0; showMore && found.length < size / 2 && round < maxRounds; round++) {
    const rows = newest(next)
    for (const row of rows) {
      const entry = find({ kind: row.kind, ID: row.entryID, dayID: row.dayID })
      if (entry) found.push({ row, entry })
    }
    next = rows.at(-1)?.ID ?? next
    showMore = rows.length === size
  }
  return { found, next, showMore }
}
