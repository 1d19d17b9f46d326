import type { Answer, Id } from '../common.ts'
import type { TaskEvent } from '../tasks/tasks.ts'
import type { WorkGroup } from './works/records.ts'
import type { Reservation, WorkUnit } from './works/rooms.ts'

/** "brisq" for the hotel's own tags, "nfc" for other ones, which are identified by their serial number. */
export type TagType = 'brisq' | 'nfc'

/** Characters of tag codes. Ambiguous ones are missing, since users read the codes out and type them. */
export const codeCharacters = 'ABCDEFGHJKLMNPQRSTUVWXYZ23456789'
export const codeLength = 10
const codePattern = new RegExp(`^[${codeCharacters}]{${codeLength}}$`)

/** Normalizes a code typed by the user. Returns undefined if it is not a valid code. */
export function readTagCode(text: string): string | undefined {
  const code = text.replace(/[\s-]/g, '').toUpperCase()
  return codePattern.test(code) ? code : undefined
}

/** Types of objects that a tag can be linked to. */
export type TaggedType = 'roomLocation' | 'article' | 'asset'

export interface NamedObject {
  ID: Id
  name: string
}

/** Information about the location of a tag. */
export interface TaggedPlace {
  roomLocation: NamedObject
  /** Path of the location, from the hotel down to the location itself. */
  roomLocationPath: NamedObject[]
  /** Open tasks at the location. */
  events: TaskEvent[]
  todos: TaskEvent[]
  repairs: TaskEvent[]
  guestRequests: TaskEvent[]
  /** The room, if housekeeping looks after this location. */
  workUnit?: WorkUnit
  works: WorkGroup[]
  /** Reservation of the next guest. */
  arrival?: Reservation
}

export interface SmartTag extends Answer {
  /** 0 if the server doesn't know the tag yet. */
  ID: Id
  quorlID: Id
  typeName: TagType
  code: string
  /** Whether the tag belongs to a hotel. */
  isInitiated: boolean
  currentUserRights: { read: boolean; edit: boolean }
  /** Room location of the tag, also if it is linked to a machine there. */
  locationID?: Id
  location?: TaggedPlace
  articleCount: number
  articles: NamedObject[]
  assets: NamedObject[]
}
