import { sortedBy } from '../../../api/texts/words.ts'
import type { Database } from '../../core/data/database.ts'
import { day, unixNow } from '../../core/time/time.ts'
import { noteChangeOf } from '../../entries/editing/edits.ts'
import { retell } from '../../entries/telling/happenings.ts'
import { beginning } from '../../entries/richText.ts'
import { approvalRule, categoryPath } from './categoryTree.ts'
import { approvalsOf, approversOf, partIn } from './rights.ts'
import { articlePlace, articleRow, textOf, versionRow, type ArticleRow, type VersionRow } from './rows.ts'
import { approvalIsOver, askForApproval, reviewIsOver, tellOfVersion } from './tell.ts'
import { markAuthorsRead } from './versionReaders.ts'

/** How many approvals a version of this article needs; never more than there are people to give them. */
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

/** Writes down that somebody approves a version. With the last one that it needs it is in force. */
export function approve(db: Database, article: ArticleRow, version: VersionRow, userID: number) {
  addApproval(db, version, userID)
  if (approvalsOf(db, article, version).length >= approvalsNeeded(db, article)) putInForce(db, article, version, userID)
}

/** Rules and people change while a version waits: it may need no more approvals, or those of others. */
export function decideAgain(db: Database, article: ArticleRow) {
  const version = versionRow(db, article.pendingID)!
  const needed = approvalsNeeded(db, article)
  // An author who may approve by now needn't save it once more.
  if (partIn(db, article, version.createrID).isApprover) addApproval(db, version, version.createrID)
  const given = approvalsOf(db, article, version)
  if (given.length < needed) return askForApproval(db, article, version, needed)
  const userID = given.at(-1)?.reviewerID ?? version.createrID
  noteChangeOf(db, articlePlace(article), userID)
  putInForce(db, article, version, userID)
}

/** From now on this is what readers see. */
export function putInForce(db: Database, article: ArticleRow, version: VersionRow, userID: number) {
  const former = article.isPublished && article.currentID !== version.ID ? versionRow(db, article.currentID) : undefined
  const now = unixNow()
  const isSmall = version.subversion > 0
  const number = isSmall ? version.version : (former?.version ?? 0) + 1
  approvalIsOver(db, article)
  if (!isSmall) reviewIsOver(db, article)
  db.update('articleVersions', version.ID, { approval: 'approved', feedback: null, version: number, createTime: now })
  // Until now a few have looked at what waited, under numbers that others get.
  if (!article.isPublished) db.run('DELETE FROM versionReaders WHERE articleID = ?', article.ID)
  markAuthorsRead(db, version)
  // What still waits or was declined stands behind all that was approved.
  db.all<{ ID: number }>(
    "SELECT ID FROM articleVersions WHERE articleID = ? AND approval != 'approved' ORDER BY version",
    article.ID,
  ).forEach(({ ID }, at) => db.update('articleVersions', ID, { version: number + 1 + at }))
  db.update('articles', article.ID, {
    currentID: version.ID,
    pendingID: article.pendingID === version.ID ? null : article.pendingID,
    isPublished: 1,
    title: version.title,
    words: sortedBy(version.title),
    lastChange: now,
    ...(!isSmall && nextReview(article.reviewInterval, now)),
  })
  if (former && !isSmall && article.versionDeletionDays) {
    db.run(
      'UPDATE articleVersions SET deletionTime = ? WHERE articleID = ? AND version = ? AND deletionTime IS NULL',
      now + article.versionDeletionDays * day,
      article.ID,
      former.version,
    )
  }
  if (article.isTemplate) return
  if (isSmall) retell(db, articlePlace(article), null, beginning(textOf(db, version)))
  else tellOfVersion(db, articleRow(db, article.ID)!, version, userID, !former)
}

export const nextReview = (interval: number | null, from: number) => ({
  reviewTime: interval ? from + interval * day : null,
  isReviewTold: 0 as const,
})
