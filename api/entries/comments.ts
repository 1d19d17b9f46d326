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
  /** 0 if no more comments can be written. */
  open: Flag
  closerID?: Id
  closeTime?: number
  commentCount: number
  comments: Record<string, CommentRecord>
}

export interface CommentRecord {
  ID: Id
  threadID: Id
  /** ID of the author, or false for the placeholder of a deleted comment. */
  createrID: Id | false
  text: string
  contentType: 'text/html' | 'text/plain'
  headline: string
  createTime: number
  /** When the comment was written, if it was queued offline. `createTime` is when the server received it. */
  writtenTime?: number | null
  /** Missing if the comment was never edited. */
  updateTime?: number
  /** ID of the parent comment. Replies are one level deep. */
  isReplyTo?: Id | ''
  /** "0" if there are no files. */
  attachementPoolID: Id
  attachementPool?: AttachmentPool
  attachements: AttachmentRecord[]
  subjectReactionPool?: ReactionPool
  statusInformation?: DeliveryStatus
}

export const writtenAt = ({ writtenTime, createTime }: Pick<CommentRecord, 'writtenTime' | 'createTime'>): number =>
  writtenTime ?? createTime

/** Delivery of a message to a guest. The first three are times in Unix seconds. */
export interface DeliveryStatus {
  sent?: number
  delivered?: number
  read?: number
  error?: unknown
}

/** Additional data for the chat with a guest, part of a handover. */
export interface MessengerInformation {
  /** Picture and name of the hotel's page in the messenger. */
  hotelPic?: string
  hotelName?: string
  userPicture?: string
  userName?: string
  commentStatus?: Record<string, DeliveryStatus>
  /** Whether messages can't be sent at the moment. */
  deactivateCommentBox?: boolean
  deactivationReason?: string
  /** User IDs under which the messages of the guest, and those written on the hotel's own page, are stored. */
  botUserID?: Id
  facebookHotelUser?: Id
}

/** Identifies the entry in all requests for comments. */
export interface CommentSubject {
  /** ID of a task or an appointment. `dayID` identifies the occurrence. */
  taskID?: Id
  dayID?: Id
  /** ID of an entry that is neither a task nor an appointment. */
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
  /** ID of the parent comment. */
  reply?: Id
  /** Unix seconds when the user wrote the comment, by the clock of the device. */
  createTime?: number
}

/** POST {commentBase}/saveComment */
export interface SaveCommentRequest extends CreateCommentRequest {
  commentID: Id
}

/** POST .../comments/cannotRead: returns which of these users can't read the entry. */
export interface CannotReadRequest extends CommentSubject {
  userIDs: Id[]
}

/** Maximum number of users in a `CannotReadRequest`. */
export const maxReaders = 1000

export interface CannotReadAnswer extends Answer {
  userIDs: Id[]
}

/** POST {commentBase}/delete */
export interface DeleteCommentRequest extends CommentSubject {
  id: Id
}

/**
 * Response to all requests that write a comment, and to {commentBase}/open and {commentBase}/close, which take a
 * `CommentSubject`.
 */
export interface CommentAnswer extends Answer {
  /** The new or changed comment, so that the author can go on editing it and its files at once. */
  comment?: Pick<CommentRecord, 'ID' | 'updateTime' | 'attachementPoolID'>
  /** The whole `MomentRecord`, for comments on moments. */
  moment?: unknown
}

export interface ReactionPool {
  /** Number of users by type of reaction. */
  reactionPoolSummary: Record<string, number>
  /** The requesting user's own reaction. */
  reactionTypeID: Id | null
}

/** The entry that a reaction belongs to, or one of its comments if there is a `commentID`. */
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
  /** `subjectID` is the ID of the user who reacted. */
  data?: { subjectID: Id; reactionType: { id: Id } }[]
}
