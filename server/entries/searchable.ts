import type { SearchHit } from '../../api/tasks/search.ts'
import type { Database } from '../core/data/database.ts'
import type { Entry, EntryRef } from './entry.ts'

/** One item of the search index. Texts are plain, without markup. */
export interface SearchItem {
  ID: number
  /** If several occurrences have the same texts, the first one stands for all. */
  dayID: number
  quorlIDs: number[]
  /** The list that contains it. Searches can be filtered by it. */
  list: string
  /** Creation time; 0 if there is none. */
  time: number
  title: string
  /** A search for exactly one of these shows the entry first: "#1234", "214". */
  codes: string[]
  /** Single terms, such as its location, category and tags. */
  names: string[]
  texts: string[]
}

/** How the search finds the entries of a kind. `searchTriggers` watches its tables. */
export interface Searchable {
  /**
   * Returns the current texts of these entries, without those that nobody should find. Comments are added separately.
   * `enough` is the number of characters that the caller needs of each text.
   */
  searchItems(db: Database, IDs: number[], enough?: number): SearchItem[]
  /** Returns the occurrence to open now, if this one stands for several. */
  occurrenceToOpen?(db: Database, entryRef: EntryRef): number
  /** Returns the records of the kind's own list. */
  listRecords?(db: Database, userID: number, entries: Entry[]): object[]
  /** Returns additional fields for the search hits. */
  hitFields?(db: Database, entries: Entry[]): Partial<SearchHit>[]
}
