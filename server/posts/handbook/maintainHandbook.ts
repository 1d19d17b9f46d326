import type { Database } from '../../core/data/database.ts'
import { secondsPerMinute, unixNow } from '../../core/time/time.ts'
import { resolveActionRequests } from '../../entries/notifications/notify.ts'
import { recheckApproval } from './approvals.ts'
import { deleteIfApproved } from './deletions.ts'
import { articleRef, type ArticleRow } from './rows.ts'
import { requestReview } from './notify.ts'

/**
 * Number of pending versions that are checked in one run. The others follow a minute later, so that no request has to
 * wait for a long check.
 */
const batchSize = 20

/** Checks the pending versions again, another batch each minute. */
function recheckPendingVersions(db: Database, now: number) {
  const pending = db.all<ArticleRow>(
    `SELECT articles.* FROM articles JOIN articleVersions ON articleVersions.ID = pendingID
     WHERE pendingID IS NOT NULL AND approval = 'pending' AND isTemplate = 0 ORDER BY pendingID`,
  )
  const batchCount = Math.ceil(pending.length / batchSize)
  const currentMinute = Math.floor(now / secondsPerMinute)
  const start = (currentMinute % batchCount) * batchSize
  for (const article of pending.slice(start, start + batchSize)) db.transaction(() => recheckApproval(db, article))
}

/** Checks the requested deletions again, since the number of approvals that they need may have changed. */
function recheckDeletions(db: Database) {
  const unwanted = db.all<ArticleRow>('SELECT * FROM articles WHERE trashUserID IS NOT NULL')
  for (const article of unwanted) db.transaction(() => deleteIfApproved(db, article))
}

/**
 * Passes the review requests of former members on to others. The query starts with these members, since they are few,
 * not with all notifications.
 */
function reassignReviews(db: Database) {
  const orphaned = db.all<ArticleRow & { userID: number }>(
    `SELECT articles.*, memberships.userID FROM memberships CROSS JOIN notifications USING (userID)
       JOIN articles ON articles.ID = entryID AND articles.quorlID = memberships.quorlID
     WHERE isActivated = '0' AND isOpen = 1 AND kind = 'article' AND action = 'review' LIMIT ?`,
    batchSize,
  )
  for (const { userID, ...article } of orphaned) {
    db.transaction(() => {
      resolveActionRequests(db, articleRef(article), { people: [userID], actions: ['review'] })
      requestReview(db, article)
    })
  }
}

/**
 * Scheduled job of the handbook: requests reviews that are due, checks pending versions and deletions again, and
 * deletes old versions.
 */
export function maintainHandbook(db: Database) {
  const now = unixNow()
  const due = db.all<ArticleRow>(
    'SELECT * FROM articles WHERE isReviewTold = 0 AND reviewTime <= ? AND isPublished = 1 AND isTemplate = 0 LIMIT ?',
    now,
    batchSize,
  )
  for (const article of due) {
    db.transaction(() => {
      db.update('articles', article.ID, { isReviewTold: 1 })
      requestReview(db, article)
    })
  }
  reassignReviews(db)
  recheckPendingVersions(db, now)
  recheckDeletions(db)
  db.run(
    `DELETE FROM articleVersions WHERE ID IN (
       SELECT articleVersions.ID FROM articleVersions JOIN articles ON articles.ID = articleID
       WHERE deletionTime <= ? AND articleVersions.ID != currentID AND articleVersions.ID IS NOT pendingID LIMIT ?)`,
    now,
    batchSize,
  )
}
