import { hasValue } from '../../api/common.ts'
import { wordsOfPost, type PostList, type PostListRequest } from '../../api/posts.ts'
import type { TagCloud } from '../../api/settings.ts'
import type { FastifyInstance } from 'fastify'
import { sessionOf } from '../core/access.ts'
import { visibleQuorls } from '../core/directory.ts'
import { timezoneOf } from '../core/people.ts'
import { periodOf } from '../core/period.ts'
import { id, record, single, text, textOrNull } from '../core/schemas.ts'
import type { PostDescription } from './postDescription.ts'
import { listRecords } from './records.ts'
import { mayReadPost, reaches } from './rights.ts'
import type { PostRow } from './rows.ts'

const pageSize = 20

const reader = (column: string, person = '$reader') =>
  `coalesce((SELECT ${column} FROM entryReaders
     WHERE entryReaders.kind = posts.kind AND entryID = posts.ID AND userID = ${person}), 0)`

/** By the second word of the filter: what $person has to do with a post. */
const parts = new Map([
  ['byMe', 'createrID = $person'],
  ['withMe', `${reader('isObserver', '$person')} = 1`],
  ['forMe', `createrID != $person AND ${reaches('$person')}`],
  [
    'commented',
    `EXISTS (SELECT 1 FROM commentThreads JOIN comments ON threadID = commentThreads.ID
       WHERE commentThreads.kind = posts.kind AND entryID = posts.ID AND comments.createrID = $person)`,
  ],
])
const anyPart = `(createrID = $person OR ${reaches('$person')})`

const isArchived = `(${reader('hasArchived')} = 1 OR coalesce(endTime <= unixepoch(), 0))`

/** "/mine/byMe", "/all", "/myArchive", "/unpublished", "/otherUser/forMe" ... */
function conditionsOf(filter = '/mine'): string[] {
  const [, place = '', part = ''] = filter.split('/')
  if (place === 'unpublished') return ['createTime > unixepoch()']
  return [
    'createTime <= unixepoch()',
    place === 'myArchive' ? isArchived : `NOT ${isArchived}`,
    ...(place === 'all' ? [] : [parts.get(part) ?? anyPart]),
  ]
}

/** The list of one kind of post. */
export function postList(app: FastifyInstance, description: PostDescription) {
  const { db } = app
  const { kind, sorts, filters = {} } = description
  const { path, list } = wordsOfPost(kind)
  const own = Object.fromEntries(Object.keys(filters).map(name => [name, textOrNull(50)]))
  const [usual] = Object.keys(sorts)
  const schema = record(
    {},
    {
      filter: text(50),
      sort: { enum: [...Object.keys(sorts), ''] },
      quorlID: id,
      userID: id,
      otherUserID: id,
      groupID: id,
      ID: id,
      first: id,
      singleItem: single,
      unreadOnly: single,
      periodStart: textOrNull(30),
      periodEnd: textOrNull(30),
      ...own,
    },
  )

  app.post<{ Body: PostListRequest & Record<string, unknown> }>(
    `/${path}.json`,
    { schema: { body: schema } },
    (request): PostList => {
      const { body } = request
      const { userID } = sessionOf(request)
      const { open } = visibleQuorls(db, sessionOf(request))
      const { start, end } = periodOf(timezoneOf(db, userID), body)
      const chosen = Object.keys(filters).filter(name => body[name])
      const offset = Number(body.first ?? 0)
      const conditions = hasValue(body.singleItem)
        ? ['ID = $ID']
        : [
            ...conditionsOf(body.filter),
            ...(body.groupID ? ['ID IN (SELECT postID FROM postRecipients WHERE groupID = $group)'] : []),
            ...(hasValue(body.unreadOnly) ? [`${reader('readTime')} = 0`] : []),
            ...(start === undefined ? [] : ['createTime >= $start']),
            ...(end === undefined ? [] : ['createTime < $end']),
            ...chosen.map(name => filters[name]!),
          ]
      const rows = db.find<PostRow>(
        `SELECT * FROM posts
         WHERE kind = $kind AND isTemplate = 0 AND quorlID IN (SELECT value FROM json_each($quorls))
           AND ${conditions.join(' AND ')} AND ${mayReadPost}
         ORDER BY ${sorts[body.sort || usual!]}, ID DESC LIMIT ${pageSize + 1} OFFSET $offset`,
        {
          kind,
          quorls: JSON.stringify(body.quorlID ? open.filter(ID => ID === Number(body.quorlID)) : open),
          reader: userID,
          person: Number(body.userID ?? body.otherUserID ?? userID),
          group: Number(body.groupID ?? 0),
          ID: Number(body.ID ?? 0),
          start: start ?? 0,
          end: end ?? 0,
          offset,
          ...Object.fromEntries(chosen.map(name => [name, String(body[name])])),
        },
      )
      return {
        success: true,
        [list]: listRecords(db, description, rows.slice(0, pageSize), userID),
        next: offset + pageSize,
        showMore: rows.length > pageSize,
      }
    },
  )

  /** The tags of the posts that a person may read, with their numbers. */
  app.get(`/${path}/getTagCloud`, (request): TagCloud => {
    const session = sessionOf(request)
    const rows = db.find<{ tags: string }>(
      `SELECT tags FROM posts
       WHERE kind = $kind AND isTemplate = 0 AND tags != '' AND quorlID IN (SELECT value FROM json_each($quorls))
         AND ${mayReadPost}`,
      { kind, reader: session.userID, quorls: JSON.stringify(visibleQuorls(db, session).open) },
    )
    const tags = rows.flatMap(row => row.tags.split(',')).map(tag => tag.trim())
    const uses = Map.groupBy(tags.filter(Boolean), tag => tag)
    return { success: true, tagCloud: Object.fromEntries([...uses].map(([tag, { length }]) => [tag, length])) }
  })
}
