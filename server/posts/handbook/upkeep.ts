import type { Database } from '../../core/data/database.ts'
import { minute, unixNow } from '../../core/time/time.ts'
import { askNoLonger } from '../../entries/telling/happenings.ts'
import { decideAgain } from './approving.ts'
import { deleteIfAgreed } from './deleting.ts'
import { articlePlace, type ArticleRow } from './rows.ts'
import { remindOfReview } from './tell.ts'

/** The rest has its turn a minute later, so that nobody waits for it. */
const atOnce = 20

/** Each version that waits has its turn, however many there are. */
function lookAfterWaiting(db: Database, now: number) {
  const waiting = db.all<ArticleRow>(
    `SELECT articles.* FROM articles JOIN articleVersions ON articleVersions.ID = pendingID
     WHERE pendingID IS NOT NULL AND approval = 'pending' AND isTemplate = 0 ORDER BY pendingID`,
  )
  const turns = Math.ceil(waiting.length / atOnce)
  const first = (Math.floor(now / minute) % turns) * atOnce
  for (const article of waiting.slice(first, first + atOnce)) db.transaction(() => decideAgain(db, article))
}

/** They need as many approvals as such articles do today. */
function lookAfterDeletions(db: Database) {
  const unwanted = db.all<ArticleRow>('SELECT * FROM articles WHERE trashUserID IS NOT NULL')
  for (const article of unwanted) db.transaction(() => deleteIfAgreed(db, article))
}

/** Who has left reviews nothing any more. They are few, so the search begins with them, not with all notices. */
function handOnReviews(db: Database) {
  const left = db.all<ArticleRow & { userID: number }>(
    `SELECT articles.*, memberships.userID FROM memberships CROSS JOIN notifications USING (userID)
       JOIN articles ON articles.ID = entryID AND articles.quorlID = memberships.quorlID
     WHERE isActivated = '0' AND isOpen = 1 AND kind = 'article' AND action = 'review' LIMIT ?`,
    atOnce,
  )
  for (const { userID, ...article } of left) {
    db.transaction(() => {
      askNoLonger(db, articlePlace(article), { people: [userID], actions: ['review'] })
      remindOfReview(db, article)
    })
  }
}

/** What comes with time: reviews that are due, versions whose approval has become another matter, and old ones that go. */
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
  handOnReviews(db)
  lookAfterWaiting(db, now)
  lookAfterDeletions(db)
  db.run(
    `DELETE FROM articleVersions WHERE ID IN (
       SELECT articleVersions.ID FROM articleVersions JOIN articles ON articles.ID = articleID
       WHERE deletionTime <= ? AND articleVersions.ID != currentID AND articleVersions.ID IS NOT pendingID LIMIT ?)`,
    now,
    atOnce,
  )
}
