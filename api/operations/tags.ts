import type { Answer, Id } from '../common.ts'
import type { TaskEvent } from '../tasks/tasks.ts'
import type { WorkGroup } from './works/records.ts'
import type { Reservation, WorkUnit } from './works/rooms.ts'

/** "brisq" for the hotel's own tags, "nfc" for others, by the number they were made with. */
export type TagType = 'brisq' | 'nfc'

/** What codes are drawn from: nothing that looks like another sign, since people read them out and type them. */
export const codeSigns = 'ABCDEFGHJKLMNPQRSTUVWXYZ23456789'
export const codeLength = 10
const drawn = new RegExp(`^[${codeSigns}]{${codeLength}}$`)

/** The code that somebody has typed as it is printed on a tag; nothing where the text is none. */
export function typedCode(text: string): string | undefined {
  const code = text.replace(/[\s-]/g, '').toUpperCase()
  return drawn.test(code) ? code : undefined
}

/** What a tag can be bound to. */
export type TaggedType = 'roomLocation' | 'article' | 'asset'

export interface NamedObject {
  ID: Id
  name: string
}

/** What is known of the place where a tag hangs. */
export interface TaggedPlace {
  roomLocation: NamedObject
  /** From the quorl down to the place itself. */
  roomLocationPath: NamedObject[]
  /** What is open there. */
  events: TaskEvent[]
  todos: TaskEvent[]
  repairs: TaskEvent[]
  guestRequests: TaskEvent[]
  /** As a room where somebody cleans. */
  workUnit?: WorkUnit
  works: WorkGroup[]
  /** The next guest. */
  arrival?: Reservation
}

export interface SmartTag extends Answer {
  /** 0 for one that the server doesn't know yet. */
  ID: Id
  quorlID: Id
  typeName: TagType
  code: string
  /** It belongs to a quorl. */
  isInitiated: boolean
  currentUserRights: { read: boolean; edit: boolean }
  /** The room location where it hangs, also when it belongs to a machine there. */
  locationID?: Id
  location?: TaggedPlace
  articleCount: number
  articles: NamedObject[]
  assets: NamedObject[]
}
