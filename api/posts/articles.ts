import type { AttachmentRecord, UploadTicket } from '../entries/attachments.ts'
import type { Answer, Flag, Id, RecipientsJson } from '../common.ts'
import type { EntryRole } from './posts.ts'
import type { Editing } from '../entries/templates.ts'
import type { CategoryTreeNode } from '../org/trees.ts'

/** "approved" for the current version and all earlier ones. */
export type ApprovalState = 'approved' | 'pending' | 'declined'

/** One version of an article's text. */
export interface ArticleVersion {
  /** ID of the version, not of the article. Used to delete or restore the version. */
  ID: Id
  /** Number of the version, starting at 1. */
  version: number
  /** Number of a minor change within a version; 0 for the version itself. */
  subversion?: number
  title: string
  /** HTML. Missing if only the list of versions was requested. */
  text?: string
  /** Separated by commas. */
  tags: string
  approval: ApprovalState
  approvals: { reviewerID: Id }[]
  createrID: Id
  /** Unix seconds when the version became the current one. Until then, when it was written. */
  createTime: number
  comments?: string | null
  attachementPoolID: Id
  attachements: AttachmentRecord[]
  /** Unix seconds when the version will be deleted. Until then, the user can undo the deletion. */
  deletionTime?: number
}

type DatedVersion = Pick<ArticleVersion, 'approval' | 'createTime'>

/**
 * Whether a newer version has become the current one since this one was declined. The author then edits the newer one.
 */
export const isSuperseded = (version: DatedVersion, current?: Pick<DatedVersion, 'createTime'>): boolean =>
  version.approval === 'declined' && !!current && current.createTime > version.createTime

/**
 * Who may read or edit an article, besides its author and the administrators. The numbers are stored and sent, so they
 * can't change.
 *
 * - 5: everybody whom the category allows
 * - 3: these, and the users and groups that the article names
 * - 2: only the users and groups that the article names
 *
 * A category allows the users and groups in its `readPermission` or `editPermission`, which it can inherit. Without
 * one, all internal users may read, and those with the right to write articles may edit.
 *
 * Users who approve articles in the category can always read them. All other readers only see an article after its
 * first version was approved.
 */
export type ArticleBase = 5 | 3 | 2

export type ArticleRights = Record<'read' | 'edit', RecipientsJson & { base: ArticleBase }>

export type ArticleNotify = 'creater' | 'editors' | 'everyone' | 'individualSelection'

export interface ArticleRecord {
  ID: Id
  itemType: 'article'
  quorlID: Id
  categoryID: Id
  /** The handbook categories that contain the article, from the root to the article's own category. */
  parents: { ID: Id; name: string }[]
  /**
   * The current, approved version. If there is none yet, the first version. The name lacks an "r", but older apps rely
   * on it.
   */
  curentVersion: ArticleVersion
  /** A version that awaits approval, or was declined. Only sent to its author and to users who may approve it. */
  pendingVersion: ArticleVersion | null
  /** IDs of `curentVersion` and `pendingVersion`. They are equal if declining would delete the whole article. */
  currentVersionID: Id
  approvalVersion: Id | null
  /** ID that all translations of an article have in common; 0 if there are none. */
  langGroup: Id
  lang: string
  roles: EntryRole[]
  trash: boolean
  /** ID of the user who requested the deletion, while it awaits approval. */
  trashUserID: Id | null
  hideEditAction?: 'Y' | 'N'
  type?: 'TEMPLATE'
  isTemplate?: boolean
  templateID?: Id
  /** Days between two reviews. */
  reviewInterval: number | null
  /** Unix seconds when the article has to be reviewed. */
  reviewTime?: number | null
  versionDeletionDays: number | null
  comments: string | null
  notify: ArticleNotify[]
  recipients: Id[]
  groupRecipients: Id[]
  /** Only sent to users who may change them. */
  rights?: ArticleRights
  createrID: Id
  createTime: number
  lastChange: number
  /** Set if the user hasn't read the current version. */
  new?: Flag
}

export type ArticleRight = 'approve' | 'delete' | 'edit' | 'administrate' | 'ignore' | 'extract' | 'read'

/** GET article.json/{ID} */
export interface ArticleAnswer extends Answer {
  article: ArticleRecord
  currentUserRights: Record<ArticleRight, boolean>
  attachements: AttachmentRecord[]
  approvalPermission: RecipientsJson | 0 | null
  /** Number of approvals that a version needs. */
  approvalCount: number
  /** Comment on why the pending version was declined. */
  feedback?: { createrID: Id; createTime: number; text: string } | null
  meta?: Record<string, unknown>
  /** 1 if another user is editing the article. */
  isLocked?: Flag
}

/** The category's own settings. A setting is null if it is inherited from the parent categories. */
export interface HandbookCategory extends CategoryTreeNode {
  defaultTemplateID?: Id | null
  readPermission?: RecipientsJson | null
  editPermission?: RecipientsJson | null
  /** 0 if articles need no approval. */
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
  /** 0: no approval needed; 1: by `approvalBy`; 2: inherited. */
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
  /** Names of the subcategories. */
  children?: string[]
}

/** An article in lists and search results, without its text. */
export type ListedArticle = Pick<
  ArticleRecord,
  'ID' | 'itemType' | 'quorlID' | 'categoryID' | 'langGroup' | 'lang' | 'new' | 'lastChange'
> & {
  curentVersion: Pick<ArticleVersion, 'version' | 'title' | 'createTime'>
  /** Whether the article awaits approval, or has a pending version that the user wrote or may approve. */
  isPending?: boolean
  /** Whether the article was declined before any version was approved. */
  isDeclined?: boolean
  /** Whether it was imported from a wiki that no longer has the page. */
  isInactive?: boolean
}

export interface HandbookListAnswer extends Answer {
  results: (ListedCategory | ListedArticle)[]
  /** The category that the list shows. */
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
  /** ID of the category. The default is the root category. */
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
  /** Whether to create a new version. Otherwise it is a minor change within the current one, without notifications. */
  newVersion?: Flag
  type?: 'TEMPLATE'
  isDraft?: Flag
  createFromArticle?: Flag
  editVersion?: Id
}

export type SaveArticleAnswer = Answer &
  Editing & {
    article: ArticleRecord
    /** Set with the error "validationFailure". */
    dataValidation?: { fields: { name: 'title' | 'text' | 'tags'; valid: boolean }[] }
  }

/**
 * Number of an article version: 2 is the latest state of version 2, "2.1" the state after its first minor change, and
 * "2.0" the state before that change.
 */
export type VersionNumber = number | `${number}.${number}`

/** POST article/getArticleVersions/{ID} */
export interface ArticleVersionsRequest {
  versionNumber: VersionNumber | null
  withText?: boolean
  onlyNewVersions?: boolean
}
export type ArticleVersionsAnswer = Answer & { versions: ArticleVersion[] }

/** POST article/showArticleVersionComparison/{ID}: HTML with "ins" and "del" elements around the differences. */
export type ArticleComparisonAnswer = Answer & {
  versionComparison: {
    /**
     * The versions that were compared, the older one first. Instead of a deleted version, the one before it is used.
     */
    versions: [VersionNumber, VersionNumber]
    title: string
    text: string
    tags: string
    /** Titles of files that only one of the versions has. */
    files: { title: string; isNew: boolean }[]
    /** Files of both versions, since the text contains their pictures. */
    attachements: AttachmentRecord[]
  }
}

/** POST article/getArticleVersionRead/{ID} */
export type ArticleReadersAnswer = Answer & {
  recipients: { createrID: Id; /** Unix seconds when the user read it, or 0. */ createTime: number; roles: string }[]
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

/** POST article/approveArticle. Rejected if the user hasn't read the pending version, or if it has changed since. */
export interface ApproveArticleRequest {
  articleID: Id
  approval: Flag
  /** `createTime` of the version that the user has read, since the author may have changed it in the meantime. */
  versionTime?: number
  /** Reason why the version is declined, as HTML. */
  infoText?: string | null
}

/** POST article/finallyDeclineArticle, GET article/delete/{ID} and POST article.json/{ID}/deletionApproval */
export type DiscardChangesAnswer = Answer & { articleDeleted?: boolean }

/** POST article/moveSelection. The keys consist of ID and type, such as "12article". */
export interface MoveSelectionRequest {
  itemsList: Record<string, 'article' | 'category' | number>
  destinationID: Id
}
export type MoveSelectionAnswer = Answer & {
  criticalError: string | null
  /** Articles and categories that could not be moved. */
  unsuccessfulEdits: { ID: Id; name?: string; curentVersion?: { title: string } }[]
}

/** POST article/sendAsEmail */
export interface SendArticleRequest {
  articleID: Id
  title: string
  text: string
  emailAddresses: string[]
  /** IDs of the attached files, which belong to the current version. */
  attachements: Id[]
}

/** POST handbook/import/articles: imports uploaded HTML pages. */
export interface ImportArticlesRequest {
  /** Original URL of the imported pages, which is needed to adapt their links. */
  url: string
  /** Original URL of the pictures in these pages. */
  fileUrl: string
  categoryID: Id
  ticket: UploadTicket
  quorlID: Id
}

/** Result of an import, as numbers of articles. */
export type ImportAnswer = Answer & {
  created: number
  /** Number of articles with a new version. */
  changed?: number
  /** How many of the new and changed articles await approval. */
  waiting: number
  /** Number of pictures that could not be loaded. The text contains links to them instead. */
  missing: number
  /** Titles of articles that weren't updated, because they have a pending version or the user may not edit them. */
  left?: string[]
  /** Number of articles that the wiki no longer has. */
  inactive?: number
}

/** POST handbook/import/confluenceArticles. The error "notFound" means that no page has this tag. */
export interface ImportWikiRequest {
  tag: string
  /** Brand of the pages to import, for companies with several brands. Empty for all brands. */
  brand: string
  categoryID: Id
  quorlID: Id
}

/** POST handbook/import/confluenceArticlesCountDetails */
export type ImportedCountAnswer = Answer & {
  /** Categories with articles from the wiki. */
  importedDataCount: { categoryID: Id; tags: string[]; articles: number; inactive: number }[]
  /** Whether the handbook lists articles that the wiki no longer has. */
  showInactive: 'Y' | 'N'
}

/** POST handbook/inactive/confluenceArticles */
export type InactiveArticlesAnswer = Answer & { inactiveList: ListedArticle[] }
