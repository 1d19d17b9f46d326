import type { EntryRole, PostKind } from '../../api/posts.ts'
import type { Participant } from '../entries/readers.ts'
import type { PostRow } from './rows.ts'

/** What one kind of post has of its own; all else is the same for news, ideas and handovers. */
export interface PostDescription {
  kind: PostKind
  /** The orders of its list as SQL, by the words of its requests; the first is the usual one. */
  sorts: Record<string, string>
  /** Filters that the others lack, as SQL over the value of the same name: `state: "... = $state"`. */
  filters?: Record<string, string>
  /** How its records name a participant. */
  role(person: Participant): EntryRole
  /** Whom somebody writes to who may not write to some people alone; the recipients where it says nothing. */
  usualAudience?: 2
  /** It is addressed to somebody, also when everybody may read it. */
  needsPeople?: true
  /** Files alone don't say enough. */
  needsText?: true
  /** What its records carry besides. */
  fields?(post: PostRow): object
}
