import { isSuperseded } from '../../../api/posts/articles.ts'
import { titleSortKey } from '../../../api/texts/words.ts'
import type { Database } from '../../core/data/database.ts'
import { HttpError } from '../../core/httpError.ts'
import { unixNow } from '../../core/time/time.ts'
import { restoreShownFiles, applyUploads } from '../../entries/files/applyUploads.ts'
import { notify } from '../../entries/notifications/notify.ts'
import type { Pool } from '../../entries/files/attachments.ts'
import { approvalsNeeded, approve, nextVersion, publishVersion, setPendingVersion } from './approvals.ts'
import { articleEntry } from './articleKind.ts'
import { choosePlacement } from './choosePlacement.ts'
import { pendingVersion } from './records.ts'
import { relationTo, type ArticleRelation } from './rights.ts'
import { articleRef, articleRow, partOf, versionRow, type ArticleRow, type VersionRow } from './rows.ts'
import { resolveApprovalRequests, requestApproval } from './notify.ts'

export type ArticleText = Pick<VersionRow, 'title' | 'tags' | 'comments'> & { text: string }

type NewArticle = Pick<ArticleRow, 'quorlID' | 'categoryID' | 'title' | 'lang' | 'createrID'> & Partial<ArticleRow>

/** Inserts an article without a text, and returns its ID. Call `saveText` in the same transaction. */
export const addArticle = (db: Database, article: NewArticle): number =>
  db.insert('articles', {
    readBase: 5,
    editBase: 5,
    notify: '[]',
    createTime: unixNow(),
    lastChange: unixNow(),
    ...article,
    words: titleSortKey(article.title),
    isPublished: 0,
  } satisfies Partial<ArticleRow>)

export interface Author {
  userID: number
  /** Ticket of the upload session, if the text comes from a form. */
  ticket?: string | null
  /**
   * Hash of an imported text, by which the next import recognises the version that it has created. Null for texts of
   * users.
   */
  hash: string | null
}

/**
 * Stores a text as a published or a pending version, and returns the ID of the version: `choosePlacement.ts` lists the
 * cases. Call this inside a transaction.
 */
export function saveText(
  db: Database,
  article: ArticleRow,
  text: ArticleText,
  author: Author,
  { getsNewNumber }: { getsNewNumber: boolean },
): number {
  const { userID } = author
  const relation = relationTo(db, article, userID)
  const neededApprovals = approvalsNeeded(db, article)
  // By saving, an author who is an approver approves the version.
  const ownApprovals = relation.isApprover ? 1 : 0
  const needsMoreApprovals = neededApprovals > ownApprovals
  const current = versionRow(db, article.currentID)
  const pending = versionRow(db, article.pendingID)
  const continuedPending = findContinuedPending(db, article, relation, userID, current)
  const placement = choosePlacement({
    isTemplate: !!article.isTemplate && !!current,
    needsApproval: needsMoreApprovals,
    getsNewNumber: getsNewNumber || !article.isPublished,
    pending: pending && {
      approval: pending.approval,
      isContinued: !!continuedPending,
      isOwn: pending.createrID === userID,
    },
  })
  if (placement === 'taken') {
    throw new HttpError(
      409,
      'Someone else’s changes are waiting for approval. Please save yours once those are approved or declined.',
    )
  }

  const previousVersion = continuedPending ?? current
  const version =
    placement === 'same' || placement === 'pending'
      ? overwriteVersion(db, previousVersion!, text, author)
      : addVersion(db, article, text, author, placement)
  const entryRef = articleRef(article)
  const part = partOf(version)
  const previousFiles: Pool | undefined = previousVersion && [entryRef, partOf(previousVersion)]
  applyUploads(db, { ...author, isHidden: !!article.isTemplate }, entryRef, part, previousFiles)
  restoreShownFiles(db, entryRef, part, text.text)
  if (placement === 'new' && previousVersion && previousVersion.ID === article.pendingID) {
    replacePending(db, article, previousVersion, version)
  }

  if (needsMoreApprovals) {
    submitVersion(db, article, version, userID, neededApprovals, relation)
  } else {
    const latestArticle = articleRow(db, article.ID)!
    // `approve` publishes the version, too, and records the author as the one who has approved it.
    if (neededApprovals) approve(db, latestArticle, version, userID)
    else publishVersion(db, latestArticle, version, userID)
  }
  return version.ID
}

/**
 * Returns the pending or declined version if the form started with its text. Otherwise it started with the published
 * version.
 */
function findContinuedPending(
  db: Database,
  article: ArticleRow,
  relation: ArticleRelation,
  userID: number,
  current: VersionRow | undefined,
): VersionRow | undefined {
  const version = pendingVersion(db, article, relation, userID)
  if (!version) return undefined
  if (version.approval === 'pending') return version
  // Only its author continues a declined version, and only until a newer one is published.
  const isContinued = version.createrID === userID && !isSuperseded(version, current)
  return isContinued ? version : undefined
}

/** Makes a version the pending one, and requests the approvals that are still missing. */
function submitVersion(
  db: Database,
  article: ArticleRow,
  version: VersionRow,
  userID: number,
  neededApprovals: number,
  { isApprover }: ArticleRelation,
) {
  setPendingVersion(db, article, version)
  if (isApprover) approve(db, articleRow(db, article.ID)!, version, userID)
  // Resolve the requests to approve the previous text, and ask the approvers to look at the new one.
  resolveApprovalRequests(db, article)
  requestApproval(db, article, version, neededApprovals, unixNow() + 1)
}

/**
 * Overwrites a version that isn't approved yet, so nobody has relied on it. Approvals of its previous text are deleted.
 */
function overwriteVersion(db: Database, version: VersionRow, text: ArticleText, { hash }: Author): VersionRow {
  db.run('DELETE FROM versionApprovals WHERE versionID = ?', version.ID)
  db.update('articleVersions', version.ID, {
    ...text,
    ticket: hash,
    approval: 'pending',
    feedback: null,
    createTime: unixNow(),
  })
  return versionRow(db, version.ID)!
}

/**
 * Replaces a pending version with the one that an approver has made of it. The original text stays as a declined
 * version.
 */
function replacePending(db: Database, article: ArticleRow, previous: VersionRow, { ID, createrID }: VersionRow) {
  db.run('DELETE FROM versionApprovals WHERE versionID = ?', previous.ID)
  db.update('articleVersions', previous.ID, { approval: 'declined' })
  db.update('articles', article.ID, { pendingID: ID })
  notify(db, { entry: articleEntry(db, article), action: 'edit', userID: createrID }, [previous.createrID])
}

function addVersion(
  db: Database,
  article: ArticleRow,
  text: ArticleText,
  { userID, hash }: Author,
  placement: 'new' | 'small',
): VersionRow {
  const current = versionRow(db, article.currentID)
  const isCorrection = placement === 'small' && current !== undefined
  // Version 1.1 corrects 1.0. Other changes get a whole number, such as 2.0.
  const number = isCorrection
    ? { version: current.version, subversion: current.subversion + 1 }
    : { version: nextVersion(db, article.ID), subversion: 0 }
  const ID = db.insert('articleVersions', {
    articleID: article.ID,
    ...number,
    approval: 'pending',
    createrID: userID,
    createTime: unixNow(),
    ticket: hash,
    ...text,
    // A small correction keeps the comments of the version it corrects, since some users have yet to read them.
    comments: text.comments ?? (isCorrection ? current.comments : null),
  })
  return versionRow(db, ID)!
}
