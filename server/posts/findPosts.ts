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
  const [, scope = '', part = ''] = filter.split('/')
  // The archive isn't limited to posts that involve the user, because users can archive all posts that they may read.
  const isWhole = scope === 'all' || filter === '/myArchive'
  if (scope === 'unpublished') return ['createTime > unixepoch()']
  return [
    // Nearly all posts are published already. The plus keeps SQLite from using an index here, so that it reads the list
    // in its order and stops after the first page.
    '+createTime <= unixepoch()',
    scope === 'myArchive' ? archivedIdsSql : `NOT ${isArchivedSql}`,
    ...(isWhole ? [] : [involvementSql.get(part) ?? isInvolvedSql]),
  ]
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

/**
 * Returns the IDs of the posts that match the request and that the user may read, in the requested order. Only the IDs,
 * because sorting thousands of texts would be slow.
 */
export function findPosts(
  db: Database,
  { kind, sorts, filters = {} }: PostDescription,
  session: Session,
  request: ListRequest,
  limit: number,
): number[] {
  const { open } = visibleQuorls(db, session)
  const { start, end } = periodOf(timezoneOf(db, session.userID), request)
  const { quorlID, groupID, templateCategoryID } = request
  const usedFilters = Object.keys(filters).filter(name => request[name])
  const conditions = hasValue(request.singleItem)
    ? ['ID = $ID']
    : [
        ...conditionsOf(request.filter),
        ...(groupID ? ['ID IN (SELECT postID FROM postRecipients WHERE groupID = $group)'] : []),
        ...(templateCategoryID
          ? [`templateID IN (SELECT ID FROM templates WHERE categoryID IN (SELECT value FROM json_each($categories)))`]
          : []),
        ...(hasValue(request.unreadOnly) ? [`${readerSql('readTime')} = 0`] : []),
        ...(start === undefined ? [] : ['createTime >= $start']),
        ...(end === undefined ? [] : ['createTime < $end']),
        ...usedFilters.map(name => filters[name]!),
      ]
  // Dashboards may have stored a sort order that belongs to another list.
  const sort = Object.hasOwn(sorts, request.sort ?? '') ? request.sort! : Object.keys(sorts)[0]!
  const values = {
    kind,
    quorls: JSON.stringify(quorlID ? open.filter(ID => ID === Number(quorlID)) : open),
    reader: session.userID,
    person: Number(request.userID ?? request.otherUserID ?? session.userID),
    group: Number(groupID ?? 0),
    categories: JSON.stringify(templateCategoryID ? nodesBelow(db, Number(templateCategoryID)) : []),
    ID: Number(request.ID ?? 0),
    start: start ?? 0,
    end: end ?? 0,
    ...Object.fromEntries(usedFilters.map(name => [name, String(request[name])])),
  }
  const find = (limit: number, offset: number, condition = 'true') =>
    db
      .find<{ ID: number }>(
        `SELECT ID FROM posts
         WHERE kind = $kind AND isTemplate = 0 AND ${condition} AND +quorlID IN (SELECT value FROM json_each($quorls))
           AND ${conditions.join(' AND ')} AND ${mayReadPostSql}
         ORDER BY ${sorts[sort]}, ID DESC LIMIT $limit OFFSET $offset`,
        { ...values, limit, offset },
      )
      .map(({ ID }) => ID)

  const first = Number(request.first ?? 0)
  if (sort !== 'unreadFirst') return find(limit, first)
  // Unread posts come first. Each query reads its index in order and stops after the page, while a single query would
  // have to sort all rows.
  const unread = find(first + limit, 0, `NOT ${isReadSql}`)
  const missing = first + limit - unread.length
  const read = missing > 0 ? find(Math.min(missing, limit), Math.max(first - unread.length, 0), isReadSql) : []
  return [...unread.slice(first), ...read]
}
