import type { SearchHit } from '../../api/tasks/search.ts'
import type { Database } from '../core/data/database.ts'
import type { Entry, EntryRef } from './entry.ts'

/** One item of the search index. Texts are plain, without markup. */
export interface SearchItem {
  ID: number
  /** ID of the occurrence. If several have the same texts, only the first one is in the index. */
  dayID: number
  quorlIDs: number[]
  /** The list that contains the entry. Searches can be filtered by it. */
  list: string
  /** Creation time; 0 if there is none. */
  time: number
  title: string
  /** Codes such as "#1234" or "214". If the search text equals one of them, this entry is the first result. */
  codes: string[]
  /** Single terms, such as the entry's location, category and tags. */
  names: string[]
  texts: string[]
}

/** Describes how the search finds the entries of one kind. `searchTriggers` watches the tables that contain them. */
export interface Searchable {
  /**
   * Returns the current texts of these entries for the search index, without entries that must not be found. Comments
   * are added separately. `enough` is the number of characters that the caller needs of each text.
   */
  searchItems(db: Database, IDs: number[], enough?: number): SearchItem[]
  /** Returns the occurrence that a search hit opens now, if the indexed one stands for several. */
  occurrenceToOpen?(db: Database, entryRef: EntryRef): number
  /** Returns the entries as records for the list of their kind. */
  listRecords?(db: Database, userID: number, entries: Entry[]): object[]
  /** Returns additional fields for the search hits. */
  hitFields?(db: Database, entries: Entry[]): Partial<SearchHit>[]
}
