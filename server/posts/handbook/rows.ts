import type { ApprovalState, ArticleBase } from '../../../api/posts/articles.ts'
import type { Database } from '../../core/data/database.ts'
import type { EntryRef } from '../../entries/entry.ts'
import type { Part } from '../../entries/files/attachments.ts'

export interface ArticleRow {
  ID: number
  quorlID: number
  categoryID: number
  title: string
  words: string
  isPublished: 0 | 1
  isTemplate: 0 | 1
  currentID: number | null
  pendingID: number | null
  lang: string
  langGroup: number
  readBase: ArticleBase
  editBase: ArticleBase
  notify: string
  reviewInterval: number | null
  reviewTime: number | null
  isReviewTold: 0 | 1
  versionDeletionDays: number | null
  templateID: number | null
  trashUserID: number | null
  createrID: number
  createTime: number
  lastChange: number
}

/** A version of an article, without its text, which can be long: see `textOf`. */
export interface VersionRow {
  ID: number
  articleID: number
  version: number
  subversion: number
  approval: ApprovalState
  createrID: number
  createTime: number
  deletionTime: number | null
  ticket: string | null
  feedback: string | null
  comments: string | null
  tags: string
  title: string
}

export const articleRow = (db: Database, ID: number) => db.get<ArticleRow>('SELECT * FROM articles WHERE ID = ?', ID)

export const versionColumns = `ID, articleID, version, subversion, approval, createrID, createTime, deletionTime, ticket,
  feedback, comments, tags, title`

export const versionRow = (db: Database, ID: number | null) =>
  ID === null ? undefined : db.get<VersionRow>(`SELECT ${versionColumns} FROM articleVersions WHERE ID = ?`, ID)

export const textOf = (db: Database, { ID }: Pick<VersionRow, 'ID'>): string =>
  db.get<{ text: string }>('SELECT text FROM articleVersions WHERE ID = ?', ID)!.text

export const articleRef = ({ ID }: Pick<ArticleRow, 'ID'>): EntryRef => ({ kind: 'article', ID, dayID: 0 })

/** Returns the key for the files of a version, since each version has its own. */
export const partOf = ({ ID }: Pick<VersionRow, 'ID'>): Part => `version/${ID}`

/** Returns the users who have approved a version. */
export const reviewersOf = (db: Database, versionID: number) =>
  db.all<{ reviewerID: number }>('SELECT reviewerID FROM versionApprovals WHERE versionID = ?', versionID)
