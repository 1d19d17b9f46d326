import type { Answer, Flag, Id } from '../common.ts'
import type { ItemRef } from './notifications.ts'

/** One thing that happened, for the stream of a quorl or of a person. */
export interface ActivityRecord extends ItemRef {
  ID: Id
  itemType: string
  itemID: Id
  timestamp: number
  /** Who did it. */
  userID: Id
  /** Path of that person's picture, relative to the API base. */
  userPic?: string
  quorlID: Id
  /** The entry's title; text, not markup. */
  headline: string
  /** What was done: "create", "edit", "comment" and such words. */
  actionTypes: string[]
  /** One sentence that tells it; markup. */
  linkedText: string
  /** The beginning of what was written; markup. */
  description: string
}

/** POST activities.json */
export interface ActivitiesRequest {
  quorlID?: Id
  /** Only what this person did. */
  userID?: Id
  /** Only about entries of these areas. */
  activityTypes?: string[]
  first?: Id
}

export interface ActivitiesPage extends Answer {
  activities: ActivityRecord[]
  next?: Id
  showMore: boolean
}

/** News about the product itself. */
export interface TippEntry {
  ID: Id
  important: boolean
  viewTime: number | ''
  ignore: Flag
  update: unknown
  /** May hold markup. */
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
  /** `title` may hold markup; `update` is empty for a tip. */
  currentTipp?: { ID: Id; title: string; content: string; update: unknown }
}

/** "watchList" when absent. */
export type WatchListType = 'watchList' | 'favList'

/** An entry on one of a person's two lists. */
export interface MemorizedItem extends ItemRef {
  itemType: string
  itemID: Id
  quorlID: Id
  /** Text, not markup. */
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

/** POST watchList/add/{type} with `id`, watchList/add/tm2 with `taskID` and `dayID` */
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
