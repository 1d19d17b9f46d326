import type { ItemInfo } from '../../api/entries/notifications.ts'

/** Names one entry. Only kinds with days have a `dayID` other than 0. */
export interface EntryPlace {
  kind: string
  ID: number
  dayID: number
}

/** What a reader may do beyond reading. A kind's `rights.ts` decides it, and may tell more. */
export interface EntryRights {
  comment: boolean
  /** Change the entry, and take files away from it. */
  edit: boolean
  /** Close its comments, and open them again. */
  close: boolean
}

/** Somebody outside who writes in the chat of an entry, under the number of a person who stands for all of them. */
export interface Guest {
  userID: number
  name: string
  image?: string
}

/** A day without a time is the same wherever somebody looks. */
export interface Moment {
  time: number
  isAllDay?: boolean
}

/** What comments, files, notifications, activities and the watch list know of an entry, whatever its kind. */
export interface Entry extends EntryPlace {
  quorlID: number
  title: string
  createrID: number
  createTime: number
  /** The word by which the app knows what to open. */
  itemType: string
  /** The word of the notices among which people switch its own on and off, where that is another one. */
  noticeType?: string
  /** The watch list's word, where it has another one. */
  memorizedAs?: string
  /** The app's id, where it is not `ID`. */
  itemID?: number
  info?: ItemInfo
  /** When and where it is, for notices. */
  when?: Moment
  where?(): string
  /** Of a day in a series: whether others follow it. */
  goesOn?(): boolean
  /** Asked for every row of a list, so it has to be quick. */
  mayRead(userID: number): boolean
  /** For kinds with files that not every reader sees: whether she may open those of this part. */
  mayOpenPart?(userID: number, part: string): boolean
  /** For kinds with words that not every reader sees: whether she may read what was told when somebody did this. */
  mayReadWords?(userID: number, action: string, doerID: number): boolean
  /** For kinds of which some parts stay as they were approved, whoever edits the rest. */
  isFixedPart?(part: string): boolean
  rights(userID: number): EntryRights
  /** Whom it is for, as they are today. */
  addressees?(): number[]
  /** Whether it is for her, where that is quicker to tell. */
  isAddressedTo?(userID: number): boolean
  /** With whom it has a chat. */
  guest?(): Guest | undefined
  /** Whether the guest can be reached now. */
  mayChat?(): boolean
  /** Who hears of what happens here, besides those who commented on it or follow it. */
  takesPart(): number[]
  /** Those who follow it by its own words, and are to hear nothing of what is written here. */
  leavesOut?(): number[]
}

/** By what the app opens it. */
export const itemOf = ({ itemType, itemID, ID, info }: Entry) => ({
  itemType,
  itemID: itemID ?? ID,
  ...(info && { info }),
})
