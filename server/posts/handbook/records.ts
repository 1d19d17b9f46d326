import type { ArticleRecord, ArticleRights, ArticleVersion, ListedArticle } from '../../../api/posts/articles.ts'
import type { Id, RecipientsJson } from '../../../api/common.ts'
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

export function versionRecord(
  db: Database,
  { articleID: _article, ticket: _ticket, feedback: _feedback, deletionTime, ...version }: VersionRow,
  pools: Map<string, PoolFields>,
): ArticleVersion {
  const { attachementPoolID, attachements } = pools.get(partOf(version)) ?? noFiles
  return {
    ...version,
    ...(deletionTime && { deletionTime }),
    approvals: reviewersOf(db, version.ID),
    attachementPoolID,
    attachements,
  }
}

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
  const named = (IDs: (Id | null)[]) => IDs.filter(ID => ID !== null)
  return { user: named(rows.map(row => row.userID)), group: named(rows.map(row => row.groupID)) }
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

/** Returns an article with all that its page and its form show to this user. */
export function articleRecord(db: Database, article: ArticleRow, userID: number): ArticleRecord {
  const { ID, quorlID, categoryID, isTemplate, pendingID, createrID } = article
  const relation = relationTo(db, article, userID)
  const rights = articleRights(relation)
  const entryRef = articleRef(article)
  const pools = poolsOf(db, entryRef)
  const current = versionRow(db, article.currentID)!
  const pending = pendingVersion(db, article, relation, userID)
  const { user, group } = rights.edit ? namedPeople(db, article, 'notify') : { user: [], group: [] }
  // Whether somebody else's version is pending. Only one user can have pending changes at a time.
  const isTaken = !pending && versionRow(db, pendingID)?.approval === 'pending'
  return {
    ID,
    itemType: 'article',
    quorlID,
    categoryID,
    parents: categoryPath(db, categoryID).map(({ ID, name }) => ({ ID, name })),
    curentVersion: { ...versionRecord(db, current, pools), text: textOf(db, current) },
    pendingVersion:
      pending && !isTemplate
        ? {
            ...versionRecord(db, pending, pools),
            approvals: approvalsOf(db, article, pending),
            text: textOf(db, pending),
          }
        : null,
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
    ...(isTaken && { hideEditAction: 'Y' }),
    ...(isTemplate && { type: 'TEMPLATE', isTemplate: true }),
    ...(article.templateID && { templateID: article.templateID }),
    reviewInterval: article.reviewInterval,
    reviewTime: article.reviewTime,
    versionDeletionDays: article.versionDeletionDays,
    comments: (pending ?? current).comments,
    notify: JSON.parse(article.notify),
    recipients: user,
    groupRecipients: group,
    ...(rights.administrate && { rights: rightsRecord(db, article) }),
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
    const { ID, quorlID, categoryID, langGroup, lang, lastChange, currentID, pendingID, isTemplate } = article
    const heads = db.all<Pick<VersionRow, 'ID' | 'version' | 'title' | 'approval' | 'createrID' | 'createTime'>>(
      'SELECT ID, version, title, approval, createrID, createTime FROM articleVersions WHERE ID IN (?, ?)',
      currentID,
      pendingID,
    )
    const { version, title, createTime } = heads.find(head => head.ID === currentID)!
    const next = isTemplate ? undefined : heads.find(head => head.ID === pendingID)
    const isNew = !article.isPublished
    const isPending =
      next?.approval === 'pending' && (isNew || seesVersion(next, relationTo(db, article, userID), userID))
    const isDeclined = next?.approval === 'declined' && isNew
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
      ...(isPending && { isPending }),
      ...(isDeclined && { isDeclined }),
      ...(isInactive(db, ID) && { isInactive: true }),
    }
  })
