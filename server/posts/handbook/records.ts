import type { ArticleRecord, ArticleRights, ArticleVersion, ListedArticle } from '../../../api/posts/articles.ts'
import type { RecipientsJson } from '../../../api/common.ts'
import type { Database } from '../../core/data/database.ts'
import { noFiles, poolsOf, type PoolFields } from '../../entries/files/attachments.ts'
import { listRoles } from '../../entries/readers.ts'
import { categoryPath } from './categoryTree.ts'
import { approvalsOf, articleRights, relationTo, seesVersion, type ArticleRelation } from './rights.ts'
import {
  articleRef,
  partOf,
  reviewersOf,
  textOf,
  versionColumns,
  versionRow,
  type ArticleRow,
  type VersionRow,
} from './rows.ts'
import { isInactive } from './wikiRows.ts'

/** Returns a version without its text. `pools` are the files of the article, by version. */
export function versionRecord(db: Database, version: VersionRow, pools: Map<string, PoolFields>): ArticleVersion {
  const { attachementPoolID, attachements } = pools.get(partOf(version)) ?? noFiles
  return {
    ID: version.ID,
    version: version.version,
    subversion: version.subversion,
    approval: version.approval,
    createrID: version.createrID,
    createTime: version.createTime,
    deletionTime: version.deletionTime || undefined,
    comments: version.comments,
    tags: version.tags,
    title: version.title,
    approvals: reviewersOf(db, version.ID),
    attachementPoolID,
    attachements,
  }
}

/** Returns the users and groups that an article names as its readers or editors, or to be notified. */
function namedPeople(
  db: Database,
  { ID }: ArticleRow,
  action: 'read' | 'edit' | 'notify',
): Required<Omit<RecipientsJson, 'all'>> {
  const rows = db.all<{ userID: number | null; groupID: number | null }>(
    'SELECT userID, groupID FROM articlePeople WHERE articleID = ? AND action = ?',
    ID,
    action,
  )
  return {
    user: rows.map(({ userID }) => userID).filter(ID => ID !== null),
    group: rows.map(({ groupID }) => groupID).filter(ID => ID !== null),
  }
}

const rightsRecord = (db: Database, article: ArticleRow): ArticleRights => ({
  read: { ...namedPeople(db, article, 'read'), base: article.readBase },
  edit: { ...namedPeople(db, article, 'edit'), base: article.editBase },
})

/** Returns the version that is pending or was declined, if the user may see it. */
export function pendingVersion(db: Database, article: ArticleRow, relation: ArticleRelation, userID: number) {
  const version = versionRow(db, article.pendingID)
  return version && seesVersion(version, relation, userID) ? version : undefined
}

/** Returns the versions that the user may see, newest first. */
export function visibleVersions(db: Database, article: ArticleRow, userID: number): VersionRow[] {
  const relation = relationTo(db, article, userID)
  return db
    .all<VersionRow>(
      `SELECT ${versionColumns} FROM articleVersions WHERE articleID = ? ORDER BY version DESC, subversion DESC`,
      article.ID,
    )
    .filter(version => seesVersion(version, relation, userID))
}

/** Returns the pending version with its text, and without approvals that no longer count. */
const pendingRecord = (db: Database, article: ArticleRow, version: VersionRow, pools: Map<string, PoolFields>) => ({
  ...versionRecord(db, version, pools),
  approvals: approvalsOf(db, article, version),
  text: textOf(db, version),
})

/**
 * Returns an article with all that its page and its form show to this user. Responses leave out fields that are
 * undefined.
 */
export function articleRecord(db: Database, article: ArticleRow, userID: number): ArticleRecord {
  const { ID, quorlID, categoryID, isTemplate, createrID } = article
  const relation = relationTo(db, article, userID)
  const rights = articleRights(relation)
  const entryRef = articleRef(article)
  const pools = poolsOf(db, entryRef)
  const current = versionRow(db, article.currentID)!
  const pending = pendingVersion(db, article, relation, userID)
  const notifiedPeople = rights.edit ? namedPeople(db, article, 'notify') : { user: [], group: [] }
  // Only one user can have pending changes at a time.
  const isTakenByOther = !pending && versionRow(db, article.pendingID)?.approval === 'pending'
  return {
    ID,
    itemType: 'article',
    quorlID,
    categoryID,
    parents: categoryPath(db, categoryID).map(({ ID, name }) => ({ ID, name })),
    curentVersion: { ...versionRecord(db, current, pools), text: textOf(db, current) },
    pendingVersion: pending && !isTemplate ? pendingRecord(db, article, pending, pools) : null,
    currentVersionID: current.ID,
    approvalVersion: pending?.ID ?? null,
    langGroup: article.langGroup,
    lang: article.lang,
    roles: listRoles(db, { ...entryRef, createrID }, userID).map(({ userID, roles, firstReadTime }) => ({
      objType: 'projectUser',
      objID: userID,
      roles: roles.join(' '),
      firstReadTime,
    })),
    trash: false,
    trashUserID: article.trashUserID,
    hideEditAction: isTakenByOther ? 'Y' : undefined,
    type: isTemplate ? 'TEMPLATE' : undefined,
    isTemplate: isTemplate ? true : undefined,
    templateID: article.templateID || undefined,
    reviewInterval: article.reviewInterval,
    reviewTime: article.reviewTime,
    versionDeletionDays: article.versionDeletionDays,
    comments: (pending ?? current).comments,
    notify: JSON.parse(article.notify),
    recipients: notifiedPeople.user,
    groupRecipients: notifiedPeople.group,
    rights: rights.administrate ? rightsRecord(db, article) : undefined,
    createrID,
    createTime: article.createTime,
    lastChange: article.lastChange,
    new: hasRead(db, article, current, userID) ? '0' : '1',
  }
}

export const hasRead = (db: Database, { ID }: ArticleRow, { version }: Pick<VersionRow, 'version'>, userID: number) =>
  !!db.get('SELECT 1 FROM versionReaders WHERE articleID = ? AND version = ? AND userID = ?', ID, version, userID)

/** Returns articles for a list, without loading their texts, which can be long. */
export const listRecords = (db: Database, articles: ArticleRow[], userID: number) =>
  articles.map((article): ListedArticle => {
    const { ID, quorlID, categoryID, langGroup, lang, lastChange, isTemplate } = article
    const versions = db.all<Pick<VersionRow, 'ID' | 'version' | 'title' | 'approval' | 'createrID' | 'createTime'>>(
      'SELECT ID, version, title, approval, createrID, createTime FROM articleVersions WHERE ID IN (?, ?)',
      article.currentID,
      article.pendingID,
    )
    const { version, title, createTime } = versions.find(({ ID }) => ID === article.currentID)!
    const nextVersion = isTemplate ? undefined : versions.find(({ ID }) => ID === article.pendingID)
    // Only its author and the approvers can read a new article, so they may see its state.
    const isNew = !article.isPublished
    const isPending =
      nextVersion?.approval === 'pending' &&
      (isNew || seesVersion(nextVersion, relationTo(db, article, userID), userID))
    const isDeclined = nextVersion?.approval === 'declined' && isNew
    return {
      ID,
      itemType: 'article',
      quorlID,
      categoryID,
      langGroup,
      lang,
      lastChange,
      new: hasRead(db, article, { version }, userID) ? '0' : '1',
      curentVersion: { version, title, createTime },
      isPending: isPending ? true : undefined,
      isDeclined: isDeclined ? true : undefined,
      isInactive: isInactive(db, ID) ? true : undefined,
    }
  })
