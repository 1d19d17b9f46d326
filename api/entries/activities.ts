import type { Answer, Flag, Id } from '../common.ts'
import type { ItemRef } from './notifications.ts'

/** An activity in the stream of a hotel or a user. */
export interface ActivityRecord extends ItemRef {
  ID: Id
  itemType: string
  itemID: Id
  timestamp: number
  /** The user who caused the activity. */
  userID: Id
  /** Path of the user's picture, relative to the API base. */
  userPic?: string
  quorlID: Id
  /** Title of the entry, as plain text. */
  headline: string
  /** Types of the activity, such as "create", "edit" or "comment". */
  actionTypes: string[]
  /** A sentence that describes the activity, as HTML. */
  linkedText: string
  /** Beginning of the text that was written, as HTML. */
  description: string
}

/** POST activities.json */
export interface ActivitiesRequest {
  quorlID?: Id
  /** Return only activities of this user. */
  userID?: Id
  /** Return only activities on entries of these areas. */
  activityTypes?: string[]
  first?: Id
}

export interface ActivitiesPage extends Answer {
  activities: ActivityRecord[]
  next?: Id
  showMore: boolean
}

/** A tip or an update note about the app itself. */
export interface TippEntry {
  ID: Id
  important: boolean
  viewTime: number | ''
  ignore: Flag
  update: unknown
  /** May contain HTML. */
  title: string
}

/** POST tipps/getList */
export interface TippListRequest {
  onlyUnignored?: boolean
  onlyStillValid?: boolean
  type?: 'update' | 'tipps'
  availableFor?: string
}

export interface TippListAnswer extends Answer {
  items: TippEntry[]
}

/** POST tipps/getByID */
export interface TippAnswer extends Answer {
  /** `title` may contain HTML. `update` is empty if this is a tip rather than a product update. */
  currentTipp?: { ID: Id; title: string; content: string; update: unknown }
}

/** The user's watch list, or their list of favourites. The default is "watchList". */
export type WatchListType = 'watchList' | 'favList'

/** An entry on the user's watch list, or on their list of favourites. */
export interface MemorizedItem extends ItemRef {
  itemType: string
  itemID: Id
  quorlID: Id
  /** Plain text. */
  headline: string
  creater: { ID: Id }
  objectCreateTime: { int: number }
  remindTime?: number
  notes: string
  /** Separated by commas. */
  tags: string
}

/** GET watchList/get */
export interface WatchListAnswer extends Answer {
  items: MemorizedItem[]
  favList: MemorizedItem[]
  showOptions: Record<WatchListType, boolean>
}

/** POST watchList/add/{type} with `id`, or watchList/add/tm2 with `taskID` and `dayID` */
export interface WatchListRequest {
  id?: Id
  taskID?: Id
  dayID?: Id
  listType?: WatchListType
  tags?: string
  notes?: string
  remindTime?: number
}

export interface WatchListAddAnswer extends Answer {
  item: MemorizedItem
}

/** POST watchList/showOptions */
export interface ShowOptionsRequest {
  type: WatchListType
  showOptions: boolean
}
