import type { Database } from '../core/data/database.ts'
import type { Entry, EntryRef } from './entry.ts'
import type { EntryKind } from './entryKind.ts'

const kindsByName = new Map<string, EntryKind>()

/** Registers a kind of entry. Call this for every kind before creating the server. */
export const registerKind = (kind: EntryKind) => kindsByName.set(kind.name, kind)

export const entryKinds = (): EntryKind[] => [...kindsByName.values()]

export const findKind = (name: string): EntryKind | undefined => kindsByName.get(name)

/**
 * Finds an entry by the reference that the app sends. Kinds with occurrences may share IDs: the first kind that has the
 * entry is used.
 */
export function findByItem(
  db: Database,
  { type, ID, taskID, dayID }: Record<'type' | 'ID' | 'taskID' | 'dayID', unknown>,
) {
  if (!taskID) {
    const kind = kindsByName.get(String(type)) ?? entryKinds().find(({ alias }) => alias && alias === type)
    return kind?.find(db, Number(ID), 0)
  }
  for (const kind of entryKinds()) {
    const entry = kind.hasOccurrences && kind.find(db, Number(taskID), Number(dayID ?? 0))
    if (entry) return entry
  }
}

export const findEntry = (db: Database, { kind, ID, dayID }: EntryRef): Entry | undefined =>
  kindsByName.get(kind)?.find(db, ID, dayID)
