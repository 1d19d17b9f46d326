import type { AttachmentPool, AttachmentRecord, UploadTicket } from './attachments.ts'
import type { Answer, Flag, Id } from '../common.ts'

export interface CommentPool {
  ID: Id
  threads: CommentThread[]
}

export interface CommentThread {
  ID: Id
  /** "BOT" is the chat with a guest. */
  type: 'STANDARD' | 'BOT'
  /** 0 when the comments are closed. */
  open: Flag
  closerID?: Id
  closeTime?: number
  commentCount: number
  comments: Record<string, CommentRecord>
}

export interface CommentRecord {
  ID: Id
  threadID: Id
  /** false on the placeholder for a deleted comment. */
  createrID: Id | false
  text: string
  contentType: 'text/html' | 'text/plain'
  headline: string
  createTime: number
  /** Where it had waited for a connection: `createTime` is when others could read it. */
  writtenTime?: number | null
  /** Set once the comment was edited. */
  updateTime?: number
  /** The parent comment; replies are one level deep. */
  isReplyTo?: Id | ''
  /** "0" without files. */
  attachementPoolID: Id
  attachementPool?: AttachmentPool
  attachements: AttachmentRecord[]
  subjectReactionPool?: ReactionPool
  statusInformation?: DeliveryStatus
}

export const writtenAt = ({ writtenTime, createTime }: Pick<CommentRecord, 'writtenTime' | 'createTime'>): number =>
  writtenTime ?? createTime

/** How far a message to a guest has come. */
export interface DeliveryStatus {
  sent?: number
  delivered?: number
  read?: number
  error?: unknown
}

/** The chat with a guest, as the handover carries it. */
export interface MessengerInformation {
  /** Of the business's own page in the messenger. */
  hotelPic?: string
  hotelName?: string
  userPicture?: string
  userName?: string
  commentStatus?: Record<string, DeliveryStatus>
  /** Nothing can be sent now. */
  deactivateCommentBox?: boolean
  deactivationReason?: string
  /** Under these people's ids the messages of the guest, and those written on the business's page, are kept. */
  botUserID?: Id
  facebookHotelUser?: Id
}

/** The keys by which every comment request names its entry. */
export interface CommentSubject {
  /** Tasks and appointments. */
  taskID?: Id
  dayID?: Id
  /** All others. */
  subjectID?: Id
  quorlID?: Id
  previousReadTime?: number | false
  poolID?: Id
}

/** POST {commentBase}/create */
export interface CreateCommentRequest extends CommentSubject {
  text: string
  contentType: 'text/html' | 'text/plain'
  threadID?: Id | null
  ticket?: UploadTicket
  /** The parent comment. */
  reply?: Id
  /** When she wrote it. */
  createTime?: number
}

/** POST {commentBase}/saveComment */
export interface SaveCommentRequest extends CreateCommentRequest {
  commentID: Id
}

/** POST .../comments/cannotRead: those of these people who can't read the entry */
export interface CannotReadRequest extends CommentSubject {
  userIDs: Id[]
}

/** Of how many people one can ask at once. */
export const mostReaders = 1000

export interface CannotReadAnswer extends Answer {
  userIDs: Id[]
}

/** POST {commentBase}/delete */
export interface DeleteCommentRequest extends CommentSubject {
  id: Id
}

/** POST {commentBase}/open and {commentBase}/close take a CommentSubject. */
export interface CommentAnswer extends Answer {
  /** The comment that was written or changed, and when it was changed. She may go on with its files at once. */
  comment?: Pick<CommentRecord, 'ID' | 'updateTime' | 'attachementPoolID'>
  /** The whole moment record, for comments on moments. */
  moment?: unknown
}

export interface ReactionPool {
  /** How many people reacted, by kind. */
  reactionPoolSummary: Record<string, number>
  /** The reader's own reaction. */
  reactionTypeID: Id | null
}

/** The fields that name what is reacted to: an entry, or with `commentID` one of its comments. */
export interface ReactionSubject {
  subjectID?: Id
  commentID?: Id
}

/** POST {reactionBase}/react */
export interface ReactRequest extends ReactionSubject {
  reactionTypeID: Id
}

/** POST {reactionBase}/react and {reactionBase}/unreact */
export interface ReactAnswer extends Answer {
  data: { reactionTypeID?: Id; reactionPoolSummary: Record<string, number> }
}

/** GET {reactionBase}/users/{subjectID} */
export interface ReactedUsersAnswer extends Answer {
  /** `subjectID` is the person who reacted. */
  data?: { subjectID: Id; reactionType: { id: Id } }[]
}
