import type { AttachmentRecord } from './attachments.ts'
import type { Answer, Id } from '../common.ts'

/** Names an entry: by a task and its day where its kind has days. */
export type AnnouncedID = { ID: Id } | { taskID: Id; dayID: Id }

/** "read": until everybody has read it whom the entry is for. */
export type AnnouncementEnd = 'time' | 'read'

/** An entry that stands on top of everybody's home page for a while. */
export interface AnnouncementRecord {
  ID: Id
  itemType: string
  itemID: AnnouncedID
  quorlID: Id
  headline: string
  /** Nothing when the entry's own text is meant. */
  teaser: string | null
  imgType: 'predefined' | 'upload' | 'url'
  imgKey?: string
  /** A path of this server for "upload", else a whole address. */
  imgUrl?: string
  /** The uploaded file, which opens for those who may read the entry. */
  image?: AttachmentRecord
  expiration: AnnouncementEnd
  expirationTime: number | null
  /** Not only for those whom the entry is addressed to. */
  showToAllAllowed: boolean
  /** Only in the list for the home page. */
  predefinedImg?: { url: string }
  itemObj?: { itemType: string; ID: Id; taskID?: Id; dayID?: Id; commentCount: number; createrID: Id }
}

/** POST home/editAnnouncement; with `announcementID` that one is changed. */
export interface AnnouncementRequest {
  announcementID?: Id
  itemType: string
  itemID: AnnouncedID
  quorlID?: Id
  headline: string
  teaser?: string | null
  imgType: AnnouncementRecord['imgType']
  imgKey?: string
  imgTicket?: string
  imgUrl?: string
  expiration: AnnouncementEnd
  expirationTime?: number
  showToAllAllowed?: boolean
  editVersion?: Id
}

export interface AnnouncementBackground {
  key: string
  url: string
  category: string
  /** As people read it. */
  category_translation: string
}

/** GET home/getAnnouncementBackgrounds */
export type BackgroundsAnswer = Answer & { imgs: AnnouncementBackground[] }
/** POST home/isAnnounced */
export interface IsAnnouncedAnswer extends Answer {
  isAnnounced: boolean
  isActive: boolean
  /** Comes back with a change: it tells which changes by others the form doesn't show. */
  editVersion: Id
}
/** POST home/getAnnouncement and home/editAnnouncement */
export type AnnouncementAnswer = Answer & { announcement: AnnouncementRecord }
/** POST home/getAnnouncements */
export type AnnouncementsAnswer = Answer & { announcements: AnnouncementRecord[] }
