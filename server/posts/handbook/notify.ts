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
  const action = isFirst ? ('create' as const) : ('edit' as const)
  const entryActivity = { entry, action, userID: version.createrID, text: beginning(textOf(db, version)) }
  recordActivity(db, entryActivity)
  const choices: ArticleNotify[] = JSON.parse(article.notify)
  const readers = new Set(readersOf(db, article))
  const recipients = [...choices.flatMap(one => recipientsByChoice[one](db, article)), ...notifiedUsers(db, entry)]
  // Don't notify the approvers, since they have already read this version.
  const approvers = [userID, ...reviewersOf(db, version.ID).map(({ reviewerID }) => reviewerID)]
  notify(
    db,
    entryActivity,
    recipients.filter(ID => readers.has(ID) && !approvers.includes(ID)),
  )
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
  const { createrID: userID } = version
  const approvers = approvalsOf(db, article, version).map(({ reviewerID }) => reviewerID)
  const { named, all } = approversOf(db, article)
  const eligible = (people: number[]) => people.filter(ID => ID !== userID && !approvers.includes(ID))
  const areEnough = eligible(named).length >= needed - approvers.length
  const entry = articleEntry(db, article)
  requestActionOnce(db, { entry, action: 'submit', userID }, eligible(areEnough ? named : all), since)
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
  const entry = articleEntry(db, article)
  const isResponsible = (userID: number) => entry.mayRead(userID) && entry.rights(userID).edit
  const responsible = isResponsible(article.createrID) ? [article.createrID] : approversOf(db, article).named
  const entryActivity = { entry, action: 'review' as const, userID: article.createrID }
  requestActionOnce(
    db,
    entryActivity,
    [...responsible, ...editorsOf(db, article.ID).filter(isResponsible)],
    article.reviewTime ?? 0,
  )
}
