import type { ArticleAnswer } from '../../../api/posts/articles.ts'
import type { Answer, Id } from '../../../api/common.ts'
import type { RightsOverview } from '../../../api/rights.ts'
import type { FastifyInstance } from 'fastify'
import { sessionOf } from '../../core/org/access.ts'
import { readTime } from '../../core/requests/readTime.ts'
import { HttpError } from '../../core/httpError.ts'
import { idSchema, objectSchema } from '../../core/requests/schemas.ts'
import { unixNow } from '../../core/time/time.ts'
import { editingOf } from '../../entries/editing/editLocks.ts'
import { remindInBatches } from '../../entries/notifications/notify.ts'
import { markEntryRead, setReaderFlag } from '../../entries/readers.ts'
import { approvalsNeeded, nextReview } from './approvals.ts'
import { articleEntry } from './articleKind.ts'
import { approvalRule, categoryPath } from './categoryTree.ts'
import { openArticle, requireArticleRight, type ByID } from './openArticle.ts'
import { articleRecord, hasRead, pendingVersion } from './records.ts'
import { articleRights, mayRead, relationTo } from './rights.ts'
import { articleRef, versionRow } from './rows.ts'
import { resolveReviewRequests } from './notify.ts'
import { markVersionRead } from './versionReaders.ts'
import { articlePermissions } from './permissions.ts'

/** Routes for a single article. */
export function singleArticleRoutes(app: FastifyInstance) {
  const { db } = app

  app.get<ByID & { Querystring: { background?: string } }>('/article.json/:ID', (request): ArticleAnswer => {
    const { userID } = sessionOf(request)
    const row = openArticle(request, request.params.ID)
    const relation = relationTo(db, row, userID)
    // Create the record before marking the article as read, since it says whether the article was new to the user.
    const article = articleRecord(db, row, userID)
    // An article that the app prefetches in the background doesn't count as read.
    if (!request.query.background) {
      const until = readTime(request)
      markEntryRead(db, articleRef(row), userID, until)
      db.tryToWrite(() => markVersionRead(db, row, userID, until))
    }
    const { permission } = approvalRule(categoryPath(db, row.categoryID))
    const feedback = pendingVersion(db, row, relation, userID)?.feedback
    return {
      success: true,
      article,
      currentUserRights: articleRights(relation),
      attachements: article.curentVersion.attachements,
      approvalPermission: permission,
      approvalCount: approvalsNeeded(db, row),
      feedback: feedback ? JSON.parse(feedback) : null,
      ...editingOf(db, articleRef(row), userID),
    }
  })

  app.get<ByID>('/article.json/:ID/rights', (request): RightsOverview =>
    articlePermissions(db, requireArticleRight(request, request.params.ID, 'edit')),
  )

  const flagRoutes = [
    { name: 'observe', flag: 'isObserver', value: true },
    { name: 'ignore', flag: 'isIgnorer', value: true },
    { name: 'unignore', flag: 'isIgnorer', value: false },
  ] as const
  for (const { name, flag, value } of flagRoutes) {
    app.post(
      `/article/${name}`,
      { schema: { body: objectSchema<{ id: Id }>({ id: idSchema }) } },
      (request): Answer => {
        const article = openArticle(request, request.body.id)
        setReaderFlag(db, articleRef(article), sessionOf(request).userID, flag, value)
        return { success: true }
      },
    )
  }

  app.post<ByID & { Body: { unreadID: Id[] } }>(
    '/article/remind/:ID/',
    {
      schema: {
        body: objectSchema<{ unreadID: Id[] }>({ unreadID: { type: 'array', items: idSchema, maxItems: 10_000 } }),
      },
    },
    async (request): Promise<Answer> => {
      const article = requireArticleRight(request, request.params.ID, 'edit', 'approve')
      if (!article.isPublished) throw new HttpError(400, 'Nobody can read this article yet')
      const entryActivity = { entry: articleEntry(db, article), userID: sessionOf(request).userID }
      const current = versionRow(db, article.currentID)!
      // Skip users who have read the article since the list of those who haven't was loaded.
      const isUnread = (readerID: number) =>
        !hasRead(db, article, current, readerID) && mayRead(db, article.ID, readerID)
      await remindInBatches(db, entryActivity, request.body.unreadID.map(Number), isUnread)
      return { success: true }
    },
  )

  app.post(
    '/article/updateReview',
    { schema: { body: objectSchema<{ articleID: Id }>({ articleID: idSchema }) } },
    (request): Answer => {
      const article = requireArticleRight(request, request.body.articleID, 'edit', 'approve')
      db.transaction(() => {
        db.update('articles', article.ID, nextReview(article.reviewInterval, unixNow()))
        resolveReviewRequests(db, article)
      })
      return { success: true }
    },
  )
}
