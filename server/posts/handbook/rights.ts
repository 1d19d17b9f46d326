import type { ArticleRight } from '../../../api/posts/articles.ts'
import type { Database } from '../../core/data/database.ts'
import { adminOf, hasRight, isLetIn, isOfHouse } from '../../core/house/rights.ts'
import { mayEditContent, mayUseContent } from '../../entries/templates/rights.ts'
import { reviewersOf, type ArticleRow, type VersionRow } from './rows.ts'

// Each of these is SQL about the person $reader.

const ofReader = (sql: string) => sql.replaceAll('?1', '$reader')
const ownGroups = '(SELECT groupID FROM groupMembers WHERE userID = $reader)'
const isNamed = (table: string, condition: string, action: string) => `EXISTS (
  SELECT 1 FROM ${table}
  WHERE ${condition} AND ${table}.action = '${action}'
    AND (${table}.userID = $reader OR ${table}.groupID IN ${ownGroups}))`

const isNamedBy = (category: string, action: string) =>
  isNamed('handbookRights', `handbookRights.categoryID = ${category}`, action)
const isNamedFor = (action: string) => isNamed('articlePeople', 'articleID = articles.ID', action)

/** Whom a category lets: those whom it names or, where it names nobody, whoever fulfils the other condition. */
const isLetBy = (category: string, action: string, otherwise: string) => `CASE
  WHEN EXISTS (SELECT 1 FROM handbookRights WHERE categoryID = ${category} AND action = '${action}')
  THEN ${isNamedBy(category, action)} ELSE ${otherwise} END`

const isMember = (quorl: string) => ofReader(isLetIn(quorl, "'noHandbook'"))
const isAdminOf = (quorl: string) => ofReader(adminOf(quorl))
const writesIn = (quorl: string) => `EXISTS (
  SELECT 1 FROM rights
  WHERE rights.quorlID = ${quorl} AND module = 'handbook' AND action = 'write'
    AND (groupID IS NULL OR groupID IN ${ownGroups}))`

const readsIn = (category: string, quorl: string) => isLetBy(category, 'read', ofReader(isOfHouse(quorl)))
const editsIn = (category: string, quorl: string) => isLetBy(category, 'edit', writesIn(quorl))

const isApprover = `(${isAdminOf('articles.quorlID')} OR ${isNamedBy('articles.categoryID', 'approve')})`

/** Whether she may read a row of `articles`. Of its versions she sees those that `seesVersion` lets her. */
export const mayReadArticle = `(${isMember('articles.quorlID')} AND CASE
  WHEN articles.isTemplate THEN articles.createrID = $reader OR ${ofReader(mayUseContent("'article'", 'articles.ID'))}
  ELSE articles.createrID = $reader OR ${isApprover} OR articles.isPublished AND (
    articles.readBase != 2 AND ${readsIn('articles.categoryID', 'articles.quorlID')}
    OR articles.readBase != 5 AND ${isNamedFor('read')})
  END)`

const nodeArea = ['treeNodes.ID', 'treeNodes.quorlID'] as const

/** Whether she may write articles in a node of the handbook's tree. */
const mayWriteIn = `(${isAdminOf('treeNodes.quorlID')} OR ${editsIn(...nodeArea)})`

/** Whether a node of the handbook's tree is any business of hers. */
export const mayKnowCategory = `(${isMember('treeNodes.quorlID')} AND (
  ${isAdminOf('treeNodes.quorlID')} OR ${readsIn(...nodeArea)}
  OR ${isNamedBy('treeNodes.ID', 'edit')} OR ${isNamedBy('treeNodes.ID', 'approve')}
  OR EXISTS (SELECT 1 FROM articles
    WHERE categoryID = treeNodes.ID AND isTemplate = 0
      AND (createrID = $reader OR isPublished = 1 AND readBase != 5 AND ${isNamedFor('read')}))))`

const holds = (db: Database, table: 'articles' | 'treeNodes', condition: string, ID: number, reader: number): boolean =>
  db.find(`SELECT 1 FROM ${table} WHERE ${table}.ID = $ID AND ${condition}`, { ID, reader }).length > 0

export const mayRead = (db: Database, articleID: number, userID: number) =>
  holds(db, 'articles', mayReadArticle, articleID, userID)

export const writesInCategory = (db: Database, categoryID: number, userID: number) =>
  holds(db, 'treeNodes', mayWriteIn, categoryID, userID)

/** Everybody who may read an article, as they are today. */
export const readersOf = (db: Database, { ID }: Pick<ArticleRow, 'ID'>): number[] =>
  db
    .find<{ userID: number }>(
      `SELECT people.userID FROM articles JOIN memberships AS people ON people.quorlID = articles.quorlID
       WHERE articles.ID = $ID AND ${mayReadArticle.replaceAll('$reader', 'people.userID')} ORDER BY people.userID`,
      { ID },
    )
    .map(({ userID }) => userID)

/** Who decides about its versions: those whom the category names or, where none of them is here any more, administrators. */
export function approversOf(db: Database, { ID }: Pick<ArticleRow, 'ID'>): { named: number[]; all: number[] } {
  const people = db.find<{ userID: number; isNamed: 0 | 1 }>(
    `SELECT people.userID, ${isNamedBy('articles.categoryID', 'approve')} AS isNamed
     FROM articles JOIN memberships AS people ON people.quorlID = articles.quorlID
     WHERE articles.ID = $ID AND ${isMember('articles.quorlID')} AND ${isApprover}`.replaceAll(
      '$reader',
      'people.userID',
    ),
    { ID },
  )
  const all = people.map(({ userID }) => userID)
  const named = people.filter(one => one.isNamed).map(({ userID }) => userID)
  return { named: named.length ? named : all, all }
}

/** Whose approvals of a version that waits count. Whoever has left, or no longer decides about it, has no say any more. */
export function approvalsOf(db: Database, article: ArticleRow, { ID }: VersionRow) {
  const { all } = approversOf(db, article)
  return reviewersOf(db, ID).filter(({ reviewerID }) => all.includes(reviewerID))
}

/** What somebody is to an article. */
export interface ArticlePart {
  isCreater: boolean
  isAdmin: boolean
  /** Decides about its versions. */
  isApprover: boolean
  /** The article or its category lets her write it. */
  isEditor: boolean
  /** Looks after who may read and edit articles. */
  administrates: boolean
  /** May choose who reads what she writes. */
  writesPrivately: boolean
  /** Looks after the template that the article holds. */
  editsTemplate: boolean
}

export function partIn(db: Database, article: ArticleRow, userID: number): ArticlePart {
  const [row] = db.find<Record<'isAdmin' | 'isApprover' | 'isEditor', 0 | 1>>(
    `SELECT ${isAdminOf('articles.quorlID')} AS isAdmin, ${isApprover} AS isApprover,
       NOT isTemplate AND (editBase != 2 AND ${editsIn('articles.categoryID', 'articles.quorlID')}
         OR editBase != 5 AND ${isNamedFor('edit')}) AS isEditor
     FROM articles WHERE ID = $ID`,
    { ID: article.ID, reader: userID },
  )
  return {
    isCreater: article.createrID === userID,
    isAdmin: !!row?.isAdmin,
    isApprover: !!row?.isApprover,
    isEditor: !!row?.isEditor,
    administrates: hasRight(db, userID, article.quorlID, 'handbook', 'administrate'),
    writesPrivately: hasRight(db, userID, article.quorlID, 'handbook', 'private'),
    editsTemplate: !!article.isTemplate && mayEditContent(db, userID, 'article', article.ID),
  }
}

/** What somebody may do with an article that she may read. */
export function articleRights(part: ArticlePart): Record<ArticleRight, boolean> {
  const answersForIt = part.isCreater || part.isAdmin
  return {
    read: true,
    approve: part.isApprover,
    edit: answersForIt || part.isEditor || part.editsTemplate,
    delete: answersForIt,
    administrate: part.isAdmin || part.administrates || (part.isCreater && part.writesPrivately),
    ignore: true,
    extract: true,
  }
}

/** What is not approved is for those who decide about it, and for whoever wrote it. */
export const seesVersion = (
  { approval, createrID }: Pick<VersionRow, 'approval' | 'createrID'>,
  { isApprover }: Pick<ArticlePart, 'isApprover'>,
  userID: number,
): boolean => approval === 'approved' || isApprover || createrID === userID
