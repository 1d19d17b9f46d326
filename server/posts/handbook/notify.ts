import type { ArticleNotify } from '../../../api/posts/articles.ts'
import type { Database } from '../../core/data/database.ts'
import {
  recordActivity,
  requestAction,
  resolveActionRequests,
  notify,
  type EntryActivity,
} from '../../entries/notifications/notify.ts'
import { notifiedUsers } from '../../entries/readers.ts'
import { beginning } from '../../entries/richText.ts'
import { articleEntry } from './articleKind.ts'
import { approvalsOf, approversOf, readersOf } from './rights.ts'
import { articleRef, reviewersOf, textOf, type ArticleRow, type VersionRow } from './rows.ts'

/** Returns the authors of all versions, and the users who are named as editors. */
const editorsOf = (db: Database, articleID: number): number[] =>
  db
    .all<{ userID: number }>(
      `SELECT createrID AS userID FROM articleVersions WHERE articleID = ?1
       UNION SELECT coalesce(articlePeople.userID, groupMembers.userID)
       FROM articlePeople LEFT JOIN groupMembers USING (groupID) WHERE articleID = ?1 AND action = 'edit'`,
      articleID,
    )
    .map(({ userID }) => userID)

const selectedRecipients = (db: Database, articleID: number): number[] =>
  db
    .all<{ userID: number }>(
      `SELECT coalesce(articlePeople.userID, groupMembers.userID) AS userID
       FROM articlePeople LEFT JOIN groupMembers USING (groupID) WHERE articleID = ? AND action = 'notify'`,
      articleID,
    )
    .map(({ userID }) => userID)

const recipientsByChoice: Record<ArticleNotify, (db: Database, article: ArticleRow) => number[]> = {
  creater: (_db, { createrID }) => [createrID],
  editors: (db, { ID }) => editorsOf(db, ID),
  everyone: (db, article) => readersOf(db, article),
  individualSelection: (db, { ID }) => selectedRecipients(db, ID),
}

/** Notifies users of a published version: those whom the article names and its followers, if they may read it. */
export function notifyVersion(
  db: Database,
  article: ArticleRow,
  version: VersionRow,
  userID: number,
  isFirst: boolean,
) {
  const entry = articleEntry(db, article)
  const entryActivity: EntryActivity = {
    entry,
    action: isFirst ? 'create' : 'edit',
    userID: version.createrID,
    text: beginning(textOf(db, version)),
  }
  recordActivity(db, entryActivity)

  const choices: ArticleNotify[] = JSON.parse(article.notify)
  const readers = new Set(readersOf(db, article))
  const chosenRecipients = choices.flatMap(choice => recipientsByChoice[choice](db, article))
  const candidates = [...chosenRecipients, ...notifiedUsers(db, entry)]
  // Don't notify the approvers, since they have already read this version.
  const approvers = [userID, ...reviewersOf(db, version.ID).map(({ reviewerID }) => reviewerID)]
  const recipients = candidates.filter(ID => readers.has(ID) && !approvers.includes(ID))
  notify(db, entryActivity, recipients)
  // Notify the author if somebody else has published their version.
  if (userID !== version.createrID) notify(db, { entry, action: 'approve', userID }, [version.createrID])
}

/**
 * Requests an action from users who haven't been asked since the time `since`. This way, users who were added later are
 * asked, too, and nobody is asked twice.
 */
function requestActionOnce(db: Database, entryActivity: EntryActivity, people: number[], since: number) {
  const { entry, action } = entryActivity
  const alreadyAsked = new Set(
    db
      .all<{ userID: number }>(
        `SELECT userID FROM notifications
         WHERE kind = ? AND entryID = ? AND dayID = ? AND action = ? AND isAsked = 1 AND timestamp >= ?`,
        entry.kind,
        entry.ID,
        entry.dayID,
        action,
        since,
      )
      .map(({ userID }) => userID),
  )
  const remaining = people.filter(userID => !alreadyAsked.has(userID))
  if (remaining.length) requestAction(db, entryActivity, remaining)
}

/**
 * Requests approval of a pending version from all users who may still approve it, once from each. The notification
 * contains no text, since users can still read it after losing access to the version.
 */
export function requestApproval(
  db: Database,
  article: ArticleRow,
  version: VersionRow,
  needed: number,
  since = version.createTime,
) {
  const authorID = version.createrID
  const approvedBy = approvalsOf(db, article, version).map(({ reviewerID }) => reviewerID)
  const missingCount = needed - approvedBy.length
  const { named, all } = approversOf(db, article)
  const mayStillApprove = (userID: number) => userID !== authorID && !approvedBy.includes(userID)
  const namedCandidates = named.filter(mayStillApprove)
  // Administrators are only asked if the approvers whom the category names aren't enough.
  const candidates = namedCandidates.length >= missingCount ? namedCandidates : all.filter(mayStillApprove)
  const entry = articleEntry(db, article)
  requestActionOnce(db, { entry, action: 'submit', userID: authorID }, candidates, since)
}

/** Resolves the requests to approve a pending version, since it was approved, declined or withdrawn. */
export const resolveApprovalRequests = (db: Database, article: ArticleRow) =>
  resolveActionRequests(db, articleRef(article), { actions: ['submit'] })

/** Resolves the requests to review an article, since it was reviewed or rewritten. */
export const resolveReviewRequests = (db: Database, article: ArticleRow) =>
  resolveActionRequests(db, articleRef(article), { actions: ['review'] })

/**
 * Requests a review from the author and the editors. If the author has left, the approvers are asked, too, since the
 * editors may have corrected no more than a word.
 */
export function requestReview(db: Database, article: ArticleRow) {
  const { createrID } = article
  const entry = articleEntry(db, article)
  const mayEdit = (userID: number) => entry.mayRead(userID) && entry.rights(userID).edit
  const responsibleUsers = mayEdit(createrID) ? [createrID] : approversOf(db, article).named
  const editors = editorsOf(db, article.ID).filter(mayEdit)
  const entryActivity = { entry, action: 'review' as const, userID: createrID }
  requestActionOnce(db, entryActivity, [...responsibleUsers, ...editors], article.reviewTime ?? 0)
}
