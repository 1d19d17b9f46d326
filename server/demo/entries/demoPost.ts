import type { IdeaColor } from '../../../api/posts/ideas.ts'
import type { PostKind } from '../../../api/posts/posts.ts'
import type { HandoverOptions } from '../../posts/handover/partnerConnectors.ts'
import type { checklists } from './checklists.ts'
import type { DemoComment } from './comments.ts'
import type { DemoPoll } from './polls.ts'

/** A new state of an idea, and its reason. */
interface DemoDecision {
  status: IdeaColor
  by: string
  hoursLater: number
  /** HTML. */
  text: string
}

export interface DemoPost {
  /** By default news. */
  kind?: PostKind
  /** Options that only posts of this kind have. */
  options?: object
  /** The index of the hotel in `smallGroup`. */
  house: number
  /** A first name, as everywhere in the demo. */
  by: string
  hoursAgo: number
  title: string
  /** HTML. Pictures are named by the title of their file. */
  text: string
  /** Names of the departments that receive it. By default everybody. */
  groups?: string[]
  tags?: string
  /** Values of metadata fields, by the name of the field. In texts, "{name}" stands for the ID of a field. */
  meta?: Record<string, string>
  files?: string[]
  /** First names. */
  likes?: string
  /** Notes of those who have memorized it, by first name. */
  notes?: Record<string, string>
  comments?: DemoComment[]
  poll?: DemoPoll
  /** Shown on the home page, with this background and for so many days. */
  announced?: { imgKey: string; days: number; teaser?: string }
  /** For ideas. */
  category?: string
  decisions?: DemoDecision[]
  isClosed?: boolean
  /** For handovers. */
  checklist?: keyof typeof checklists
  /** Titles of the tasks that it was created from, and of those that were created from it. */
  origins?: string[]
  followUps?: string[]
  guest?: DemoGuest
  partner?: DemoPartner
}

interface DemoGuest extends NonNullable<HandoverOptions['guest']> {
  /** Messages without `by` are from the guest. */
  messages: { by?: string; hoursLater: number; text: string }[]
}

interface DemoPartner extends NonNullable<HandoverOptions['partner']> {
  /** Actions that were completed before. */
  done?: { by: string; hoursLater: number; action: string; result: string }[]
}
