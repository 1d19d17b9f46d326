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
  if (approvalsOf(db, article, version).length >= approvalsNeeded(db, article))
    publishVersion(db, article, version, userID)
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
  const userID = approvals.at(-1)?.reviewerID ?? version.createrID
  recordChangeBy(db, articleRef(article), userID)
  publishVersion(db, article, version, userID)
}

/** Publishes a version: from now on, readers see this one. */
export function publishVersion(db: Database, article: ArticleRow, version: VersionRow, userID: number) {
  const previous =
    article.isPublished && article.currentID !== version.ID ? versionRow(db, article.currentID) : undefined
  const now = unixNow()
  const isMinor = version.subversion > 0
  const number = isMinor ? version.version : (previous?.version ?? 0) + 1
  resolveApprovalRequests(db, article)
  if (!isMinor) resolveReviewRequests(db, article)
  db.update('articleVersions', version.ID, { approval: 'approved', feedback: null, version: number, createTime: now })
  // Forget who has read the versions of an unpublished article: approvers have read pending ones, and their numbers are
  // used again for other versions.
  if (!article.isPublished) db.run('DELETE FROM versionReaders WHERE articleID = ?', article.ID)
  markAuthorsRead(db, version)
  // Pending and declined versions get the numbers after all approved ones.
  db.all<{ ID: number }>(
    "SELECT ID FROM articleVersions WHERE articleID = ? AND approval != 'approved' ORDER BY version",
    article.ID,
  ).forEach(({ ID }, at) => db.update('articleVersions', ID, { version: number + 1 + at }))
  db.update('articles', article.ID, {
    currentID: version.ID,
    pendingID: article.pendingID === version.ID ? null : article.pendingID,
    isPublished: 1,
    title: version.title,
    words: titleSortKey(version.title),
    lastChange: now,
    ...(!isMinor && nextReview(article.reviewInterval, now)),
  })
  if (previous && !isMinor && article.versionDeletionDays) {
    db.run(
      'UPDATE articleVersions SET deletionTime = ? WHERE articleID = ? AND version = ? AND deletionTime IS NULL',
      now + article.versionDeletionDays * secondsPerDay,
      article.ID,
      previous.version,
    )
  }
  if (article.isTemplate) return
  if (isMinor) updateNotificationTexts(db, articleRef(article), null, beginning(textOf(db, version)))
  else notifyVersion(db, articleRow(db, article.ID)!, version, userID, !previous)
}

export const nextReview = (interval: number | null, from: number) => ({
  reviewTime: interval ? from + interval * secondsPerDay : null,
  isReviewTold: 0 as const,
})
