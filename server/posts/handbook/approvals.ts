import { titleSortKey } from '../../../api/texts/words.ts'
import type { Database } from '../../core/data/database.ts'
import { secondsPerDay, unixNow } from '../../core/time/time.ts'
import { recordChangeBy } from '../../entries/editing/edits.ts'
import { updateNotificationTexts } from '../../entries/notifications/notify.ts'
import { beginning } from '../../entries/richText.ts'
import { approvalRule, categoryPath } from './categoryTree.ts'
import { approvalsOf, approversOf, relationTo } from './rights.ts'
import { articleRef, articleRow, textOf, versionRow, type ArticleRow, type VersionRow } from './rows.ts'
import { resolveApprovalRequests, requestApproval, resolveReviewRequests, notifyVersion } from './notify.ts'
import { markAuthorsRead } from './versionReaders.ts'

// A version is pending until it has enough approvals (`approve`). Then it is published, and readers see it. Rules and
// approvers may change while it is pending, so `maintainHandbook.ts` checks it again regularly (`recheckApproval`).
// `choosePlacement.ts` decides in which version a text is stored.

/** Returns how many approvals a version of this article needs: never more than there are approvers. */
export function approvalsNeeded(db: Database, article: Pick<ArticleRow, 'ID' | 'categoryID' | 'isTemplate'>): number {
  const { count } = approvalRule(categoryPath(db, article.categoryID))
  return count && !article.isTemplate ? Math.max(1, Math.min(count, approversOf(db, article).all.length)) : 0
}

/** Makes a version the pending one. Until an article is published, this is also the version that lists show. */
export function setPendingVersion(db: Database, article: ArticleRow, { ID, title }: Pick<VersionRow, 'ID' | 'title'>) {
  const shownVersion = article.isPublished ? undefined : { currentID: ID, title, words: titleSortKey(title) }
  db.update('articles', article.ID, { ...shownVersion, pendingID: ID })
}

export const nextVersion = (db: Database, articleID: number): number =>
  db.get<{ next: number }>(
    'SELECT coalesce(max(version), 0) + 1 AS next FROM articleVersions WHERE articleID = ?',
    articleID,
  )!.next

const addApproval = (db: Database, { ID }: VersionRow, userID: number) =>
  db.run('INSERT OR IGNORE INTO versionApprovals VALUES (?, ?)', ID, userID)

/** Records a user's approval of a version, and publishes the version once it has enough approvals. */
export function approve(db: Database, article: ArticleRow, version: VersionRow, userID: number) {
  addApproval(db, version, userID)
  const hasEnough = approvalsOf(db, article, version).length >= approvalsNeeded(db, article)
  if (hasEnough) publishVersion(db, article, version, userID)
}

/**
 * Checks again whether a pending version needs approval, since the rules or the approvers may have changed. Publishes
 * it, or requests the missing approvals.
 */
export function recheckApproval(db: Database, article: ArticleRow) {
  const version = versionRow(db, article.pendingID)!
  const needed = approvalsNeeded(db, article)
  // If the author has become an approver, their version is approved by them without being saved again.
  if (relationTo(db, article, version.createrID).isApprover) addApproval(db, version, version.createrID)
  const approvals = approvalsOf(db, article, version)
  if (approvals.length < needed) return requestApproval(db, article, version, needed)
  // Publish it in the name of the last approver.
  const userID = approvals.at(-1)?.reviewerID ?? version.createrID
  recordChangeBy(db, articleRef(article), userID)
  publishVersion(db, article, version, userID)
}

/** Publishes a version: from now on, readers see this one. */
export function publishVersion(db: Database, article: ArticleRow, version: VersionRow, userID: number) {
  const wasPublished = article.isPublished && article.currentID !== version.ID
  const previous = wasPublished ? versionRow(db, article.currentID) : undefined
  const now = unixNow()
  // Version 1.1 only corrects 1.0: it doesn't count as a review, and nobody is notified of it.
  const isCorrection = version.subversion > 0
  const number = isCorrection ? version.version : (previous?.version ?? 0) + 1
  resolveApprovalRequests(db, article)
  if (!isCorrection) resolveReviewRequests(db, article)
  db.update('articleVersions', version.ID, { approval: 'approved', feedback: null, version: number, createTime: now })
  // Forget who has read the versions of an unpublished article: approvers have read pending ones, and their numbers are
  // used again for other versions.
  if (!article.isPublished) db.run('DELETE FROM versionReaders WHERE articleID = ?', article.ID)
  markAuthorsRead(db, version)
  renumberUnapproved(db, article, number + 1)
  db.update('articles', article.ID, {
    currentID: version.ID,
    pendingID: article.pendingID === version.ID ? null : article.pendingID,
    isPublished: 1,
    title: version.title,
    words: titleSortKey(version.title),
    lastChange: now,
    ...(!isCorrection && nextReview(article.reviewInterval, now)),
  })
  if (previous && !isCorrection) scheduleDeletion(db, article, previous, now)
  if (article.isTemplate) return
  if (isCorrection) updateNotificationTexts(db, articleRef(article), null, beginning(textOf(db, version)))
  else notifyVersion(db, articleRow(db, article.ID)!, version, userID, !previous)
}

/** Gives pending and declined versions the numbers from `firstNumber`, which come after all approved ones. */
function renumberUnapproved(db: Database, article: ArticleRow, firstNumber: number) {
  const versions = db.all<{ ID: number }>(
    "SELECT ID FROM articleVersions WHERE articleID = ? AND approval != 'approved' ORDER BY version",
    article.ID,
  )
  for (const [index, { ID }] of versions.entries()) {
    db.update('articleVersions', ID, { version: firstNumber + index })
  }
}

/** Schedules the deletion of a version that is no longer the published one, if the article's author wants that. */
function scheduleDeletion(db: Database, article: ArticleRow, { version }: VersionRow, now: number) {
  if (!article.versionDeletionDays) return
  db.run(
    'UPDATE articleVersions SET deletionTime = ? WHERE articleID = ? AND version = ? AND deletionTime IS NULL',
    now + article.versionDeletionDays * secondsPerDay,
    article.ID,
    version,
  )
}

/** Returns the columns of an article that say when it is reviewed next. `interval` is in days. */
export const nextReview = (interval: number | null, from: number) => ({
  reviewTime: interval ? from + interval * secondsPerDay : null,
  isReviewTold: 0 as const,
})
