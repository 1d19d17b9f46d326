import { isOvertaken } from '../../../api/posts/articles.ts'
import { sortedBy } from '../../../api/texts/words.ts'
import type { Database } from '../../core/data/database.ts'
import { Refusal } from '../../core/refusal.ts'
import { unixNow } from '../../core/time/time.ts'
import { keepShown, takeUploads } from '../../entries/files/takeUploads.ts'
import { notify } from '../../entries/telling/happenings.ts'
import { approvalsNeeded, approve, nextVersion, putInForce } from './approving.ts'
import { articleEntry } from './articleKind.ts'
import { placeOfText } from './placement.ts'
import { pendingVersion } from './records.ts'
import { partIn } from './rights.ts'
import { articlePlace, articleRow, partOf, versionRow, type ArticleRow, type VersionRow } from './rows.ts'
import { approvalIsOver, askForApproval } from './tell.ts'

export type Text = Pick<VersionRow, 'title' | 'tags' | 'comments'> & { text: string }

type NewArticle = Pick<ArticleRow, 'quorlID' | 'categoryID' | 'title' | 'lang' | 'createrID'> & Partial<ArticleRow>

/** Gives the ID of an article that has no text yet: `writeText` follows in the same transaction. */
export const addArticle = (db: Database, article: NewArticle): number =>
  db.insert('articles', {
    readBase: 5,
    editBase: 5,
    notify: '[]',
    createTime: unixNow(),
    lastChange: unixNow(),
    ...article,
    words: sortedBy(article.title),
    isPublished: 0,
  } satisfies Partial<ArticleRow>)

export interface Author {
  userID: number
  /** As it came, and as a hash. */
  ticket?: string | null
  hash: string | null
}

/** Keeps what somebody wrote, as a version in force or as one that waits. Gives its ID. To be called in a transaction. */
export function writeText(db: Database, article: ArticleRow, text: Text, author: Author, isNew: boolean): number {
  const { userID } = author
  const part = partIn(db, article, userID)
  const needed = approvalsNeeded(db, article)
  const waits = needed > (part.isApprover ? 1 : 0)
  const pending = versionRow(db, article.pendingID)
  const known = pendingVersion(db, article, part, userID)
  const current = versionRow(db, article.currentID)
  // Whoever declined somebody's words doesn't go on with them, nor does their author once others are in force.
  const goesOn = known?.approval === 'pending' || (known?.createrID === userID && !isOvertaken(known, current))
  const seen = goesOn ? known : undefined
  const place = placeOfText({
    isTemplate: !!article.isTemplate && !!current,
    waits,
    isNew: isNew || !article.isPublished,
    pending: pending && { approval: pending.approval, isSeen: !!seen, isOwn: pending.createrID === userID },
  })
  if (place === 'taken') {
    throw new Refusal(
      409,
      'Changes by somebody else are waiting for approval. Please save yours when they are decided.',
    )
  }

  const base = seen ?? current
  const version =
    place === 'same' || place === 'pending' ? writeOver(db, base!, text, author) : add(db, article, text, author, place)
  const where = articlePlace(article)
  const isHidden = !!article.isTemplate
  takeUploads(db, { ...author, isHidden }, where, partOf(version), base && [where, partOf(base)])
  keepShown(db, where, partOf(version), text.text)
  if (base && base.ID === article.pendingID && place === 'new') replace(db, article, base, version)

  if (!waits) {
    const latest = articleRow(db, article.ID)!
    // An author who may approve has done so by saving.
    if (needed) approve(db, latest, version, userID)
    else putInForce(db, latest, version, userID)
    return version.ID
  }
  db.update('articles', article.ID, {
    pendingID: version.ID,
    ...(!article.isPublished && { currentID: version.ID, title: text.title, words: sortedBy(text.title) }),
  })
  if (part.isApprover) approve(db, articleRow(db, article.ID)!, version, userID)
  // Whoever was asked about the former words is asked anew, and no longer about those.
  approvalIsOver(db, article)
  askForApproval(db, article, version, needed, unixNow() + 1)
  return version.ID
}

/** Nobody has approved it yet, so nobody has relied on it. Its approvals were for the former words. */
function writeOver(db: Database, version: VersionRow, text: Text, { hash }: Author): VersionRow {
  db.run('DELETE FROM versionApprovals WHERE versionID = ?', version.ID)
  db.update('articleVersions', version.ID, {
    ...text,
    ticket: hash,
    approval: 'pending',
    feedback: null,
    createTime: unixNow(),
  })
  return versionRow(db, version.ID)!
}

/** What an approver made of a waiting version waits in its place. The words of its author stay hers. */
function replace(db: Database, article: ArticleRow, former: VersionRow, { ID, createrID }: VersionRow) {
  db.run('DELETE FROM versionApprovals WHERE versionID = ?', former.ID)
  db.update('articleVersions', former.ID, { approval: 'declined' })
  db.update('articles', article.ID, { pendingID: ID })
  notify(db, { entry: articleEntry(db, article), action: 'edit', userID: createrID }, [former.createrID])
}

function add(
  db: Database,
  article: ArticleRow,
  text: Text,
  { userID, hash }: Author,
  place: 'new' | 'small',
): VersionRow {
  const current = versionRow(db, article.currentID)
  const number =
    place === 'small' && current
      ? { version: current.version, subversion: current.subversion + 1 }
      : { version: nextVersion(db, article.ID), subversion: 0 }
  const ID = db.insert('articleVersions', {
    articleID: article.ID,
    ...number,
    approval: 'pending',
    createrID: userID,
    createTime: unixNow(),
    ticket: hash,
    ...text,
    // Some have yet to read what has changed with the version that is corrected.
    comments: text.comments ?? (number.subversion ? current!.comments : null),
  })
  return versionRow(db, ID)!
}
