import type { Database } from '../../core/data/database.ts'
import { adminsOf, isAdmin } from '../../core/org/rights.ts'
import { notifyRemoved } from '../../entries/notifications/tombstones.ts'
import { requestAction } from '../../entries/notifications/notify.ts'
import { approvalsNeeded } from './approvals.ts'
import { articleEntry, removeArticle } from './articleKind.ts'
import { mayRead } from './rights.ts'
import { articleRef, type ArticleRow } from './rows.ts'

const activeAdmins = (db: Database, { ID, quorlID }: ArticleRow) =>
  adminsOf(db, quorlID).filter(userID => mayRead(db, ID, userID))

/**
 * Returns how many administrators must agree to the deletion of an article: as many as have to approve a new version,
 * but at most all of them.
 */
export function deletionApprovalsNeeded(db: Database, article: ArticleRow): number {
  const versionApprovals = article.isPublished ? approvalsNeeded(db, article) : 0
  if (!versionApprovals) return 0
  return Math.max(1, Math.min(versionApprovals, activeAdmins(db, article).length))
}

export function deletionApprovalsOf(db: Database, article: ArticleRow) {
  const admins = activeAdmins(db, article)
  return db
    .all<{ reviewerID: number }>('SELECT reviewerID FROM deletionApprovals WHERE articleID = ?', article.ID)
    .filter(({ reviewerID }) => admins.includes(reviewerID))
}

/**
 * Deletes an article if enough administrators have agreed, and notifies its author of who has requested it. Returns
 * true if it was deleted. Call this again while the request is pending, since rules and administrators may change.
 */
export function deleteIfApproved(db: Database, article: ArticleRow, userID = article.trashUserID!): boolean {
  const isApproved = deletionApprovalsOf(db, article).length >= deletionApprovalsNeeded(db, article)
  if (!isApproved) return false
  notifyRemoved(db, articleRef(article), 'delete', userID, [article.createrID])
  removeArticle(db, article.ID)
  return true
}

/** Requests the deletion of an article, or agrees to it. Call this inside a transaction. */
export function approveDeletion(db: Database, article: ArticleRow, userID: number) {
  if (isAdmin(db, userID, article.quorlID)) {
    db.run('INSERT OR IGNORE INTO deletionApprovals VALUES (?, ?)', article.ID, userID)
  }
  const isDeleted = deleteIfApproved(db, article, article.trashUserID ?? userID)
  const isRequestedAlready = article.trashUserID !== null
  if (isDeleted || isRequestedAlready) return
  db.update('articles', article.ID, { trashUserID: userID })
  requestAction(db, { entry: articleEntry(db, article), action: 'discard', userID }, activeAdmins(db, article))
}
