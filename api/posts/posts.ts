import type { AttachmentPool, AttachmentRecord, UploadTicket } from '../entries/attachments.ts'
import type { Checklist, QuestResponse } from '../tasks/checklists.ts'
import type { CommentPool, MessengerInformation } from '../entries/comments.ts'
import type { Answer, Flag, Id, RecipientsJson } from '../common.ts'
import type { Area } from '../house/entryTypes.ts'
import type { IdeaColor, IdeaStatus } from './ideas.ts'
import type { PollRecord } from './polls.ts'
import type { ApiAction, ApiActionResult } from './handovers.ts'
import type { Editing } from '../entries/templates.ts'

/** The words by which one kind of post goes over the wire. */
interface PostWords {
  /** The first word of its paths. */
  path: string
  /** The key of a list's answer; a single post stands under the kind itself. */
  list: string
  hasLikes?: true
  /** One path saves new and changed ones, told apart by a number in the request. */
  savesByID?: true
  /** Each person can put it away, and it can end by itself. */
  hasArchive?: true
  /** Its times travel as "@" and seconds, and what is out already says so. */
  inSeconds?: true
  /** It names groups, and never single people. */
  onlyGroups?: true
  /** A save says what it is about. */
  hasCategory?: true
}

export const postWords = {
  news: { path: 'news', list: 'news', hasLikes: true, hasArchive: true, onlyGroups: true },
  handover: { path: 'handover', list: 'handovers', hasArchive: true, inSeconds: true },
  idea: { path: 'ideas', list: 'ideas', hasLikes: true, savesByID: true, hasCategory: true },
} as const satisfies { [Kind in Area]?: PostWords }

export type PostKind = keyof typeof postWords
export type PostPath = (typeof postWords)[PostKind]['path']
/** For whoever looks one up: not each has all of it. */
export const wordsOfPost = (kind: PostKind): PostWords & { path: PostPath } => postWords[kind]

/** What one kind of post asks of its author; form and server both see to it. */
interface PostRules {
  /** It is addressed to somebody, also when everybody may read it. */
  needsPeople?: true
  /** Files alone don't say enough. */
  needsText?: true
  /** Whom somebody writes to who may not write to some people alone. */
  usualAudience: 1 | 2
}

export const postRules: Record<PostKind, PostRules> = {
  news: { usualAudience: 1 },
  handover: { usualAudience: 1, needsPeople: true, needsText: true },
  idea: { usualAudience: 2 },
}

/**
 * One participant of an entry. The kinds name the same things in their own words: who she is, what she is to it
 * ("recipient", "creater", "liker", "observer", "commenter", "ignorer", in one text), and when she first read it, 0 for
 * not yet.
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
  /** Who may read: 0 and 1 the recipients, 2 everybody in the quorl. */
  readPublic: 0 | 1 | 2
  recipientEdit: Flag
  /** Separated by commas. */
  tags: string
  /** "TEMPLATE" when it only holds the content of a template or a draft. Handovers come from guests and partners, too. */
  type?: 'TEMPLATE' | 'BOT' | 'API'
  templateID?: Id
  attachementPoolID: Id
  attachementPool?: AttachmentPool
  /** The first picture of the text. */
  attachements?: AttachmentRecord[]
  createrID: Id
  /** When it is published. */
  createTime: number
  /** That is still to come. */
  isPlanned?: true
  lastChange?: number
  recipients: { recipientType: 'user' | 'group'; recipientID: Id }[]
  /** Groups that may read it without being addressed. */
  additionalReaders?: { recipientType: 'group'; recipientID: Id }[]
  roles: EntryRole[]
  new: '0' | '1'
  previousReadTime: number | false
  hasArchived?: boolean
  /** It is in everybody's archive, and stays there. */
  hasEnded?: boolean
  /** How it ends by itself. */
  deactivate?: PostEnd
  deactivateOn?: number
  deactivateActivity?: number
  /** In days. */
  deactivateTime?: number
  /** Of an idea: how far it has come. */
  currentStatus?: IdeaColor
  categoryID?: Id
  /** Why it has come there, and its whole way, the newest step first. With the idea itself, not in lists. */
  status?: { reason: string; createTime: number }
  statusHistory?: IdeaStatus[]
  commentCount: number
  likeCount?: number
  /** How many of the recipients have read it; for those who answer for it. */
  read?: number
  recipientCount?: number
  /** With the post itself, not in lists. */
  commentPool?: CommentPool
  poll?: PollRecord
  /** Of a handover: the partner that it came from. */
  apiType?: string
  /** These as well with the handover itself. */
  checklist?: Checklist & { responses: QuestResponse[] }
  messengerInformation?: MessengerInformation
  actions?: ApiAction[]
  /** The newest last. */
  actionResults?: ApiActionResult[]
}

export type PostEnd = '' | 'datetime' | 'activity' | 'time'

/** POST {path}.json. Each kind has sorts and filters of its own besides. */
export interface PostListRequest {
  /** "/mine", "/mine/byMe", "/all", "/myArchive", "/unpublished" ... */
  filter?: string
  sort?: string
  quorlID?: Id
  userID?: Id
  otherUserID?: Id
  groupID?: Id
  /** Whoever wrote it began with a template of this category, or of one below it. */
  templateCategoryID?: Id
  /** "DD.MM.YYYY", or "@" and unix seconds. */
  periodStart?: string | null
  periodEnd?: string | null
  unreadOnly?: Flag
  singleItem?: Flag
  ID?: Id
  first?: Id
}

export type PostList = Answer & { next?: Id; showMore: boolean } & Record<string, unknown>

/** Whoever may "edit" without "close" changes its words and files, but not for whom it is, nor when it appears. */
export type PostRight = 'edit' | 'delete' | 'ignore' | 'extract' | 'close' | 'comment' | 'prepare' | 'state'

/** GET {path}.json/{ID} */
export type PostAnswer = Answer & {
  attachements?: AttachmentRecord[]
  currentUserRights?: Record<PostRight, boolean>
  updateHistory?: { userID: Id; timestamp: number }[]
  /** 1 while somebody else edits. */
  isLocked?: Flag
} & { [Kind in PostKind]?: PostRecord }

/** -1 while nobody has chosen; 0 and 1 the recipients, 2 everybody in the quorl. */
export type PostAudience = -1 | 0 | 1 | 2

/** POST {path}/create and {path}/change/{ID}, or {path}/save with `ideaID` */
export interface SavePostRequest {
  public: PostAudience
  title: string
  text: string
  quorlID: Id
  recipients?: Id[]
  groupRecipients?: Id[]
  /** Groups that may read it besides. */
  groupsAllowed?: Id[]
  recipientEdit?: Flag
  ticket?: UploadTicket | null
  tags?: string
  templateID?: Id | null
  type?: 'TEMPLATE'
  isDraft?: Flag
  /** Nobody is notified. */
  silent?: Flag
  /** Those who have heard of it hear that it has changed. */
  tellsChange?: Flag
  /** Without one the time stays as it is. */
  publishTime?: 'now' | 'datetime' | 'publication'
  publishDate?: string
  deactivate?: PostEnd | null
  deactivateDate?: string
  deactivateActivity?: number | string
  deactivateTime?: number
  /** Of an idea: its category by name. */
  chosenCategoryName?: string | null
  /** Null for a new one. */
  ideaID?: Id | null
  /** The draft or template is a copy of a post that is there. */
  createFromNews?: boolean
  createFromHandover?: boolean
  createFromIdea?: boolean
}

export type SavePostAnswer = Answer &
  Editing & { [Kind in PostKind]?: PostRecord } & {
    attachements?: AttachmentRecord[]
    /** With the error "validationFailure". */
    dataValidation?: { fields: { name: 'title' | 'text' | 'tags'; valid: boolean }[] }
  }

/** POST {path}/alwaysAllowedToRead */
export type PostReadersAnswer = Answer & { notPublicRead?: RecipientsJson }

/** POST handover/lastContacted */
export type LastContactedAnswer = Answer & { recentRecipients?: RecipientsJson }
