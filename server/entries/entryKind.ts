import type { DraftContent } from '../../api/entries/templates.ts'
import type { Session } from '../core/accounts/sessions.ts'
import type { Database } from '../core/data/database.ts'
import type { ActionType } from './notifications/actionTypes.ts'
import type { CommentRow } from './commentRows.ts'
import type { Searchable } from './searchable.ts'
import type { Entry, EntryRef } from './entry.ts'
import type { NextOccurrence } from './notifications/notify.ts'

export interface EndedEntry extends Pick<EntryRef, 'ID' | 'dayID'> {
  actions: ActionType[]
  next?: NextOccurrence
}

export interface EmailItem extends Pick<EntryRef, 'ID' | 'dayID'> {
  title: string
  /** Path of the entry's page in the app. */
  path: string
}

export interface ContentKind {
  /** Whether this entry is hidden, since it only holds the content of a template or draft. */
  isHidden(db: Database, ID: number): boolean
  /** Returns hidden entries as records of the user's lists. */
  records(db: Database, userID: number, IDs: number[]): Pick<DraftContent, 'ID' | 'taskID' | 'quorlID'>[]
  /** Deletes a hidden entry. Call this inside a transaction. */
  remove(db: Database, ID: number): void
  editTime(db: Database, ID: number): number | undefined
}

/**
 * A kind of entry, such as news or tasks. It determines the routes for comments, reactions and files, and how entries
 * appear in notifications, activities and the watch list. Defined in the folder of its feature.
 */
export interface EntryKind {
  /** Name of the kind. Without `hasOccurrences`, it is also the type in paths and records: "news", "idea" … */
  name: string
  /** The type in links from other entries, if it differs from `name`. */
  alias?: string
  /**
   * Whether entries have occurrences. Requests then identify them by `taskID` and `dayID`, otherwise by `subjectID`.
   */
  hasOccurrences?: true
  /** Path of the routes for comments, such as "news/comments". */
  commentBase?: string
  /** Path of the routes for files, such as "news/attachement". Several kinds may share one. */
  attachmentBase?: string
  /**
   * Path of the routes for reactions, such as "news/reactions". Reactions to comments are under
   * "news/reactions/comments".
   */
  reactionBase?: string
  find(db: Database, ID: number, dayID: number): Entry | undefined
  /** Tells the search how to index these entries. Without it, they can't be found. */
  search?: Searchable
  /** Lets hidden entries hold the content of templates and drafts. */
  content?: ContentKind
  /** Returns the entries that ended between `since` and `until`, with the types of notifications to resolve. */
  ended?(db: Database, since: number, until: number): EndedEntry[]
  /**
   * What the daily email lists besides notifications: unread entries, and those that the user has to do before `until`.
   */
  unread?(db: Database, session: Session): EmailItem[]
  due?(db: Database, session: Session, until: number): EmailItem[]
  /** Called for each new comment, in the transaction that inserts it. */
  onComment?(db: Database, entryRef: EntryRef, comment: CommentRow): unknown
  /** Returns additional fields for responses about the comments of an entry. */
  commentResponseFields?(db: Database, entry: Entry, userID: number): object
}
