import type { Database } from '../core/data/database.ts'
import type { Entry, EntryPlace } from './entry.ts'
import type { EntryKind } from './entryKind.ts'

const kindsByName = new Map<string, EntryKind>()

/** To be called for every kind before the server is put together. */
export const registerKind = (kind: EntryKind) => kindsByName.set(kind.name, kind)

export const entryKinds = (): EntryKind[] => [...kindsByName.values()]

export const findKind = (name: string): EntryKind | undefined => kindsByName.get(name)

/** Several kinds with days may share their ids; the first one that has the entry is it. */
export function findByItem(
  db: Database,
  { type, ID, taskID, dayID }: Record<'type' | 'ID' | 'taskID' | 'dayID', unknown>,
) {
  if (!taskID) {
    const kind = kindsByName.get(String(type)) ?? entryKinds().find(({ alias }) => alias && alias === type)
    return kind?.find(db, Number(ID), 0)
  }
  for (const kind of entryKinds()) {
    const entry = kind.hasDays && kind.find(db, Number(taskID), Number(dayID ?? 0))
    if (entry) return entry
  }
}

export const findEntry = (db: Database, { kind, ID, dayID }: EntryPlace): Entry | undefined =>
  kindsByName.get(kind)?.find(db, ID, dayID)
