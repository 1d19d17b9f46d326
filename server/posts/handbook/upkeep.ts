import type { Database } from '../../core/data/database.ts'
import { unixNow } from '../../core/time/time.ts'
import type { ArticleRow } from './rows.ts'
import { remindOfReview } from './tell.ts'

/** The rest has its turn a minute later, so that nobody waits for it. */
const atOnce = 20

/** What comes with time: reviews that are due, and old versions that go. */
export function lookAfterArticles(db: Database) {
  const now = unixNow()
  const due = db.all<ArticleRow>(
    'SELECT * FROM articles WHERE isReviewTold = 0 AND reviewTime <= ? AND isPublished = 1 AND isTemplate = 0 LIMIT ?',
    now,
    atOnce,
  )
  for (const article of due) {
    db.transaction(() => {
      db.update('articles', article.ID, { isReviewTold: 1 })
      remindOfReview(db, article)
    })
  }
  db.run(
    `DELETE FROM articleVersions WHERE ID IN (
       SELECT articleVersions.ID FROM articleVersions JOIN articles ON articles.ID = articleID
       WHERE deletionTime <= ? AND articleVersions.ID != currentID AND articleVersions.ID IS NOT pendingID LIMIT ?)`,
    now,
    atOnce,
  )
}
