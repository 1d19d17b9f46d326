import type { Id } from '../../api/common.ts'
import type { Session } from '../core/accounts/sessions.ts'
import type { Database } from '../core/data/database.ts'
import { visibleQuorls } from '../core/house/directory.ts'
import { requireQuorl, sessionOf, type Asker } from '../core/house/access.ts'
import { Refusal } from '../core/refusal.ts'
import { id, idOrNull } from '../core/requests/schemas.ts'
import type { Entry, EntryPlace } from './entry.ts'
import type { EntryKind } from './entryKind.ts'
import { findEntry } from './entryKinds.ts'

/** The keys by which requests name an entry. */
export interface Subject {
  taskID?: Id
  dayID?: Id | null
  subjectID?: Id
}

export const subjectKeys = { taskID: id, dayID: idOrNull, subjectID: id }

export const placeOf = (kind: EntryKind, { taskID, dayID, subjectID }: Subject): EntryPlace =>
  kind.hasDays
    ? { kind: kind.name, ID: Number(taskID ?? 0), dayID: Number(dayID ?? 0) }
    : { kind: kind.name, ID: Number(subjectID ?? 0), dayID: 0 }

/** The entry, if this person may read it from where she is. Whoever may not is not told whether it exists. */
export function openEntry(asker: Asker, place: EntryPlace): Entry {
  const entry = findEntry(asker.server.db, place)
  // The app recognises these words, with their three s.
  if (!entry?.mayRead(sessionOf(asker).userID)) throw new Refusal(403, 'Read accesss denied')
  requireQuorl(asker, entry.quorlID)
  return entry
}

/** For lists: finds the entries that this session may read. */
export function entryReader(db: Database, session: Session) {
  const { open } = visibleQuorls(db, session)
  const known = new Map<string, Entry | undefined>()
  return {
    quorlIDs: open,
    find(place: EntryPlace): Entry | undefined {
      const key = `${place.kind} ${place.ID} ${place.dayID}`
      if (!known.has(key)) {
        const entry = findEntry(db, place)
        known.set(key, entry && open.includes(entry.quorlID) && entry.mayRead(session.userID) ? entry : undefined)
      }
      return known.get(key)
    },
  }
}

interface RowOfEntry {
  ID: number
  kind: string
  entryID: number
  dayID: number
}

const mostRounds = 20

/**
 * A page of rows about entries, newest first, without those that this person may not read. `newest` gives up to `size`
 * rows that are older than an ID. A page can be shorter or a little longer than that.
 */
export function readablePage<Row extends RowOfEntry>(
  find: (place: EntryPlace) => Entry | undefined,
  { first, size }: { first?: Id; size: number },
  newest: (before: number) => Row[],
) {
  const found: { row: Row; entry: Entry }[] = []
  let next = Number(first ?? Number.MAX_SAFE_INTEGER)
  let showMore = true
  for (let round = 0; showMore && found.length < size / 2 && round < mostRounds; round++) {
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
