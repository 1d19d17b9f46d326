import type { AttachmentRecord, UploadTicket } from '../entries/attachments.ts'
import type { Answer, Flag, Id, RecipientsJson } from '../common.ts'
import type { EntryRole } from './posts.ts'
import type { Editing } from '../entries/templates.ts'
import type { CategoryTreeNode } from '../house/trees.ts'

/** "approved" for the one in force and those before it. */
export type ApprovalState = 'approved' | 'pending' | 'declined'

/** What an article said at one time. */
export interface ArticleVersion {
  /** Of the version itself: by it, versions are deleted and brought back. */
  ID: Id
  /** From 1. */
  version: number
  /** A small change within a version, told by who made it; 0 for the version itself. */
  subversion?: number
  title: string
  /** Markup; missing where only the list of versions was asked for. */
  text?: string
  /** Separated by commas. */
  tags: string
  approval: ApprovalState
  approvals: { reviewerID: Id }[]
  createrID: Id
  /** Since when it has been in force; until then, when it was written. */
  createTime: number
  comments?: string | null
  attachementPoolID: Id
  attachements: AttachmentRecord[]
  /** When it will be gone, where its deletion is planned: until then it can be taken back. */
  deletionTime?: number
}

type Dated = Pick<ArticleVersion, 'approval' | 'createTime'>

/** Something else has come into force since these words were declined: their author reads that, and goes on with it. */
export const isOvertaken = (version: Dated, current?: Pick<Dated, 'createTime'>): boolean =>
  version.approval === 'declined' && !!current && current.createTime > version.createTime

/** Who reads or edits: 5 for all whom the category lets, 3 for those named here besides, 2 for nobody else than them. */
export type ArticleBase = 5 | 3 | 2

export type ArticleRights = Record<'read' | 'edit', RecipientsJson & { base: ArticleBase }>

export type ArticleNotify = 'creater' | 'editors' | 'everyone' | 'individualSelection'

export interface ArticleRecord {
  ID: Id
  itemType: 'article'
  quorlID: Id
  categoryID: Id
  /** From the root down to its own category. */
  parents: { ID: Id; name: string }[]
  /** The approved one in force; the first one while an article has none yet. Missed an "r" once, and keeps it. */
  curentVersion: ArticleVersion
  /** Waits for approval, or was declined. Only for those who may approve it, and its author. */
  pendingVersion: ArticleVersion | null
  /** By `ID` of the version. Equal when declining would leave no article. */
  currentVersionID: Id
  approvalVersion: Id | null
  /** Shared by all languages of one article; 0 for none. */
  langGroup: Id
  lang: string
  roles: EntryRole[]
  trash: boolean
  /** Who asked for its deletion, which waits for approval. */
  trashUserID: Id | null
  hideEditAction?: 'Y' | 'N'
  type?: 'TEMPLATE'
  isTemplate?: boolean
  templateID?: Id
  /** In days. */
  reviewInterval: number | null
  /** When it has to be looked at again. */
  reviewTime?: number | null
  versionDeletionDays: number | null
  comments: string | null
  notify: ArticleNotify[]
  recipients: Id[]
  groupRecipients: Id[]
  /** Only for those who may change them. */
  rights?: ArticleRights
  createrID: Id
  createTime: number
  lastChange: number
  /** The reader hasn't seen the version in force. */
  new?: Flag
}

export type ArticleRight = 'approve' | 'delete' | 'edit' | 'administrate' | 'ignore' | 'extract' | 'read'

/** GET article.json/{ID} */
export interface ArticleAnswer extends Answer {
  article: ArticleRecord
  currentUserRights: Record<ArticleRight, boolean>
  attachements: AttachmentRecord[]
  approvalPermission: RecipientsJson | 0 | null
  /** How many approvals a version needs. */
  approvalCount: number
  /** What was said when the pending version was declined. */
  feedback?: { createrID: Id; createTime: number; text: string } | null
  meta?: Record<string, unknown>
  /** 1 while somebody else edits. */
  isLocked?: Flag
}

/** What a category says itself; `null` leaves it to those above it. */
export interface HandbookCategory extends CategoryTreeNode {
  defaultTemplateID?: Id | null
  readPermission?: RecipientsJson | null
  editPermission?: RecipientsJson | null
  /** 0 when nothing is approved here. */
  approvalPermission?: RecipientsJson | 0 | null
  approveCount?: number | null
}

/** POST handbook/changeCategory */
export interface ChangeCategoryRequest {
  categoryID: Id
  name: string
  newParent?: Id | null
  defaultTemplateID?: Id | null
  readRights?: RecipientsJson | null
  editRights?: RecipientsJson | null
  approvalBy?: RecipientsJson | null
  approveCount?: number | null
  /** 0 nothing is approved here, 1 by those named, 2 as above. */
  approvalSetting?: 0 | 1 | 2
}

/** POST handbook.json */
export interface HandbookListRequest {
  categoryID?: Id
  quorlID?: Id
  sort?: 'alphabetically' | 'createTimeDesc' | ''
  sortFirst?: 'categoriesFirst' | 'articlesFirst' | ''
  ID?: Id
  singleItem?: Flag
  first?: Id
}

export interface ListedCategory {
  ID: Id
  name: string
  type: 'category'
  /** The names of those below it. */
  children?: string[]
}

/** Rows of the list and hits of the search: without the texts. */
export type ListedArticle = Pick<
  ArticleRecord,
  'ID' | 'itemType' | 'quorlID' | 'categoryID' | 'langGroup' | 'lang' | 'new' | 'lastChange'
> & {
  curentVersion: Pick<ArticleVersion, 'version' | 'title' | 'createTime'>
  /** Changes wait that the reader decides about or wrote, or the whole article does. */
  isPending?: boolean
  /** Nothing of it has come into force. */
  isDeclined?: boolean
  /** It came from the wiki, which no longer has it. */
  isInactive?: boolean
}

export interface HandbookListAnswer extends Answer {
  results: (ListedCategory | ListedArticle)[]
  /** The shown category. */
  current?: { ID: Id; name: string }
  info?: 'article_access_denied' | 'article_not_found'
  next?: Id
  showMore: boolean
}

/** POST article/create and article/change/{ID} */
export interface SaveArticleRequest {
  title: string
  text: string
  tags?: string
  /** The root category without one. */
  category?: Id
  quorlID: Id
  lang?: string
  langGroup?: Id
  notify?: ArticleNotify[]
  notifyChoice?: null
  recipients?: Id[]
  groupRecipients?: Id[]
  base?: Record<'read' | 'edit', ArticleBase>
  userRights?: Partial<Record<'read' | 'edit', Id[]>>
  groupRights?: Partial<Record<'read' | 'edit', Id[]>>
  ticket?: UploadTicket | null
  reviewInterval?: number | null
  versionDeletionDays?: number | null
  comments?: string | null
  templateID?: Id | null
  /** Else it is a small change within the version, which nobody is told of. */
  newVersion?: Flag
  type?: 'TEMPLATE'
  isDraft?: Flag
  createFromArticle?: Flag
  editVersion?: Id
}

export type SaveArticleAnswer = Answer &
  Editing & {
    article: ArticleRecord
    /** With the error "validationFailure". */
    dataValidation?: { fields: { name: 'title' | 'text' | 'tags'; valid: boolean }[] }
  }

/** A version as its last small change left it, or one of these: "2.1". What was there before the first is "2.0". */
export type VersionNumber = number | `${number}.${number}`

/** POST article/getArticleVersions/{ID} */
export interface ArticleVersionsRequest {
  versionNumber: VersionNumber | null
  withText?: boolean
  onlyNewVersions?: boolean
}
export type ArticleVersionsAnswer = Answer & { versions: ArticleVersion[] }

/** POST article/showArticleVersionComparison/{ID}: markup in which "ins" and "del" stand around what differs. */
export type ArticleComparisonAnswer = Answer & {
  versionComparison: {
    /** Which were compared: where one is gone, the one before it. The older one comes first. */
    versions: [VersionNumber, VersionNumber]
    title: string
    text: string
    tags: string
    /** The titles of those that only one of them has. */
    files: { title: string; isNew: boolean }[]
    /** Of both versions: the text shows their pictures. */
    attachements: AttachmentRecord[]
  }
}

/** POST article/getArticleVersionRead/{ID} */
export type ArticleReadersAnswer = Answer & {
  recipients: { createrID: Id; /** When she read it; 0 for not yet. */ createTime: number; roles: string }[]
}

/** POST article.json/{ID}/langGroup */
export type LanguageGroupAnswer = Answer & {
  langGroup: (Pick<ArticleRecord, 'ID' | 'lang' | 'categoryID' | 'langGroup'> & {
    currentUserRights: Record<'read' | 'delete', boolean>
    curentVersion: { title: string }
  })[]
  languagesInUse: string[]
  languageDuplicates: string[]
}

/** POST article.json/{ID}/getDeletionApprovals */
export type DeletionApprovalsAnswer = Answer & {
  deletionApprovals: { reviewerID: Id; reviewResult: 'approveDeletion' | 'declineDeletion' }[]
  deletionApprovalCount: number
}

/** POST article.json/{ID}/deletionApproval */
export interface DeletionApprovalRequest {
  approval: 'approveDeletion' | 'declineDeletion' | Flag
}

/** POST article/approveArticle: who approves has to have read what waits, and is refused when it has changed since. */
export interface ApproveArticleRequest {
  articleID: Id
  approval: Flag
  /** When the version that she has read was written: its author may have gone on since. */
  versionTime?: number
  /** Why it is declined. Markup. */
  infoText?: string | null
}

/** POST article/finallyDeclineArticle, GET article/delete/{ID} and POST article.json/{ID}/deletionApproval */
export type DiscardChangesAnswer = Answer & { articleDeleted?: boolean }

/** POST article/moveSelection: by ID and type, such as "12article". */
export interface MoveSelectionRequest {
  itemsList: Record<string, 'article' | 'category' | number>
  destinationID: Id
}
export type MoveSelectionAnswer = Answer & {
  criticalError: string | null
  /** What had to stay where it was. */
  unsuccessfulEdits: { ID: Id; name?: string; curentVersion?: { title: string } }[]
}

/** POST article/sendAsEmail */
export interface SendArticleRequest {
  articleID: Id
  title: string
  text: string
  emailAddresses: string[]
  /** Of the version in force. */
  attachements: Id[]
}

/** POST handbook/import/articles: from uploaded pages. */
export interface ImportArticlesRequest {
  /** Where the pages stood: their links lead there. */
  url: string
  /** Where their pictures lie. */
  fileUrl: string
  categoryID: Id
  ticket: UploadTicket
  quorlID: Id
}

/** What came of an import, in numbers of articles. */
export type ImportAnswer = Answer & {
  created: number
  /** Have a new version. */
  changed?: number
  /** Of all these, those that others read once they are approved. */
  waiting: number
  /** Pictures that could not be had. Links stand in their places. */
  missing: number
  /** The titles of those that stay as they are: changes wait there, or the importer may not edit them. */
  left?: string[]
  /** The wiki no longer has them. */
  inactive?: number
}

/** POST handbook/import/confluenceArticles. The error "notFound" stands for a tag that no page has. */
export interface ImportWikiRequest {
  tag: string
  /** Of a company with several. */
  brand: string
  categoryID: Id
  quorlID: Id
}

/** POST handbook/import/confluenceArticlesCountDetails */
export type ImportedCountAnswer = Answer & {
  /** The categories that have articles from the wiki. */
  importedDataCount: { categoryID: Id; tags: string[]; articles: number; inactive: number }[]
  /** Whether the handbook lists those that the wiki no longer has. */
  showInactive: 'Y' | 'N'
}

/** POST handbook/inactive/confluenceArticles */
export type InactiveArticlesAnswer = Answer & { inactiveList: ListedArticle[] }
