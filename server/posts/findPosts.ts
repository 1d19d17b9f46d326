import { hasValue } from '../../api/common.ts'
import type { PostListRequest } from '../../api/posts/posts.ts'
import type { Session } from '../core/accounts/sessions.ts'
import type { Database } from '../core/data/database.ts'
import { visibleQuorls } from '../core/house/directory.ts'
import { timezoneOf } from '../core/house/people.ts'
import { nodesBelow } from '../core/house/trees.ts'
import { id, record, single, text, textOrNull } from '../core/requests/schemas.ts'
import { periodOf } from '../core/time/period.ts'
import type { PostDescription } from './postDescription.ts'
import { mayReadPost, reaches } from './rights.ts'

const reader = (column: string) =>
  `coalesce((SELECT ${column} FROM entryReaders
     WHERE entryReaders.kind = posts.kind AND entryID = posts.ID AND userID = $reader), 0)`

const isRead = `EXISTS (SELECT 1 FROM entryReaders
  WHERE entryReaders.kind = posts.kind AND entryID = posts.ID AND userID = $reader AND readTime)`

/**
 * By the second word of the filter: what $person has to do with a post. Where these are few among thousands, they are looked
 * up first.
 */
const parts = new Map([
  ['byMe', 'ID IN (SELECT ID FROM posts WHERE createrID = $person)'],
  ['withMe', 'ID IN (SELECT entryID FROM entryReaders WHERE userID = $person AND kind = $kind AND isObserver = 1)'],
  ['forMe', `createrID != $person AND ${reaches('$person')}`],
  [
    'commented',
    `ID IN (SELECT entryID FROM commentThreads JOIN comments ON threadID = commentThreads.ID
       WHERE kind = $kind AND comments.createrID = $person)`,
  ],
])
const anyPart = `(createrID = $person OR ${reaches('$person')})`

const isArchived = `(${reader('hasArchived')} = 1 OR coalesce(endTime <= unixepoch(), 0))`
/** The same, looked up first as well. */
const ofArchive = `ID IN (
  SELECT entryID FROM entryReaders WHERE userID = $reader AND kind = $kind AND hasArchived = 1
  UNION ALL SELECT ID FROM posts WHERE endTime <= unixepoch())`

/** "/mine/byMe", "/all", "/myArchive", "/unpublished", "/otherUser/forMe" ... */
function conditionsOf(filter = '/mine'): string[] {
  const [, place = '', part = ''] = filter.split('/')
  // Whatever she may read can be put away, also what isn't for her.
  const isWhole = place === 'all' || filter === '/myArchive'
  if (place === 'unpublished') return ['createTime > unixepoch()']
  return [
    // Nearly all are out already: with the plus, the list is read in its order and ends with the first page.
    '+createTime <= unixepoch()',
    place === 'myArchive' ? ofArchive : `NOT ${isArchived}`,
    ...(isWhole ? [] : [parts.get(part) ?? anyPart]),
  ]
}

/** By what the posts of a kind are listed. */
export const listRequest = ({ filters = {} }: PostDescription) =>
  record(
    {},
    {
      filter: text(50),
      sort: textOrNull(30),
      quorlID: id,
      userID: id,
      otherUserID: id,
      groupID: id,
      templateCategoryID: id,
      ID: id,
      first: id,
      singleItem: single,
      unreadOnly: single,
      periodStart: textOrNull(30),
      periodEnd: textOrNull(30),
      ...Object.fromEntries(Object.keys(filters).map(name => [name, { anyOf: [textOrNull(50), id] }])),
    },
  )

export type ListRequest = PostListRequest & Record<string, unknown>

/**
 * The posts that somebody may read and has asked for, in the order that she wants. Only their numbers: to put the texts of
 * thousands in order would take longer than all else.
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
  const chosen = Object.keys(filters).filter(name => request[name])
  const conditions = hasValue(request.singleItem)
    ? ['ID = $ID']
    : [
        ...conditionsOf(request.filter),
        ...(groupID ? ['ID IN (SELECT postID FROM postRecipients WHERE groupID = $group)'] : []),
        ...(templateCategoryID
          ? [`templateID IN (SELECT ID FROM templates WHERE categoryID IN (SELECT value FROM json_each($categories)))`]
          : []),
        ...(hasValue(request.unreadOnly) ? [`${reader('readTime')} = 0`] : []),
        ...(start === undefined ? [] : ['createTime >= $start']),
        ...(end === undefined ? [] : ['createTime < $end']),
        ...chosen.map(name => filters[name]!),
      ]
  // Dashboards also keep the orders of other lists.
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
    ...Object.fromEntries(chosen.map(name => [name, String(request[name])])),
  }
  const find = (limit: number, offset: number, also = 'true') =>
    db
      .find<{ ID: number }>(
        `SELECT ID FROM posts
         WHERE kind = $kind AND isTemplate = 0 AND ${also} AND +quorlID IN (SELECT value FROM json_each($quorls))
           AND ${conditions.join(' AND ')} AND ${mayReadPost}
         ORDER BY ${sorts[sort]}, ID DESC LIMIT $limit OFFSET $offset`,
        { ...values, limit, offset },
      )
      .map(({ ID }) => ID)

  const first = Number(request.first ?? 0)
  if (sort !== 'unreadFirst') return find(limit, first)
  // Each half is read in the order of its index and ends with the page; together they would all have to be sorted.
  const unread = find(first + limit, 0, `NOT ${isRead}`)
  const missing = first + limit - unread.length
  const read = missing > 0 ? find(Math.min(missing, limit), Math.max(first - unread.length, 0), isRead) : []
  return [...unread.slice(first), ...read]
}
