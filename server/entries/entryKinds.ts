import type { ItemInfo } from '../../api/notifications.ts'
import type { Database } from '../core/database.ts'
import type { Searchable } from '../search/searchable.ts'
import { newsKind } from '../news/newsKind.ts'
import { taskKind } from '../tasks/taskKind.ts'

/** Names one entry. Only kinds with days have a `dayID` other than 0. */
export interface EntryPlace {
  kind: string
  ID: number
  dayID: number
}

/** What a reader may do beyond reading. */
export interface EntryRights {
  comment: boolean
  /** Change the entry with its files. */
  edit: boolean
  /** Close its comments, and open them again. */
  close: boolean
}

/** What comments, files, notifications, activities and the watch list know of an entry, whatever its kind. */
export interface Entry extends EntryPlace {
  quorlID: number
  title: string
  createrID: number
  createTime: number
  /** The word by which the app knows what to open. */
  itemType: string
  /** The watch list's word, where it has another one. */
  memorizedAs?: string
  /** The app's id, where it is not `ID`. */
  itemID?: number
  info?: ItemInfo
  /** Asked for every row of a list, so it has to be quick. */
  mayRead(userID: number): boolean
  rights(userID: number): EntryRights
  /** Who hears of what happens here, besides those who commented on it or follow it. */
  takesPart(): number[]
}

/**
 * From this follow the routes of comments, reactions and files, and the entry's place in notifications, activities
 * and on the watch list. A kind stands in the folder of its feature, in a file that imports only types from here.
 */
export interface EntryKind {
  /** For kinds without days also the word in paths and records: "news", "idea" ... */
  name: string
  /** Requests name its entries by `taskID` and `dayID`, others by `subjectID`. */
  hasDays?: true
  /** "news/comments" */
  commentBase?: string
  /** "news/attachement"; kinds may share one. */
  attachmentBase?: string
  /** "news/reactions"; those to comments stand under "news/reactions/comments". */
  reactionBase?: string
  find(db: Database, ID: number, dayID: number): Entry | undefined
  /** Lets the search find its entries. */
  search?: Searchable
  /** Told of each new comment, in the transaction that writes it. */
  commented?(db: Database, place: EntryPlace): unknown
  /** What answers about its comments carry besides `success`. */
  commentAnswer?(db: Database, entry: Entry, userID: number): object
}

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

/** By what the app opens it. */
export const itemOf = ({ itemType, itemID, ID, info }: Entry) => ({
  itemType,
  itemID: itemID ?? ID,
  ...(info && { info }),
})
