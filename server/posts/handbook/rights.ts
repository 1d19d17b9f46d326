import type { ArticleRight } from '../../../api/posts/articles.ts'
import type { Database } from '../../core/data/database.ts'
import { isAdminSql, hasRight, areaAccessSql, isInternalSql } from '../../core/org/rights.ts'
import { mayEditContent, mayUseContentSql } from '../../entries/templates/rights.ts'
import { reviewersOf, type ArticleRow, type VersionRow } from './rows.ts'

// The SQL conditions in this file are about the user $reader.

const forReaderSql = (sql: string) => sql.replaceAll('?1', '$reader')
const ownGroupsSql = '(SELECT groupID FROM groupMembers WHERE userID = $reader)'
const isNamedSql = (table: string, condition: string, action: string) => `EXISTS (
  SELECT 1 FROM ${table}
  WHERE ${condition} AND ${table}.action = '${action}'
    AND (${table}.userID = $reader OR ${table}.groupID IN ${ownGroupsSql}))`

const isNamedInCategorySql = (category: string, action: string) =>
  isNamedSql('handbookRights', `handbookRights.categoryID = ${category}`, action)
const isNamedInArticleSql = (action: string) => isNamedSql('articlePeople', 'articleID = articles.ID', action)

/**
 * SQL condition: true for the users whom a category names or, if it names nobody, for those who meet the condition
 * `otherwise`.
 */
const hasPermissionSql = (category: string, action: string, otherwise: string) => `CASE
  WHEN EXISTS (SELECT 1 FROM handbookRights WHERE categoryID = ${category} AND action = '${action}')
  THEN ${isNamedInCategorySql(category, action)} ELSE ${otherwise} END`

const isMemberSql = (quorl: string) => forReaderSql(areaAccessSql(quorl, "'noHandbook'"))
const isHandbookAdminSql = (quorl: string) => forReaderSql(isAdminSql(quorl))
const mayWriteArticlesSql = (quorl: string) => `EXISTS (
  SELECT 1 FROM rights
  WHERE rights.quorlID = ${quorl} AND module = 'handbook' AND action = 'write'
    AND (groupID IS NULL OR groupID IN ${ownGroupsSql}))`

const readsCategorySql = (category: string, quorl: string) =>
  hasPermissionSql(category, 'read', forReaderSql(isInternalSql(quorl)))
const editsCategorySql = (category: string, quorl: string) =>
  hasPermissionSql(category, 'edit', mayWriteArticlesSql(quorl))

const isApproverSql = `(${isHandbookAdminSql('articles.quorlID')} OR ${isNamedInCategorySql('articles.categoryID', 'approve')})`

/**
 * SQL condition: the user $reader may read this row of `articles`. `seesVersion` decides which of its versions they
 * see.
 */
export const mayReadArticleSql = `(${isMemberSql('articles.quorlID')} AND CASE
  WHEN articles.isTemplate THEN articles.createrID = $reader OR ${forReaderSql(mayUseContentSql("'article'", 'articles.ID'))}
  ELSE articles.createrID = $reader OR ${isApproverSql} OR articles.isPublished AND (
    articles.readBase != 2 AND ${readsCategorySql('articles.categoryID', 'articles.quorlID')}
    OR articles.readBase != 5 AND ${isNamedInArticleSql('read')})
  END)`

const nodeColumns = ['treeNodes.ID', 'treeNodes.quorlID'] as const

/** SQL condition: the user $reader may write articles in this category. */
const mayWriteInSql = `(${isHandbookAdminSql('treeNodes.quorlID')} OR ${editsCategorySql(...nodeColumns)})`

/** SQL condition: the user $reader may see this category. */
export const maySeeCategorySql = `(${isMemberSql('treeNodes.quorlID')} AND (
  ${isHandbookAdminSql('treeNodes.quorlID')} OR ${readsCategorySql(...nodeColumns)}
  OR ${isNamedInCategorySql('treeNodes.ID', 'edit')} OR ${isNamedInCategorySql('treeNodes.ID', 'approve')}
  OR EXISTS (SELECT 1 FROM articles
    WHERE categoryID = treeNodes.ID AND isTemplate = 0
      AND (createrID = $reader OR isPublished = 1 AND readBase != 5 AND ${isNamedInArticleSql('read')}))))`

const isTrueFor = (
  db: Database,
  table: 'articles' | 'treeNodes',
  condition: string,
  ID: number,
  reader: number,
): boolean => db.find(`SELECT 1 FROM ${table} WHERE ${table}.ID = $ID AND ${condition}`, { ID, reader }).length > 0

export const mayRead = (db: Database, articleID: number, userID: number) =>
  isTrueFor(db, 'articles', mayReadArticleSql, articleID, userID)

export const writesInCategory = (db: Database, categoryID: number, userID: number) =>
  isTrueFor(db, 'treeNodes', mayWriteInSql, categoryID, userID)

/** Returns all users who may read an article now. */
export const readersOf = (db: Database, { ID }: Pick<ArticleRow, 'ID'>): number[] =>
  db
    .find<{ userID: number }>(
      `SELECT people.userID FROM articles JOIN memberships AS people ON people.quorlID = articles.quorlID
       WHERE articles.ID = $ID AND ${mayReadArticleSql.replaceAll('$reader', 'people.userID')} ORDER BY people.userID`,
      { ID },
    )
    .map(({ userID }) => userID)

/**
 * Returns who may approve versions of an article. `all` includes the administrators. `named` are only the users whom
 * its category names or, if none of them is left, all.
 */
export function approversOf(db: Database, { ID }: Pick<ArticleRow, 'ID'>): { named: number[]; all: number[] } {
  const people = db.find<{ userID: number; isNamed: 0 | 1 }>(
    `SELECT people.userID, ${isNamedInCategorySql('articles.categoryID', 'approve')} AS isNamed
     FROM articles JOIN memberships AS people ON people.quorlID = articles.quorlID
     WHERE articles.ID = $ID AND ${isMemberSql('articles.quorlID')} AND ${isApproverSql}`.replaceAll(
      '$reader',
      'people.userID',
    ),
    { ID },
  )
  const all = people.map(({ userID }) => userID)
  const named = people.filter(({ isNamed }) => isNamed).map(({ userID }) => userID)
  return { named: named.length ? named : all, all }
}

/** Returns the approvals that count for a pending version. Those of former members and former approvers don't. */
export function approvalsOf(db: Database, article: ArticleRow, { ID }: VersionRow) {
  const { all } = approversOf(db, article)
  return reviewersOf(db, ID).filter(({ reviewerID }) => all.includes(reviewerID))
}

/** How a user is related to an article. This decides what they may do with it. */
export interface ArticleRelation {
  isCreater: boolean
  isAdmin: boolean
  /** The user may approve versions of the article. */
  isApprover: boolean
  /** The permissions of the article or its category let the user edit it. */
  isEditor: boolean
  /** The user may choose who reads and edits any article. */
  canManageRights: boolean
  /** The user may choose who reads their own articles. */
  canRestrictReaders: boolean
  /** The article is the content of a template that the user may edit. */
  canEditTemplate: boolean
}

export function relationTo(db: Database, article: ArticleRow, userID: number): ArticleRelation {
  const [row] = db.find<Record<'isAdmin' | 'isApprover' | 'isEditor', 0 | 1>>(
    `SELECT ${isHandbookAdminSql('articles.quorlID')} AS isAdmin, ${isApproverSql} AS isApprover,
       NOT isTemplate AND (editBase != 2 AND ${editsCategorySql('articles.categoryID', 'articles.quorlID')}
         OR editBase != 5 AND ${isNamedInArticleSql('edit')}) AS isEditor
     FROM articles WHERE ID = $ID`,
    { ID: article.ID, reader: userID },
  )
  return {
    isCreater: article.createrID === userID,
    isAdmin: !!row?.isAdmin,
    isApprover: !!row?.isApprover,
    isEditor: !!row?.isEditor,
    canManageRights: hasRight(db, userID, article.quorlID, 'handbook', 'administrate'),
    canRestrictReaders: hasRight(db, userID, article.quorlID, 'handbook', 'private'),
    canEditTemplate: !!article.isTemplate && mayEditContent(db, userID, 'article', article.ID),
  }
}

/** Returns what a user may do with an article that they may read. */
export function articleRights(relation: ArticleRelation): Record<ArticleRight, boolean> {
  const isManager = relation.isCreater || relation.isAdmin
  return {
    read: true,
    approve: relation.isApprover,
    edit: isManager || relation.isEditor || relation.canEditTemplate,
    delete: isManager,
    administrate: relation.isAdmin || relation.canManageRights || (relation.isCreater && relation.canRestrictReaders),
    ignore: true,
    extract: true,
  }
}

/**
 * Whether the user may see a version of an article. Versions that aren't approved are only visible to approvers and to
 * their author.
 */
export const seesVersion = (
  { approval, createrID }: Pick<VersionRow, 'approval' | 'createrID'>,
  { isApprover }: Pick<ArticleRelation, 'isApprover'>,
  userID: number,
): boolean => approval === 'approved' || isApprover || createrID === userID
