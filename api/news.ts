import type { AttachmentPool, AttachmentRecord, UploadTicket } from './attachments.ts'
import type { CommentPool } from './comments.ts'
import type { Answer, Flag, Id } from './common.ts'

/** One participant of an entry. */
export interface EntryRole {
  objType: 'projectUser'
  objID: Id
  /** Words such as "recipient", "creater", "liker", "observer", "commenter", "ignorer", in one text. */
  roles: string
  /** 0 when not read. */
  firstReadTime: number
}

export interface NewsRecord {
  ID: Id
  quorlID: Id
  itemType: 'news'
  title: string
  text: string
  /** Who may read: 0 and 1 the recipients, 2 everybody in the quorl. */
  readPublic: 0 | 1 | 2
  recipientEdit: Flag
  /** Separated by commas. */
  tags: string
  attachementPoolID: Id
  attachementPool?: AttachmentPool
  createrID: Id
  createTime: number
  lastChange?: number
  recipients: { recipientType: 'user' | 'group'; recipientID: Id }[]
  roles: EntryRole[]
  new: '0' | '1'
  previousReadTime: number | false
  hasArchived: boolean
  commentCount: number
  /** How many of the recipients have read it. */
  read: number
  recipientCount: number
  /** With the post itself, not in lists. */
  commentPool?: CommentPool
}

/** POST news.json */
export interface NewsListRequest {
  filter?: string
  sort?: 'lastAction' | 'createTime' | 'createTimeDesc' | 'unreadFirst'
  quorlID?: Id
  userID?: Id
  groupID?: Id
  /** "DD.MM.YYYY" */
  periodStart?: string
  periodEnd?: string
  unreadOnly?: Flag
  singleItem?: Flag
  ID?: Id
  first?: Id
}

export interface NewsList extends Answer {
  news: NewsRecord[]
  next?: Id
  showMore: boolean
}

export type NewsRight = 'edit' | 'delete' | 'ignore' | 'extract' | 'close' | 'comment' | 'prepare'

/** GET news.json/{ID} */
export interface NewsAnswer extends Answer {
  news?: NewsRecord
  attachements?: AttachmentRecord[]
  currentUserRights?: Record<NewsRight, boolean>
  updateHistory?: { userID: Id; timestamp: number }[]
  /** 1 while somebody else edits. */
  isLocked?: Flag
}

/** POST news/create and news/change/{ID} */
export interface SaveNewsRequest {
  public: -1 | 0 | 1 | 2
  title: string
  text: string
  quorlID: Id
  /** Not with `public` 2. */
  groupRecipients?: Id[]
  recipientEdit?: Flag
  ticket?: UploadTicket | null
  tags?: string
  /** Nobody is notified. */
  silent?: Flag
}

export interface SaveNewsAnswer extends Answer {
  news?: NewsRecord
  /** With the error "validationFailure". */
  dataValidation?: { fields: { name: 'title' | 'text' | 'tags'; valid: boolean }[] }
}
