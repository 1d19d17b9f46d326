import type { AttachmentRecord } from './attachments.ts'
import type { Answer, Id } from '../common.ts'

/** Identifies the announced entry. Tasks and appointments also need the ID of their occurrence. */
export type AnnouncedID = { ID: Id } | { taskID: Id; dayID: Id }

/** When an announcement ends: at a certain time, or as soon as all recipients of the entry have read it. */
export type AnnouncementEnd = 'time' | 'read'

/** An entry that is shown at the top of the start page for a while. */
export interface AnnouncementRecord {
  ID: Id
  itemType: string
  itemID: AnnouncedID
  quorlID: Id
  headline: string
  /** null to show the beginning of the entry's own text. */
  teaser: string | null
  imgType: 'predefined' | 'upload' | 'url'
  imgKey?: string
  /** For "upload" a path on this server, otherwise a full URL. */
  imgUrl?: string
  /** The uploaded picture. Only users who may read the entry can open it. */
  image?: AttachmentRecord
  expiration: AnnouncementEnd
  expirationTime: number | null
  /** Show it to all users, not only to the recipients of the entry. */
  showToAllAllowed: boolean
  /** Only set in the list for the start page. */
  predefinedImg?: { url: string }
  itemObj?: { itemType: string; ID: Id; taskID?: Id; dayID?: Id; commentCount: number; createrID: Id }
}

/** POST home/editAnnouncement: creates an announcement, or changes the one with `announcementID`. */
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
  /** Translated name of the category. */
  category_translation: string
}

/** GET home/getAnnouncementBackgrounds */
export type BackgroundsAnswer = Answer & { imgs: AnnouncementBackground[] }
/** POST home/isAnnounced */
export interface IsAnnouncedAnswer extends Answer {
  isAnnounced: boolean
  isActive: boolean
  /** Sent back when saving, so that the server can detect concurrent changes. */
  editVersion: Id
}
/** POST home/getAnnouncement and home/editAnnouncement */
export type AnnouncementAnswer = Answer & { announcement: AnnouncementRecord }
/** POST home/getAnnouncements */
export type AnnouncementsAnswer = Answer & { announcements: AnnouncementRecord[] }
