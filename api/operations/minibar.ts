import type { Answer, Flag, Id } from '../common.ts'

/** A product that can be in a minibar. */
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

/** A type of minibar: its products when it is full, and the room types that have it. */
export interface MinibarType {
  ID: Id
  title: string
  description: string
  useForRooms: Flag
  articles: { ID: Id; title: string; count: number }[]
  /** The room types that have this minibar. */
  settingGroups: { ID: Id }[]
}

export interface StockedArticle extends Pick<MinibarArticle, 'ID' | 'title' | 'price'> {
  /** Number of pieces that should be in the minibar now. */
  count: number
}

export interface RoomMinibar {
  ID: Id
  unitID: Id
  minibarTypeID: Id
  title: string
  articles: StockedArticle[]
}

export interface MinibarCharge {
  ID: Id
  /** Name of the product, or what was charged. */
  title: string
  count: number
  /** Total price of all pieces. */
  price: number
  /** Number of the sales outlet under which the front desk books a charge without a product. */
  salesOutlet: number | null
  userID: Id
  /** Unix seconds. */
  createTime: number
}

export interface RoomMinibars extends Answer {
  minibarList: RoomMinibar[]
  quorlID: Id
  /** Name of the room. */
  unitName: string
}

export interface Charging {
  unitID: Id
  /** Unix seconds when the charge was entered, if it was queued offline. */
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
