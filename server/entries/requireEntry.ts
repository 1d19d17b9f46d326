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

/** Returns the entry that a request identifies by these keys. */
export function subjectRef(kind: EntryKind, { taskID, dayID, subjectID }: Subject): EntryRef {
  if (kind.hasOccurrences) return { kind: kind.name, ID: Number(taskID ?? 0), dayID: Number(dayID ?? 0) }
  return { kind: kind.name, ID: Number(subjectID ?? 0), dayID: 0 }
}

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
  const { accessibleIDs: quorlIDs } = visibleQuorls(db, session)
  const readableEntries = new Map<string, Entry | undefined>()
  const isReadable = (entry: Entry) => quorlIDs.includes(entry.quorlID) && entry.mayRead(session.userID)
  return {
    quorlIDs,
    findReadable(entryRef: EntryRef): Entry | undefined {
      const key = `${entryRef.kind} ${entryRef.ID} ${entryRef.dayID}`
      if (!readableEntries.has(key)) {
        const entry = findEntry(db, entryRef)
        readableEntries.set(key, entry && isReadable(entry) ? entry : undefined)
      }
      return readableEntries.get(key)
    },
  }
}

interface RowOfEntry {
  ID: number
  kind: string
  entryID: number
  dayID: number
}

/** Stop searching after this number of batches, if the user may read hardly any of the entries. */
const maxBatches = 20

/**
 * Returns a page of rows about entries, newest first, without those that the user may not read. `loadBatch` loads up to
 * `size` rows that are older than an ID. The page can be shorter than `size`, or slightly longer.
 */
export function readablePage<Row extends RowOfEntry>(
  findReadable: (entryRef: EntryRef) => Entry | undefined,
  { first, size }: { first?: Id; size: number },
  loadBatch: (before: number) => Row[],
) {
  const found: { row: Row; entry: Entry }[] = []
  let next = Number(first ?? Number.MAX_SAFE_INTEGER)
  let showMore = true
  // Half a page is enough: the user can load more.
  for (let count = 0; showMore && found.length < size / 2 && count < maxBatches; count++) {
    const rows = loadBatch(next)
    for (const row of rows) {
      const entry = findReadable({ kind: row.kind, ID: row.entryID, dayID: row.dayID })
      if (entry) found.push({ row, entry })
    }
    next = rows.at(-1)?.ID ?? next
    showMore = rows.length === size
  }
  return { found, next, showMore }
}
