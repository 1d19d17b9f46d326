import type { Id } from '../../api/common.ts'
import type { PdfOptions } from '../../api/entries/pdf.ts'
import type { EntryRole, PostKind } from '../../api/posts/posts.ts'
import type { Database } from '../core/data/database.ts'
import type { Formatter } from '../core/org/formatter.ts'
import type { PdfPart } from '../core/documents/pdf.ts'
import type { Texts } from '../core/texts.ts'
import type { CommentRow } from '../entries/commentRows.ts'
import type { Guest } from '../entries/entry.ts'
import type { Participant } from '../entries/readers.ts'
import type { PostHeader, PostRow } from './rows.ts'

/** Options, texts and names for printing a post, as its reader knows them. */
export interface PrintContext {
  options: PdfOptions
  readerID: number
  texts: Texts
  formatterFor(people: Id[]): Formatter
}

/** What differs between news, ideas and handovers. Everything else is the same for all kinds of posts. */
export interface PostDescription {
  kind: PostKind
  /** Sort orders of the list as SQL, by their name in requests. The first one is the default. */
  sorts: Record<string, string>
  /** Additional filters as SQL, in which the value has the name of the filter: `state: "... = $state"`. */
  filters?: Record<string, string>
  /** Returns a participant in the format that records of this kind of post use. */
  role(person: Participant): EntryRole
  /** Additional fields that all records of this kind of post have. */
  fields?(post: PostRow): object
  /** Additional fields that only the record for a single post has. */
  details?(db: Database, post: PostRow, readerID: number): object
  /** Returns what is printed between the text and the files. */
  pdfParts?(db: Database, post: PostRow, words: PrintContext): PdfPart[]
  /** The chat with an external person that a post can have besides its comments. */
  chat?: {
    guest(db: Database, post: PostHeader): Guest | undefined
    mayWrite(db: Database, post: PostHeader): boolean
    /** Called for each new comment, in the transaction that inserts it. */
    onMessage(db: Database, post: PostRow, comment: CommentRow): void
  }
}
