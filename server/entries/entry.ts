import type { ItemInfo } from '../../api/entries/notifications.ts'

/** Identifies an entry. `dayID` is 0, except for kinds with occurrences. */
export interface EntryRef {
  kind: string
  ID: number
  dayID: number
}

/**
 * The rights of a user on an entry, in addition to reading it. The `rights.ts` of each kind of entry decides on them,
 * and may add more rights.
 */
export interface EntryRights {
  comment: boolean
  /** Whether the user may change the entry, and remove its files. */
  edit: boolean
  /** Whether the user may close the entry's comments, and reopen them. */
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

/** An entry of any kind, with the data that comments, files, notifications, activities and the watch list need. */
export interface Entry extends EntryRef {
  quorlID: number
  title: string
  createrID: number
  createTime: number
  /** The type by which the app knows what to open. */
  itemType: string
  /** The type under which users switch its notifications on and off, if it differs from `itemType`. */
  notificationType?: string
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
  /**
   * Whether the user may open the files of this part of the entry. Only for kinds of entries whose files aren't visible
   * to every reader.
   */
  mayOpenFilesOf?(userID: number, part: string): boolean
  /**
   * Whether the user may read the text that belongs to an action of `doerID`. For kinds with texts that aren't visible
   * to every reader.
   */
  mayReadText?(userID: number, action: string, doerID: number): boolean
  /** Whether this part, such as a version of an article, was approved. Its files can't be changed any more. */
  isApprovedPart?(part: string): boolean
  rights(userID: number): EntryRights
  getRecipients?(): number[]
  /** Whether the user is a recipient, if that can be checked faster than by `getRecipients()`. */
  isAddressedTo?(userID: number): boolean
  /** The guest who chats with the hotel in this entry. */
  guest?(): Guest | undefined
  /** Whether the guest can be reached now. */
  mayChat?(): boolean
  /** Returns the users who are notified of activities on the entry, besides commenters and followers. */
  getParticipants(): number[]
  /**
   * Returns followers who aren't notified of activities on the entry, because the author has added them and switched
   * that off.
   */
  excludedFollowers?(): number[]
}

/** Returns the type and ID with which the app opens an entry. */
export const itemOf = ({ itemType, itemID, ID, info }: Entry) => ({
  itemType,
  itemID: itemID ?? ID,
  ...(info && { info }),
})
