import type { Database } from '../core/database.ts'
import { newsKind } from '../news/newsKind.ts'
import { taskKind } from '../tasks/taskKind.ts'
import type { Entry, EntryPlace } from './entry.ts'
import type { EntryKind } from './entryKind.ts'

export const entryKinds: EntryKind[] = [newsKind, taskKind]

const kindsByName = new Map(entryKinds.map(kind => [kind.name, kind]))

export const findKind = (name: string): EntryKind | undefined => kindsByName.get(name)

/** Several kinds with days may share their ids; the first one that has the entry is it. */
export function findByItem(
  db: Database,
  { type, ID, taskID, dayID }: Record<'type' | 'ID' | 'taskID' | 'dayID', unknown>,
) {
  if (!taskID) return kindsByName.get(String(type))?.find(db, Number(ID), 0)
  for (const kind of entryKinds) {
    const entry = kind.hasDays && kind.find(db, Number(taskID), Number(dayID ?? 0))
    if (entry) return entry
  }
}

export const findEntry = (db: Database, { kind, ID, dayID }: EntryPlace): Entry | undefined =>
  kindsByName.get(kind)?.find(db, ID, dayID)
