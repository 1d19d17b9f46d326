import type { Database } from '../../core/data/database.ts'
import { adminsOf, isAdmin } from '../../core/house/rights.ts'
import { tellOfEnd } from '../../entries/notifications/gone.ts'
import { ask } from '../../entries/telling/happenings.ts'
import { approvalsNeeded } from './approving.ts'
import { articleEntry, removeArticle } from './articleKind.ts'
import { mayRead } from './rights.ts'
import { articlePlace, type ArticleRow } from './rows.ts'

const activeAdmins = (db: Database, { ID, quorlID }: ArticleRow) =>
  adminsOf(db, quorlID).filter(userID => mayRead(db, ID, userID))

/** Where texts wait for approval, deletions do, too: for as many administrators, or for all that there are. */
export function deletionsNeeded(db: Database, article: ArticleRow): number {
  const needed = article.isPublished ? approvalsNeeded(db, article) : 0
  return needed && Math.max(1, Math.min(needed, activeAdmins(db, article).length))
}

export function deletionApprovalsOf(db: Database, article: ArticleRow) {
  const admins = activeAdmins(db, article)
  return db
    .all<{ reviewerID: number }>('SELECT reviewerID FROM deletionApprovals WHERE articleID = ?', article.ID)
    .filter(({ reviewerID }) => admins.includes(reviewerID))
}

/**
 * Deletes an article once nobody else has to agree, and lets its author know who wanted that. Tells whether it is gone. Rules
 * and people change while it waits.
 */
export function deleteIfAgreed(db: Database, article: ArticleRow, userID = article.trashUserID!): boolean {
  const isAgreed = deletionApprovalsOf(db, article).length >= deletionsNeeded(db, article)
  if (isAgreed) {
    tellOfEnd(db, articlePlace(article), 'delete', userID, [article.createrID])
    removeArticle(db, article.ID)
  }
  return isAgreed
}

/** Somebody wants it to be deleted. To be called in a transaction. */
export function agreeToDelete(db: Database, article: ArticleRow, userID: number) {
  if (isAdmin(db, userID, article.quorlID)) {
    db.run('INSERT OR IGNORE INTO deletionApprovals VALUES (?, ?)', article.ID, userID)
  }
  if (deleteIfAgreed(db, article, article.trashUserID ?? userID) || article.trashUserID) return
  db.update('articles', article.ID, { trashUserID: userID })
  ask(db, { entry: articleEntry(db, article), action: 'discard', userID }, activeAdmins(db, article))
}
