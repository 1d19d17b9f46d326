import type { IdeaColor } from '../../../api/posts/ideas.ts'
import type { PostKind } from '../../../api/posts/posts.ts'
import type { HandoverOptions } from '../../posts/handover/partnerConnectors.ts'
import type { checklists } from './checklists.ts'
import type { DemoComment } from './comments.ts'
import type { DemoPoll } from './polls.ts'

/** A decision about an idea: its new status, and the reason. */
interface DemoDecision {
  status: IdeaColor
  by: string
  hoursLater: number
  /** HTML. */
  text: string
}

export interface DemoPost {
  /** Kind of the post. Default: news. */
  kind?: PostKind
  /** Options that only posts of this kind have. */
  options?: object
  /** The index of the hotel in `smallGroup`. */
  house: number
  /** First name of the author. Everywhere in the demo, first names identify users. */
  by: string
  hoursAgo: number
  title: string
  /** HTML. Pictures are named by the title of their file. */
  text: string
  /** Names of the departments that receive the post. By default everybody. */
  groups?: string[]
  tags?: string
  /** Values of metadata fields, by the name of the field. In texts, "{name}" stands for the ID of a field. */
  meta?: Record<string, string>
  files?: string[]
  /** First names of the users who like the post. */
  likes?: string
  /** Private notes of the users who have saved the post in their lists, by first name. */
  notes?: Record<string, string>
  comments?: DemoComment[]
  poll?: DemoPoll
  /** Shows the post on the home page, with this background image, for this number of days. */
  announced?: { imgKey: string; days: number; teaser?: string }
  /** The next three fields are only for ideas. */
  category?: string
  decisions?: DemoDecision[]
  isClosed?: boolean
  /** Only for handovers. */
  checklist?: keyof typeof checklists
  /** Titles of the tasks that the post was created from, and of those that were created from the post. */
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
  /** Partner actions that were already completed. */
  done?: { by: string; hoursLater: number; action: string; result: string }[]
}
