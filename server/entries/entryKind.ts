import type { DraftContent } from '../../api/entries/templates.ts'
import type { Session } from '../core/accounts/sessions.ts'
import type { Database } from '../core/data/database.ts'
import type { Action } from './telling/actions.ts'
import type { CommentRow } from './commentRows.ts'
import type { Searchable } from './searchable.ts'
import type { Entry, EntryPlace } from './entry.ts'
import type { NextDay } from './telling/happenings.ts'

export interface Ended extends Pick<EntryPlace, 'ID' | 'dayID'> {
  actions: Action[]
  next?: NextDay
}

export interface Mentioned extends Pick<EntryPlace, 'ID' | 'dayID'> {
  title: string
  /** Where the app shows it. */
  path: string
}

export interface ContentKind {
  /** Whether this is a hidden entry, and no one that people work with. */
  isHidden(db: Database, ID: number): boolean
  /** Hidden entries as this person's lists would show them. */
  records(db: Database, userID: number, IDs: number[]): Pick<DraftContent, 'ID' | 'taskID' | 'quorlID'>[]
  /** Deletes one. To be called in a transaction. */
  remove(db: Database, ID: number): void
  /** When an entry was last edited. */
  editTime(db: Database, ID: number): number | undefined
}

/**
 * From this follow the routes of comments, reactions and files, and the entry's place in notifications, activities
 * and on the watch list. A kind stands in the folder of its feature.
 */
export interface EntryKind {
  /** For kinds without days also the word in paths and records: "news", "idea" ... */
  name: string
  /** Its word in links from other entries, where that is another one. */
  alias?: string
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
  /** Lets its hidden entries hold what templates and drafts begin with. */
  content?: ContentKind
  /** What the clock has ended since then, with what goes from people's bells by it. */
  ended?(db: Database, since: number, until: number): Ended[]
  /** What her daily e-mail names besides her notices: what she hasn't read, and what she has to do until then. */
  unread?(db: Database, session: Session): Mentioned[]
  due?(db: Database, session: Session, until: number): Mentioned[]
  /** Told of each new comment, in the transaction that writes it. */
  commented?(db: Database, place: EntryPlace, comment: CommentRow): unknown
  /** What answers about its comments carry besides `success`. */
  commentAnswer?(db: Database, entry: Entry, userID: number): object
}
