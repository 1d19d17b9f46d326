import type { ItemInfo } from '../../api/entries/notifications.ts'

/** Identifies an entry. `dayID` is 0, except for kinds with occurrences. */
export interface EntryRef {
  kind: string
  ID: number
  dayID: number
}

/** What a user may do besides reading. Decided in the `rights.ts` of each kind, which may add more rights. */
export interface EntryRights {
  comment: boolean
  /** Change the entry, and remove its files. */
  edit: boolean
  /** Close its comments, and reopen them. */
  close: boolean
}

/** An external person who writes in the chat of an entry. All guests share the ID of one user. */
export interface Guest {
  userID: number
  name: string
  image?: string
}

/** Date and time of an entry. An all-day date is the same in every time zone. */
export interface Moment {
  time: number
  isAllDay?: boolean
}

/** What comments, files, notifications, activities and the watch list need to know of an entry of any kind. */
export interface Entry extends EntryRef {
  quorlID: number
  title: string
  createrID: number
  createTime: number
  /** The type by which the app knows what to open. */
  itemType: string
  /** The type under which users switch its notifications on and off, if it differs from `itemType`. */
  noticeType?: string
  /** The type in the watch list, if it differs from `itemType`. */
  watchListType?: string
  /** The ID in the app, if it differs from `ID`. */
  itemID?: number
  info?: ItemInfo
  /** Time and location, for notifications. */
  when?: Moment
  where?(): string
  /** Whether the series has later occurrences. */
  goesOn?(): boolean
  /** Called for every row of a list, so it must be fast. */
  mayRead(userID: number): boolean
  /** Whether the user may open the files of this part. For kinds whose files aren't visible to every reader. */
  mayOpenFilesOf?(userID: number, part: string): boolean
  /**
   * Whether the user may read the text that belongs to an action of `doerID`. For kinds with texts that aren't visible
   * to every reader.
   */
  mayReadText?(userID: number, action: string, doerID: number): boolean
  /** Whether this part was approved, so that it stays as it is when the rest is edited. */
  isApprovedPart?(part: string): boolean
  rights(userID: number): EntryRights
  /** The current recipients. */
  getRecipients?(): number[]
  /** Whether the user is a recipient, if that can be checked faster than by `addressees()`. */
  isAddressedTo?(userID: number): boolean
  /** The guest with whom the entry has a chat. */
  guest?(): Guest | undefined
  /** Whether the guest can be reached now. */
  mayChat?(): boolean
  /** Users who are notified of activities here, besides commenters and followers. */
  getParticipants(): number[]
  /** Followers who aren't notified of activities here: the author has added them, and switched that off. */
  excludedFollowers?(): number[]
}

/** Returns the reference by which the app opens the entry. */
export const itemOf = ({ itemType, itemID, ID, info }: Entry) => ({
  itemType,
  itemID: itemID ?? ID,
  ...(info && { info }),
})
