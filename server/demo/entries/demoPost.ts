import type { IdeaColor } from '../../../api/posts/ideas.ts'
import type { PostKind } from '../../../api/posts/posts.ts'
import type { HandoverOptions } from '../../posts/handover/outside.ts'
import type { checklists } from './checklists.ts'
import type { DemoComment } from './comments.ts'
import type { DemoPoll } from './polls.ts'

/** What became of an idea, and why. */
interface DemoDecision {
  status: IdeaColor
  by: string
  hoursLater: number
  /** Markup. */
  text: string
}

export interface DemoPost {
  /** News, where it says nothing else. */
  kind?: PostKind
  /** What posts of this kind have of their own. */
  options?: object
  /** The place of the house in the list of houses. */
  house: number
  /** A first name, as everywhere in the demo. */
  by: string
  hoursAgo: number
  title: string
  /** Markup. A picture goes by the title of its file. */
  text: string
  /** Names of departments; without any it is for everybody. */
  groups?: string[]
  tags?: string
  /** Values by the names of the quorl's own fields; in a text "{name}" stands for the field's ID. */
  meta?: Record<string, string>
  files?: string[]
  /** First names. */
  likes?: string
  /** Who memorized it, with her note. */
  notes?: Record<string, string>
  comments?: DemoComment[]
  poll?: DemoPoll
  /** On the home page, with this background, for so many days. */
  announced?: { imgKey: string; days: number; teaser?: string }
  /** Of an idea. */
  category?: string
  decisions?: DemoDecision[]
  isClosed?: boolean
  /** What only handovers have. */
  checklist?: keyof typeof checklists
  /** Titles of tasks and their like that it came from, and that came from it. */
  origins?: string[]
  followUps?: string[]
  guest?: DemoGuest
  partner?: DemoPartner
}

interface DemoGuest extends NonNullable<HandoverOptions['guest']> {
  /** Hers, where nobody of the hotel wrote them. */
  messages: { by?: string; hoursLater: number; text: string }[]
}

interface DemoPartner extends NonNullable<HandoverOptions['partner']> {
  /** What was done already. */
  done?: { by: string; hoursLater: number; action: string; result: string }[]
}
