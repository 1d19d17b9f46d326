import type { Id } from '../../api/common.ts'
import type { PdfOptions } from '../../api/entries/pdf.ts'
import type { EntryRole, PostKind } from '../../api/posts/posts.ts'
import type { Database } from '../core/data/database.ts'
import type { Names } from '../core/house/names.ts'
import type { PdfPart } from '../core/paper/pdf.ts'
import type { Texts } from '../core/texts.ts'
import type { CommentRow } from '../entries/commentRows.ts'
import type { Guest } from '../entries/entry.ts'
import type { Participant } from '../entries/readers.ts'
import type { PostHead, PostRow } from './rows.ts'

/** How a post is printed, with texts and names as its reader knows them. */
export interface PrintedWords {
  options: PdfOptions
  readerID: number
  texts: Texts
  namesFor(people: Id[]): Names
}

/** What one kind of post has of its own; all else is the same for news, ideas and handovers. */
export interface PostDescription {
  kind: PostKind
  /** The orders of its list as SQL, by the words of its requests; the first is the usual one. */
  sorts: Record<string, string>
  /** Filters that the others lack, as SQL over the value of the same name: `state: "... = $state"`. */
  filters?: Record<string, string>
  /** How its records name a participant. */
  role(person: Participant): EntryRole
  /** What its records carry besides. */
  fields?(post: PostRow): object
  /** What only the record of a single one does. */
  details?(db: Database, post: PostRow, readerID: number): object
  /** What stands on paper between its text and its files. */
  paper?(db: Database, post: PostRow, words: PrintedWords): PdfPart[]
  /** With somebody outside, besides the comments. */
  chat?: {
    guest(db: Database, post: PostHead): Guest | undefined
    mayWrite(db: Database, post: PostHead): boolean
    /** Told of each new comment, in the transaction that writes it. */
    written(db: Database, post: PostRow, comment: CommentRow): void
  }
}
