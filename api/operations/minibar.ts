import type { Answer, Flag, Id } from '../common.ts'

/** What can stand in a minibar. */
export interface MinibarArticle {
  ID: Id
  title: string
  price: number
  commodityID: Id
}

/** POST minibar/createArticle and minibar/editArticle/{ID} */
export interface MinibarArticleRequest {
  title: string
  price: number
  commodityID?: Id
  quorlID?: Id
}

/** Which articles a minibar holds when it is full, and in which rooms it stands. */
export interface MinibarType {
  ID: Id
  title: string
  description: string
  useForRooms: Flag
  articles: { ID: Id; title: string; count: number }[]
  /** Room types. */
  settingGroups: { ID: Id }[]
}

export interface StockedArticle extends Pick<MinibarArticle, 'ID' | 'title' | 'price'> {
  /** How many should be there now. */
  count: number
}

/** One minibar of a room. */
export interface RoomMinibar {
  ID: Id
  unitID: Id
  minibarTypeID: Id
  title: string
  articles: StockedArticle[]
}

export interface MinibarCharge {
  ID: Id
  /** Of the article, or what the price is for. */
  title: string
  count: number
  /** Of all pieces together. */
  price: number
  /** Where the front desk books a price that is of no article. */
  salesOutlet: number | null
  userID: Id
  /** Unix seconds. */
  createTime: number
}

export interface RoomMinibars extends Answer {
  minibarList: RoomMinibar[]
  quorlID: Id
  /** What the room is called. */
  unitName: string
}

export interface Charging {
  unitID: Id
  /** When it was taken, where it waited for a connection. */
  createTime?: number
}

export interface DebitRequest extends Charging {
  minibarID: Id
  charges: { articleID: Id; count: number }[]
}

export type ChargeRequest = Charging & ({ productID: Id; amount: number } | { price: number; salesOutlet?: number })

export interface SaveTypeRequest {
  quorlID?: Id
  typeID?: Id
  title: string
  description: string
  useForRooms: boolean
  articleListData: { articleID: Id; count: number }[] | null
  settingGroupListData: { settingGroupID: Id }[] | null
}

export type MinibarReport = 'roomCharges' | 'allRoomCharges' | 'minibarUsageStats'
