import type { Answer, Id } from '../common.ts'

/** The fields by which any entry, activity, notification or search hit is opened. */
export interface ItemRef {
  itemType?: string
  /** Read when there is no `itemType`. */
  type?: string
  itemID?: Id
  ID?: Id
  id?: Id
  taskID?: Id
  dayID?: Id
  info?: ItemInfo
  quorlID?: Id
  headline?: string
  actionTypes?: string[]
  userID?: Id
  workGroupID?: Id
  basicSettingsType?: string
}

export interface ItemInfo {
  taskID?: Id
  dayID?: Id
  /** The task tool of an item of type "taskIDMatchDbObject". */
  type?: string
  /** A handover that opens in its guest chat. */
  guestComm?: unknown
  /** Whether a work is done in a room or with a machine. */
  basicSettingsType?: string
  /** CSS selector of the element to scroll to after opening. */
  scrollTo?: string
  /** Opening the notification also hides it. */
  deactivateOnClick?: boolean
}

/** What happened on one entry since the user last looked at it. */
export interface NotificationRecord extends ItemRef {
  itemType: string
  itemID: Id
  itemTitle: string
  quorlID: Id
  /** The notifications that this one record stands for. */
  notificationIDs: Id[]
  timestamp: number
  /** Who caused the newest one. */
  userID: Id
  headline: string
  texts: string[]
  actionTypes: string[]
  actions: NotificationAction[]
  info: ItemInfo
  /** Path of that person's picture. */
  userPic?: string
}

export interface NotificationAction {
  userID: Id
  /** Markup. */
  text: string
  /** Set for the message of a hotel guest. */
  rep?: { guestName?: string; guestPic?: string }
}

/** POST notifications.json */
export interface NotificationsRequest {
  /** Absent for a full load. */
  lastNotificationID?: Id
}

export interface NotificationsAnswer extends Answer {
  /** The whole list; absent when nothing has changed. */
  notifications?: NotificationRecord[]
  lastNotificationID?: Id
}

/** POST notifications/all */
export interface NotificationsPage extends Answer {
  notifications: NotificationRecord[]
  next?: Id
  showMore: boolean
}

/** POST fwd.json */
export interface ForwardRequest {
  actionID: Id
  /** The id came from a link. */
  safe?: boolean
}

export interface ForwardAnswer extends Answer {
  item?: ItemRef
}

/** What a phone is told of a notification while the app may be closed. Opening it opens the entry, or the action. */
export interface PushPayload extends ItemRef {
  actionID: Id
  title: string
  text: string
  /** Of several messages with the same tag, the newest takes the place of the others. */
  tag: string
  silent: boolean
  /** On so many entries something is new; absent when the person doesn't want to see it on the app's icon. */
  badge?: number
}

/** POST pushService/registerMobileClient */
export interface RegisterClientRequest {
  /** "fcm", "fcma" or "web" */
  type: string
  /** JSON: where and how the phone is reached, as its browser gives it. */
  registerID: string
  appType?: string
  deviceID?: string
}

export interface RegisterClientAnswer extends Answer {
  /** 0 asks the phone to register once more. */
  isValid?: 0 | 1
}

/** POST pushService/removeMobileClient */
export type RemoveClientRequest = Pick<RegisterClientRequest, 'type' | 'registerID'>

/** POST pushService/getSenderID */
export interface SenderAnswer extends Answer {
  /** What the phone's push service has to know this server by. */
  senderID: string
}
