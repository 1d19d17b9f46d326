import type { ArticleNotify } from '../../../api/posts/articles.ts'
import type { Database } from '../../core/data/database.ts'
import { activity, ask, askNoLonger, notify, type Happening } from '../../entries/telling/happenings.ts'
import { followersOf } from '../../entries/readers.ts'
import { beginning } from '../../entries/richText.ts'
import { articleEntry } from './articleKind.ts'
import { approvalsOf, approversOf, readersOf } from './rights.ts'
import { articlePlace, reviewersOf, textOf, type ArticleRow, type VersionRow } from './rows.ts'

/** Who has written any version of it, and who is named as its editor. */
const editorsOf = (db: Database, articleID: number): number[] =>
  db
    .all<{ userID: number }>(
      `SELECT createrID AS userID FROM articleVersions WHERE articleID = ?1
       UNION SELECT coalesce(articlePeople.userID, groupMembers.userID)
       FROM articlePeople LEFT JOIN groupMembers USING (groupID) WHERE articleID = ?1 AND action = 'edit'`,
      articleID,
    )
    .map(({ userID }) => userID)

const chosenFor = (db: Database, articleID: number): number[] =>
  db
    .all<{ userID: number }>(
      `SELECT coalesce(articlePeople.userID, groupMembers.userID) AS userID
       FROM articlePeople LEFT JOIN groupMembers USING (groupID) WHERE articleID = ? AND action = 'notify'`,
      articleID,
    )
    .map(({ userID }) => userID)

const listeners: Record<ArticleNotify, (db: Database, article: ArticleRow) => number[]> = {
  creater: (_db, { createrID }) => [createrID],
  editors: (db, { ID }) => editorsOf(db, ID),
  everyone: (db, article) => readersOf(db, article),
  individualSelection: (db, { ID }) => chosenFor(db, ID),
}

/** A version is in force: those hear of it whom the article names, as far as they may read it. */
export function tellOfVersion(
  db: Database,
  article: ArticleRow,
  version: VersionRow,
  userID: number,
  isFirst: boolean,
) {
  const entry = articleEntry(db, article)
  const action = isFirst ? ('create' as const) : ('edit' as const)
  const happening = { entry, action, userID: version.createrID, text: beginning(textOf(db, version)) }
  activity(db, happening)
  const wish: ArticleNotify[] = JSON.parse(article.notify)
  const readers = new Set(readersOf(db, article))
  const told = [...wish.flatMap(one => listeners[one](db, article)), ...followersOf(db, entry)]
  // They have read it before all others.
  const approvers = [userID, ...reviewersOf(db, version.ID).map(({ reviewerID }) => reviewerID)]
  notify(
    db,
    happening,
    told.filter(ID => readers.has(ID) && !approvers.includes(ID)),
  )
  if (userID !== version.createrID) notify(db, { entry, action: 'approve', userID }, [version.createrID])
}

/** Asks only those who haven't been asked since: others may have come to it later. */
function askOnce(db: Database, happening: Happening, people: number[], since: number) {
  const { entry, action } = happening
  const asked = new Set(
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
  const others = people.filter(userID => !asked.has(userID))
  if (others.length) ask(db, happening, others)
}

/**
 * Whoever may still approve a version that waits, each once since then. They are told without a word of it: notices are kept, also by
 * those who no longer decide about it.
 */
export function askForApproval(
  db: Database,
  article: ArticleRow,
  version: VersionRow,
  needed: number,
  since = version.createTime,
) {
  const { createrID: userID } = version
  const given = approvalsOf(db, article, version).map(({ reviewerID }) => reviewerID)
  const { named, all } = approversOf(db, article)
  const others = (people: number[]) => people.filter(ID => ID !== userID && !given.includes(ID))
  const areEnough = others(named).length >= needed - given.length
  const entry = articleEntry(db, article)
  askOnce(db, { entry, action: 'submit', userID }, others(areEnough ? named : all), since)
}

/** Somebody has decided about it, or taken it back: nobody else has to. */
export const approvalIsOver = (db: Database, article: ArticleRow) =>
  askNoLonger(db, articlePlace(article), { actions: ['submit'] })

/** Somebody has looked at it again, or written it anew. */
export const reviewIsOver = (db: Database, article: ArticleRow) =>
  askNoLonger(db, articlePlace(article), { actions: ['review'] })

/**
 * Those who look after an article look at it again from time to time. When its author has left, so do those who decide about its
 * versions: others may have corrected no more than a word.
 */
export function remindOfReview(db: Database, article: ArticleRow) {
  const entry = articleEntry(db, article)
  const looksAfter = (userID: number) => entry.mayRead(userID) && entry.rights(userID).edit
  const heirs = looksAfter(article.createrID) ? [article.createrID] : approversOf(db, article).named
  const happening = { entry, action: 'review' as const, userID: article.createrID }
  askOnce(db, happening, [...heirs, ...editorsOf(db, article.ID).filter(looksAfter)], article.reviewTime ?? 0)
}
