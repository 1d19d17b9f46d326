import type { SearchHit } from '../../api/tasks/search.ts'
import type { Database } from '../core/data/database.ts'
import type { Entry, EntryPlace } from './entry.ts'

/** One thing that can be found, with the words that lead to it. Texts are plain, without markup. */
export interface Findable {
  ID: number
  /** Of several days that say the same, the first stands for all. */
  dayID: number
  quorlIDs: number[]
  /** The list that it stands in: what a search can be narrowed to. */
  list: string
  /** When it was made; 0 for what has no time. */
  time: number
  title: string
  /** Whoever types exactly this gets it first: "#1234", "214". */
  codes: string[]
  /** What is known of it in single words: its place, its category, its tags. */
  names: string[]
  texts: string[]
}

/** How the search finds the entries of a kind. Its tables are watched by `followedBySearch`. */
export interface Searchable {
  /**
   * What these entries say now. Those that nobody should find are left out. Comments come by themselves. Whoever needs
   * only the beginning of each text says how many letters are enough.
   */
  findables(db: Database, IDs: number[], enough?: number): Findable[]
  /** Of the days that one of them stands for, the one to open now. */
  dayToOpen?(db: Database, place: EntryPlace): number
  /** The records that the kind's own list has of them. */
  listRecords?(db: Database, userID: number, entries: Entry[]): object[]
  /** What a hit says beyond that. */
  hitFields?(db: Database, entries: Entry[]): Partial<SearchHit>[]
}
