import type { AttachmentPool, AttachmentRecord, UploadTicket } from '../entries/attachments.ts'
import type { CommentPool, ReactionPool } from '../entries/comments.ts'
import type { Answer, Id } from '../common.ts'
import type { EntryRole } from './posts.ts'

/** A short post with pictures, videos or a link. */
export interface MomentRecord {
  ID: Id
  itemType: 'moment'
  quorlID: Id
  /** HTML. May be empty if there are pictures. */
  text: string
  createrID: Id
  createTime: number
  attachements: AttachmentRecord[]
  attachementPoolID: Id
  attachementPool?: AttachmentPool
  commentPool: CommentPool
  subjectReactionPool: ReactionPool
  roles: EntryRole[]
  currentUserRights: Record<'edit' | 'delete' | 'ignore' | 'comment', boolean>
  previousReadTime: number | false
  editVersion: Id
}

/** POST moments.json */
export interface MomentsRequest {
  quorlID?: Id
  createrID?: Id
  first?: Id
}

export interface MomentsAnswer extends Answer {
  moments: MomentRecord[]
  next?: Id
  showMore: boolean
}

/** GET moments.json/{ID}, and the response of all requests that change a moment. */
export interface MomentAnswer extends Answer {
  moment: MomentRecord
}

/** POST moments/save */
export interface SaveMomentRequest {
  momentID?: Id
  text: string
  ticket?: UploadTicket | null
  quorlID: Id
  editVersion?: Id
}
