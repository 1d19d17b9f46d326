import type { AttachmentPool, AttachmentRecord, UploadTicket } from '../entries/attachments.ts'
import type { Checklist, QuestResponse } from '../tasks/checklists.ts'
import type { CommentPool, MessengerInformation } from '../entries/comments.ts'
import type { Answer, Flag, Id, RecipientsJson } from '../common.ts'
import type { Area } from '../org/entryTypes.ts'
import type { IdeaColor, IdeaStatus } from './ideas.ts'
import type { PollRecord } from './polls.ts'
import type { ApiAction, ApiActionResult } from './handovers.ts'
import type { Editing } from '../entries/templates.ts'

/** Differences between the kinds of posts in requests and responses. */
interface PostWords {
  /** First part of the request paths for this kind of post. */
  path: string
  /** Key of the list in responses. A single post has the kind as its key. */
  list: string
  hasLikes?: true
  /** Whether posts are created and changed by the same request path. Requests with an ID change a post. */
  savesByID?: true
  /** Whether users can archive posts, and posts can expire. */
  hasArchive?: true
  /**
   * Whether requests contain times as "@" and Unix seconds. If the post is already published, `publishTime` is
   * "publication".
   */
  inSeconds?: true
  /** Whether only groups can be recipients, not single users. */
  onlyGroups?: true
  /** Whether the category of a post is sent when saving it. */
  hasCategory?: true
}

export const postFormats = {
  news: { path: 'news', list: 'news', hasLikes: true, hasArchive: true, onlyGroups: true },
  handover: { path: 'handover', list: 'handovers', hasArchive: true, inSeconds: true },
  idea: { path: 'ideas', list: 'ideas', hasLikes: true, savesByID: true, hasCategory: true },
} as const satisfies { [Kind in Area]?: PostWords }

export type PostKind = keyof typeof postFormats
export type PostPath = (typeof postFormats)[PostKind]['path']
/** Returns the properties of a kind of post that is only known at runtime. */
export const postFormatOf = (kind: PostKind): PostWords & { path: PostPath } => postFormats[kind]

/** Rules for saving a post, used by the form and the server. */
interface PostRules {
  /** Whether a post needs recipients, even if everybody may read it. */
  needsRecipients?: true
  /** Whether a post needs a text, even if it has files. */
  needsText?: true
  /**
   * The default `PostAudience`. Authors without the right "private" can only choose 2 instead, so only ideas need this
   * right to limit their readers.
   */
  defaultAudience: 1 | 2
}

export const postRules: Record<PostKind, PostRules> = {
  news: { defaultAudience: 1 },
  handover: { defaultAudience: 1, needsRecipients: true, needsText: true },
  idea: { defaultAudience: 2 },
}

/**
 * A user's relation to an entry. Field names differ by kind: the user's ID, their roles ("recipient", "creater",
 * "liker", "observer", "commenter", "ignorer", in one string), and when they first read it (Unix seconds, or 0).
 */
export interface EntryRole {
  objType?: 'projectUser'
  recipientType?: 'projectUser' | 'user' | 'group'
  objID?: Id
  recipientID?: Id
  roles?: string
  recipientRoles?: string
  firstReadTime?: number
  readTime?: number
}

export interface PostRecord {
  ID: Id
  quorlID: Id
  itemType: PostKind
  title: string
  text: string
  /** See `PostAudience`. */
  readPublic: 0 | 1 | 2
  recipientEdit: Flag
  /** Separated by commas. */
  tags: string
  /**
   * "TEMPLATE" for the hidden entry of a template or draft. Handovers can also come from guests ("BOT") or partner
   * systems ("API").
   */
  type?: 'TEMPLATE' | 'BOT' | 'API'
  templateID?: Id
  attachementPoolID: Id
  attachementPool?: AttachmentPool
  /** In lists, only the first picture. */
  attachements?: AttachmentRecord[]
  createrID: Id
  /** Time of publication in Unix seconds. In the future if the post is scheduled. */
  createTime: number
  /** Whether the post is scheduled, but not published yet. */
  isPlanned?: true
  lastChange?: number
  recipients: { recipientType: 'user' | 'group'; recipientID: Id }[]
  /** Groups that may read the post without being recipients. */
  additionalReaders?: { recipientType: 'group'; recipientID: Id }[]
  roles: EntryRole[]
  new: '0' | '1'
  previousReadTime: number | false
  hasArchived?: boolean
  /** The post has expired: it is in everybody's archive and can't be restored. */
  hasEnded?: boolean
  /** Condition on which the post expires. */
  deactivate?: PostEnd
  deactivateOn?: number
  deactivateActivity?: number
  /** Number of days after which the post expires. */
  deactivateTime?: number
  /** Status of an idea. */
  currentStatus?: IdeaColor
  categoryID?: Id
  /** Reason for the current status, and all status changes, the latest first. Only for a single idea, not in lists. */
  status?: { reason: string; createTime: number }
  statusHistory?: IdeaStatus[]
  commentCount: number
  likeCount?: number
  /** Number of recipients who have read the post. In lists, only the author gets it. */
  read?: number
  recipientCount?: number
  /** Only for a single post, not in lists. */
  commentPool?: CommentPool
  poll?: PollRecord
  /** The partner system that a handover came from. */
  apiType?: string
  /** Only for a single handover, not in lists. */
  checklist?: Checklist & { responses: QuestResponse[] }
  messengerInformation?: MessengerInformation
  actions?: ApiAction[]
  /** Results of `actions`. The latest comes last. */
  actionResults?: ApiActionResult[]
}

export type PostEnd = '' | 'datetime' | 'activity' | 'time'

/** POST {path}.json. Each kind has additional sort orders and filters. */
export interface PostListRequest {
  /** "/mine", "/mine/byMe", "/all", "/myArchive", "/unpublished" ... */
  filter?: string
  sort?: string
  quorlID?: Id
  userID?: Id
  otherUserID?: Id
  groupID?: Id
  /** ID of a template category. Returns posts whose author started with a template from it, or from a subcategory. */
  templateCategoryID?: Id
  /** "DD.MM.YYYY", or "@" and Unix seconds. */
  periodStart?: string | null
  periodEnd?: string | null
  unreadOnly?: Flag
  singleItem?: Flag
  ID?: Id
  first?: Id
}

export type PostList = Answer & { next?: Id; showMore: boolean } & Record<string, unknown>

/** With "edit" but without "close", users can change text and files, but neither recipients nor publication time. */
export type PostRight = 'edit' | 'delete' | 'ignore' | 'extract' | 'close' | 'comment' | 'prepare' | 'state'

/** GET {path}.json/{ID} */
export type PostAnswer = Answer & {
  attachements?: AttachmentRecord[]
  currentUserRights?: Record<PostRight, boolean>
  updateHistory?: { userID: Id; timestamp: number }[]
  /** 1 if somebody else is editing. */
  isLocked?: Flag
} & { [Kind in PostKind]?: PostRecord }

/**
 * Who may read a post, besides its author and the administrators. The numbers are stored and sent, so they can't
 * change.
 *
 * - 2: all internal users of the hotel. External users can only read it if they are among the people for 0 and 1.
 * - 1 and 0: only the recipients, and the groups in `additionalReaders`. Both numbers mean the same.
 * - -1: nothing is selected yet. Only in forms, drafts and templates.
 *
 * Until a post is published, only its author and the administrators can read it. Users who are locked out of the area
 * can't read any post. Templates and drafts have their own rights: see `TemplateRecord`.
 */
export type PostAudience = -1 | 0 | 1 | 2

/** POST {path}/create and {path}/change/{ID}, or {path}/save with `ideaID` */
export interface SavePostRequest {
  public: PostAudience
  title: string
  text: string
  quorlID: Id
  recipients?: Id[]
  groupRecipients?: Id[]
  /** Groups that may read the post without being recipients. */
  groupsAllowed?: Id[]
  recipientEdit?: Flag
  ticket?: UploadTicket | null
  tags?: string
  templateID?: Id | null
  type?: 'TEMPLATE'
  isDraft?: Flag
  /** Send no notifications. */
  silent?: Flag
  /** Whether to notify readers of the change. */
  tellsChange?: Flag
  /** Without this, the time of publication stays unchanged. */
  publishTime?: 'now' | 'datetime' | 'publication'
  publishDate?: string
  deactivate?: PostEnd | null
  deactivateDate?: string
  deactivateActivity?: number | string
  deactivateTime?: number
  /** Name of the category of an idea. */
  chosenCategoryName?: string | null
  /** ID of the edited idea, or null for a new one. */
  ideaID?: Id | null
  /** The draft or template is a copy of an existing post. */
  createFromNews?: boolean
  createFromHandover?: boolean
  createFromIdea?: boolean
}

export type SavePostAnswer = Answer &
  Editing & { [Kind in PostKind]?: PostRecord } & {
    attachements?: AttachmentRecord[]
    /** The invalid fields, if the error is "validationFailure". */
    dataValidation?: { fields: { name: 'title' | 'text' | 'tags'; valid: boolean }[] }
  }

/** POST {path}/alwaysAllowedToRead */
export type PostReadersAnswer = Answer & { notPublicRead?: RecipientsJson }

/** POST handover/lastContacted */
export type LastContactedAnswer = Answer & { recentRecipients?: RecipientsJson }
