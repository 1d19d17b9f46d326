import { hasValue } from '../../api/common.ts'
import type { PostListRequest } from '../../api/posts/posts.ts'
import type { Session } from '../core/accounts/sessions.ts'
import type { Database } from '../core/data/database.ts'
import { visibleQuorls } from '../core/org/directory.ts'
import { timezoneOf } from '../core/org/people.ts'
import { nodesBelow } from '../core/org/trees.ts'
import { idSchema, objectSchema, scalarSchema, stringSchema, nullableStringSchema } from '../core/requests/schemas.ts'
import { periodOf } from '../core/time/period.ts'
import type { PostDescription } from './postDescription.ts'
import { mayReadPostSql, isAddressedToSql } from './rights.ts'

const readerSql = (column: string) =>
  `coalesce((SELECT ${column} FROM entryReaders
     WHERE entryReaders.kind = posts.kind AND entryID = posts.ID AND userID = $reader), 0)`

const isReadSql = `EXISTS (SELECT 1 FROM entryReaders
  WHERE entryReaders.kind = posts.kind AND entryID = posts.ID AND userID = $reader AND readTime)`

/**
 * SQL conditions by the second part of the filter: how $person is involved in a post. Those that match few of thousands
 * of posts are subqueries, so that SQLite evaluates them first.
 */
const involvementSql = new Map([
  ['byMe', 'ID IN (SELECT ID FROM posts WHERE createrID = $person)'],
  ['withMe', 'ID IN (SELECT entryID FROM entryReaders WHERE userID = $person AND kind = $kind AND isObserver = 1)'],
  ['forMe', `createrID != $person AND ${isAddressedToSql('$person')}`],
  [
    'commented',
    `ID IN (SELECT entryID FROM commentThreads JOIN comments ON threadID = commentThreads.ID
       WHERE kind = $kind AND comments.createrID = $person)`,
  ],
])
const isInvolvedSql = `(createrID = $person OR ${isAddressedToSql('$person')})`

const isArchivedSql = `(${readerSql('hasArchived')} = 1 OR coalesce(endTime <= unixepoch(), 0))`
/**
 * SQL condition: the post has ended, or the reader has archived it. This is a subquery, so that SQLite evaluates it
 * first.
 */
const archivedIdsSql = `ID IN (
  SELECT entryID FROM entryReaders WHERE userID = $reader AND kind = $kind AND hasArchived = 1
  UNION ALL SELECT ID FROM posts WHERE endTime <= unixepoch())`

/**
 * Returns the SQL conditions of a filter, such as "/mine/byMe", "/all", "/myArchive", "/unpublished" or
 * "/otherUser/forMe".
 */
function conditionsOf(filter = '/mine'): string[] {
  const [, scope = '', involvement = ''] = filter.split('/')
  if (scope === 'unpublished') return ['createTime > unixepoch()']
  const conditions = [
    // Nearly all posts are published already. The plus keeps SQLite from using an index here, so that it reads the list
    // in its order and stops after the first page.
    '+createTime <= unixepoch()',
    scope === 'myArchive' ? archivedIdsSql : `NOT ${isArchivedSql}`,
  ]
  // The archive isn't limited to posts that involve the user, because users can archive all posts that they may read.
  const includesOthers = scope === 'all' || filter === '/myArchive'
  if (!includesOthers) conditions.push(involvementSql.get(involvement) ?? isInvolvedSql)
  return conditions
}

/** Schema of the request for a list of posts. */
export const listRequest = ({ filters = {} }: PostDescription) =>
  objectSchema(
    {},
    {
      filter: stringSchema(50),
      sort: nullableStringSchema(30),
      quorlID: idSchema,
      userID: idSchema,
      otherUserID: idSchema,
      groupID: idSchema,
      templateCategoryID: idSchema,
      ID: idSchema,
      first: idSchema,
      singleItem: scalarSchema,
      unreadOnly: scalarSchema,
      periodStart: nullableStringSchema(30),
      periodEnd: nullableStringSchema(30),
      ...Object.fromEntries(Object.keys(filters).map(name => [name, { anyOf: [nullableStringSchema(50), idSchema] }])),
    },
  )

export type ListRequest = PostListRequest & Record<string, unknown>
type Period = ReturnType<typeof periodOf>

/** Returns the SQL conditions for all filters of a request. `sqlValues` returns their values. */
function requestedConditions({ filters = {} }: PostDescription, request: ListRequest, period: Period): string[] {
  if (hasValue(request.singleItem)) return ['ID = $ID']
  const conditions = conditionsOf(request.filter)
  if (request.groupID) conditions.push('ID IN (SELECT postID FROM postRecipients WHERE groupID = $group)')
  if (request.templateCategoryID) {
    conditions.push(
      'templateID IN (SELECT ID FROM templates WHERE categoryID IN (SELECT value FROM json_each($categories)))',
    )
  }
  if (hasValue(request.unreadOnly)) conditions.push(`${readerSql('readTime')} = 0`)
  if (period.start !== undefined) conditions.push('createTime >= $start')
  if (period.end !== undefined) conditions.push('createTime < $end')
  for (const [name, condition] of Object.entries(filters)) {
    if (request[name]) conditions.push(condition)
  }
  return conditions
}

/** Returns the values of all variables that the SQL conditions may contain. */
function sqlValues(
  db: Database,
  { kind, filters = {} }: PostDescription,
  session: Session,
  request: ListRequest,
  period: Period,
): Record<string, string | number> {
  const { accessibleIDs } = visibleQuorls(db, session)
  const { quorlID, templateCategoryID } = request
  const quorlIDs = quorlID ? accessibleIDs.filter(ID => ID === Number(quorlID)) : accessibleIDs
  const categoryIDs = templateCategoryID ? nodesBelow(db, Number(templateCategoryID)) : []
  const values: Record<string, string | number> = {
    kind,
    quorls: JSON.stringify(quorlIDs),
    reader: session.userID,
    person: Number(request.userID ?? request.otherUserID ?? session.userID),
    group: Number(request.groupID ?? 0),
    categories: JSON.stringify(categoryIDs),
    ID: Number(request.ID ?? 0),
    start: period.start ?? 0,
    end: period.end ?? 0,
  }
  for (const name of Object.keys(filters)) {
    if (request[name]) values[name] = String(request[name])
  }
  return values
}

/**
 * Returns the IDs of the posts that match the request and that the user may read, in the requested order. Only the IDs,
 * because sorting thousands of texts would be slow.
 */
export function findPosts(
  db: Database,
  description: PostDescription,
  session: Session,
  request: ListRequest,
  limit: number,
): number[] {
  const { sorts } = description
  const period = periodOf(timezoneOf(db, session.userID), request)
  const conditions = requestedConditions(description, request, period)
  const values = sqlValues(db, description, session, request, period)
  // Dashboards may have stored a sort order that belongs to another list.
  const sort = Object.hasOwn(sorts, request.sort ?? '') ? request.sort! : Object.keys(sorts)[0]!
  const findPage = (limit: number, offset: number, readCondition = 'true') =>
    db
      .find<{ ID: number }>(
        `SELECT ID FROM posts
         WHERE kind = $kind AND isTemplate = 0 AND ${readCondition} AND +quorlID IN (SELECT value FROM json_each($quorls))
           AND ${conditions.join(' AND ')} AND ${mayReadPostSql}
         ORDER BY ${sorts[sort]}, ID DESC LIMIT $limit OFFSET $offset`,
        { ...values, limit, offset },
      )
      .map(({ ID }) => ID)

  const offset = Number(request.first ?? 0)
  if (sort !== 'unreadFirst') return findPage(limit, offset)

  // Unread posts come first. Each query reads its index in order and stops after the page, while a single query would
  // have to sort all rows.
  const unread = findPage(offset + limit, 0, `NOT ${isReadSql}`)
  const unreadOnPage = unread.slice(offset)
  const remainingSpace = limit - unreadOnPage.length
  if (!remainingSpace) return unreadOnPage
  const readOffset = Math.max(0, offset - unread.length)
  return [...unreadOnPage, ...findPage(remainingSpace, readOffset, isReadSql)]
}
