import type { Answer, Id } from '../common.ts'

/** Reference to an entry, in the fields that entries, activities, notifications and search hits have in common. */
export interface ItemRef {
  itemType?: string
  /** Used if there is no `itemType`. */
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
  /** The tool that a task belongs to, for items of type "taskIDMatchDbObject". */
  type?: string
  /** Set if a handover opens with its guest chat. */
  guestComm?: unknown
  /** Whether a work belongs to a room or a machine. */
  basicSettingsType?: string
  /** CSS selector of the element to scroll to after opening. */
  scrollTo?: string
  /** Whether opening the notification also hides it. */
  deactivateOnClick?: boolean
}

/** Everything that happened to one entry since the user last read it. */
export interface NotificationRecord extends ItemRef {
  itemType: string
  itemID: Id
  itemTitle: string
  quorlID: Id
  /** IDs of the notifications that this record combines. */
  notificationIDs: Id[]
  timestamp: number
  /** User who caused the newest notification. */
  userID: Id
  headline: string
  texts: string[]
  actionTypes: string[]
  actions: NotificationAction[]
  info: ItemInfo
  /** Path of that user's picture. */
  userPic?: string
}

export interface NotificationAction {
  userID: Id
  /** HTML. */
  text: string
  /** Set if the action is a message from a hotel guest. */
  rep?: { guestName?: string; guestPic?: string }
}

/** POST notifications.json */
export interface NotificationsRequest {
  /** `lastNotificationID` of the previous response. Missing for a full load. */
  lastNotificationID?: Id
}

export interface NotificationsAnswer extends Answer {
  /** The complete list. Missing if nothing has changed. */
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
  /** Whether the ID comes from a link. */
  safe?: boolean
}

export interface ForwardAnswer extends Answer {
  item?: ItemRef
}

/**
 * Content of a push notification. Opening it opens the entry. If `itemID` is missing, fwd.json finds the entry by
 * `actionID`.
 */
export interface PushPayload extends ItemRef {
  actionID: Id
  title: string
  text: string
  /** A new notification replaces older ones with the same tag. */
  tag: string
  silent: boolean
  /**
   * Number of entries with unread notifications, for the badge on the app icon. Missing if the user has turned the
   * badge off.
   */
  badge?: number
}

/** POST pushService/registerMobileClient */
export interface RegisterClientRequest {
  /** Push service: "fcm", "fcma" or "web". */
  type: string
  /** The push subscription as JSON, as the browser returned it. */
  registerID: string
  appType?: string
  deviceID?: string
}

export interface RegisterClientAnswer extends Answer {
  /** 0 asks the client to register again. */
  isValid?: 0 | 1
}

/** POST pushService/removeMobileClient */
export type RemoveClientRequest = Pick<RegisterClientRequest, 'type' | 'registerID'>

/** POST pushService/getSenderID */
export interface SenderAnswer extends Answer {
  /** Identifies this server to the push service of the phone. */
  senderID: string
}
