import type {
  ApproveArticleRequest,
  DeletionApprovalRequest,
  DeletionApprovalsAnswer,
  DiscardChangesAnswer,
} from '../../../api/posts/articles.ts'
import { hasValue, type Answer, type Id } from '../../../api/common.ts'
import type { FastifyInstance, FastifyRequest } from 'fastify'
import type { Database } from '../../core/data/database.ts'
import { isAdmin } from '../../core/org/rights.ts'
import { sessionOf } from '../../core/org/access.ts'
import { outdatedVersionError, HttpError } from '../../core/httpError.ts'
import { idSchema, objectSchema, nullableStringSchema } from '../../core/requests/schemas.ts'
import { unixNow } from '../../core/time/time.ts'
import { recordChange } from '../../entries/editing/edits.ts'
import { resolveActionRequests, notify } from '../../entries/notifications/notify.ts'
import { findReader } from '../../entries/readers.ts'
import { cleanHtml } from '../../entries/richText.ts'
import { approvalsNeeded, approve, setPendingVersion } from './approvals.ts'
import { articleEntry, removeArticle } from './articleKind.ts'
import { approveDeletion, deletionApprovalsOf, deletionApprovalsNeeded } from './deletions.ts'
import { openArticle, requireArticleRight, type ByID } from './openArticle.ts'
import { pendingVersion } from './records.ts'
import { relationTo } from './rights.ts'
import { resolveApprovalRequests, requestApproval } from './notify.ts'
import { articleRef, articleRow, versionRow, type ArticleRow, type VersionRow } from './rows.ts'

const oneArticle = { articleID: idSchema }
const yesOrNo = [true, false, 1, 0, '1', '0']

/** Declines a pending version, and notifies its author. `reason` is HTML. Call this inside a transaction. */
function declineVersion(db: Database, article: ArticleRow, version: VersionRow, userID: number, reason: string) {
  resolveApprovalRequests(db, article)
  const feedback = { createrID: userID, createTime: unixNow(), text: cleanHtml(reason) }
  db.run('DELETE FROM versionApprovals WHERE versionID = ?', version.ID)
  db.update('articleVersions', version.ID, { approval: 'declined', feedback: JSON.stringify(feedback) })
  notify(db, { entry: articleEntry(db, article), action: 'decline', userID }, [version.createrID])
}

/** An earlier version that becomes the pending one again. `feedback` is set if it was declined by an approver. */
type ReplacedVersion = Pick<VersionRow, 'ID' | 'title' | 'feedback'>

/** If an approver has edited the author's version and thereby replaced it by `version`, returns the author's version. */
const findReplacedVersion = (db: Database, article: ArticleRow, version: VersionRow) =>
  db.get<ReplacedVersion>(
    `SELECT ID, title, feedback FROM articleVersions WHERE articleID = ? AND ID < ? AND ID > ?
     ORDER BY ID DESC LIMIT 1`,
    article.ID,
    version.ID,
    article.isPublished ? article.currentID : 0,
  )

/** Makes the author's version the pending one again. */
function restoreVersion(db: Database, article: ArticleRow, version: ReplacedVersion) {
  setPendingVersion(db, article, version)
  const wasDeclined = version.feedback !== null
  if (wasDeclined) return
  db.update('articleVersions', version.ID, { approval: 'pending' })
  // Requests for the earlier version were resolved meanwhile, so approvers are asked again.
  requestApproval(db, article, versionRow(db, version.ID)!, approvalsNeeded(db, article), unixNow() + 1)
}

/** Rejects the requested deletion of an article, and notifies the user who has requested it. */
function declineDeletion(db: Database, article: ArticleRow, userID: number, requesterID: number) {
  db.run('DELETE FROM deletionApprovals WHERE articleID = ?', article.ID)
  db.update('articles', article.ID, { trashUserID: null })
  resolveActionRequests(db, articleRef(article), { actions: ['discard'] })
  notify(db, { entry: articleEntry(db, article), action: 'decline', userID }, [requesterID])
}

/** Routes for approving or declining new versions and deletions. */
export function articleDecisionRoutes(app: FastifyInstance) {
  const { db } = app

  app.post(
    '/article/approveArticle',
    {
      schema: {
        body: objectSchema<ApproveArticleRequest>(
          { ...oneArticle, approval: { enum: yesOrNo } },
          { versionTime: { type: 'integer' }, infoText: nullableStringSchema(100_000) },
        ),
      },
    },
    (request): Answer => {
      const { articleID, approval, versionTime, infoText } = request.body
      const { userID } = sessionOf(request)
      const article = requireArticleRight(request, articleID, 'approve')
      const version = versionRow(db, article.pendingID)
      if (version?.approval !== 'pending') throw new HttpError(409, 'This has already been decided')
      // The author may have changed the version since the approver has loaded it.
      const readTime = versionTime ?? findReader(db, articleRef(article), userID)?.readTime ?? 0
      if (readTime < version.createTime) throw outdatedVersionError()
      db.transaction(() => {
        // Other forms that are open for this article are based on the previous version, so saving them must cause an
        // edit conflict.
        recordChange(request, articleRef(article))
        if (hasValue(approval)) approve(db, article, version, userID)
        else declineVersion(db, article, version, userID, infoText ?? '')
      })
      return { success: true }
    },
  )

  // Pending changes can be withdrawn by their author, and by approvers.
  app.post(
    '/article/finallyDeclineArticle',
    { schema: { body: objectSchema<{ articleID: Id }>(oneArticle) } },
    (request): DiscardChangesAnswer => {
      const { userID } = sessionOf(request)
      const article = openArticle(request, request.body.articleID)
      const version = pendingVersion(db, article, relationTo(db, article, userID), userID)
      if (!version) throw new HttpError(409, 'This has already been decided')
      const replacedVersion = findReplacedVersion(db, article, version)
      // Without a published version or one to restore, nothing is left of the article.
      if (!article.isPublished && !replacedVersion) {
        db.transaction(() => removeArticle(db, article.ID))
        return { success: true, articleDeleted: true }
      }
      db.transaction(() => {
        recordChange(request, articleRef(article))
        resolveApprovalRequests(db, article)
        db.update('articles', article.ID, { pendingID: null })
        if (replacedVersion) restoreVersion(db, article, replacedVersion)
        db.run('DELETE FROM articleVersions WHERE ID = ?', version.ID)
      })
      return { success: true }
    },
  )

  const deletionResponse = ({ ID }: ArticleRow): DiscardChangesAnswer => ({
    success: true,
    articleDeleted: !articleRow(db, ID),
  })

  function remove(request: FastifyRequest<ByID>): DiscardChangesAnswer {
    const article = requireArticleRight(request, request.params.ID, 'delete')
    db.transaction(() => approveDeletion(db, article, sessionOf(request).userID))
    return deletionResponse(article)
  }
  app.get<ByID>('/article/delete/:ID', { config: { changes: true } }, remove)
  app.post<ByID>('/article/delete/:ID', remove)

  function requireAdministrator(request: FastifyRequest<ByID>): ArticleRow {
    const article = openArticle(request, request.params.ID)
    if (!isAdmin(db, sessionOf(request).userID, article.quorlID))
      throw new HttpError(403, 'You don’t have permission to do this.')
    return article
  }

  app.post<ByID>('/article.json/:ID/getDeletionApprovals', (request): DeletionApprovalsAnswer => {
    const article = requireAdministrator(request)
    return {
      success: true,
      deletionApprovals: deletionApprovalsOf(db, article).map(({ reviewerID }) => ({
        reviewerID,
        reviewResult: 'approveDeletion',
      })),
      deletionApprovalCount: deletionApprovalsNeeded(db, article),
    }
  })

  app.post<ByID & { Body: DeletionApprovalRequest }>(
    '/article.json/:ID/deletionApproval',
    {
      schema: {
        body: objectSchema<DeletionApprovalRequest>({
          approval: { enum: [...yesOrNo, 'approveDeletion', 'declineDeletion'] },
        }),
      },
    },
    (request): DiscardChangesAnswer => {
      const article = requireAdministrator(request)
      const { trashUserID } = article
      const { approval } = request.body
      const { userID } = sessionOf(request)
      if (!trashUserID) throw new HttpError(409, 'This has already been decided')
      const isApproved = hasValue(approval) && approval !== 'declineDeletion'
      db.transaction(() => {
        if (isApproved) approveDeletion(db, article, userID)
        else declineDeletion(db, article, userID, trashUserID)
      })
      return deletionResponse(article)
    },
  )
}
