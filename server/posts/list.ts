import { postFormatOf, type PostList } from '../../api/posts/posts.ts'
import type { TagCloud } from '../../api/account/settings.ts'
import type { FastifyInstance } from 'fastify'
import { visibleQuorls } from '../core/org/directory.ts'
import { sessionOf } from '../core/org/access.ts'
import { findPosts, listRequest, type ListRequest } from './findPosts.ts'
import type { PostDescription } from './postDescription.ts'
import { listRecords } from './records.ts'
import { mayReadPostSql } from './rights.ts'
import { postInList } from './rows.ts'
import { tagCloud } from '../entries/tagCloud.ts'

const pageSize = 20

/** Routes for the list of one kind of post. */
export function postListRoutes(app: FastifyInstance, description: PostDescription) {
  const { db } = app
  const { kind } = description
  const { path, list } = postFormatOf(kind)

  app.post<{ Body: ListRequest }>(
    `/${path}.json`,
    { schema: { body: listRequest(description) } },
    (request): PostList => {
      const session = sessionOf(request)
      // One more than the page shows whether there are more.
      const postIDs = findPosts(db, description, session, request.body, pageSize + 1)
      const posts = postIDs.slice(0, pageSize).map(ID => postInList(db, ID)!)
      return {
        success: true,
        [list]: listRecords(db, description, posts, session.userID),
        next: Number(request.body.first ?? 0) + pageSize,
        showMore: postIDs.length > pageSize,
      }
    },
  )

  /** Returns the tags of the posts that the user may read, with their frequency. */
  app.get(`/${path}/getTagCloud`, (request): TagCloud => {
    const session = sessionOf(request)
    const rows = db.find<{ tags: string }>(
      `SELECT tags FROM posts
       WHERE kind = $kind AND isTemplate = 0 AND tags != '' AND quorlID IN (SELECT value FROM json_each($quorls))
         AND ${mayReadPostSql}`,
      { kind, reader: session.userID, quorls: JSON.stringify(visibleQuorls(db, session).accessibleIDs) },
    )
    return tagCloud(rows.map(({ tags }) => tags))
  })
}
