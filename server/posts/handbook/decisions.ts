import type {
  ApproveArticleRequest,
  DeletionApprovalRequest,
  DeletionApprovalsAnswer,
  DiscardChangesAnswer,
} from '../../../api/posts/articles.ts'
import { hasValue, type Answer, type Id } from '../../../api/common.ts'
import { titleSortKey } from '../../../api/texts/words.ts'
import type { FastifyInstance, FastifyRequest } from 'fastify'
import { isAdmin } from '../../core/org/rights.ts'
import { sessionOf } from '../../core/org/access.ts'
import { outdatedVersionError, HttpError } from '../../core/httpError.ts'
import { idSchema, objectSchema, nullableStringSchema } from '../../core/requests/schemas.ts'
import { unixNow } from '../../core/time/time.ts'
import { recordChange } from '../../entries/editing/edits.ts'
import { resolveActionRequests, notify } from '../../entries/notifications/notify.ts'
import { findReader } from '../../entries/readers.ts'
import { cleanHtml } from '../../entries/richText.ts'
import { approvalsNeeded, approve } from './approvals.ts'
import { articleEntry, removeArticle } from './articleKind.ts'
import { approveDeletion, deletionApprovalsOf, deletionApprovalsNeeded } from './deletions.ts'
import { openArticle, requireArticleRight, type ByID } from './openArticle.ts'
import { pendingVersion } from './records.ts'
import { relationTo } from './rights.ts'
import { resolveApprovalRequests, requestApproval } from './notify.ts'
import { articleRef, articleRow, versionRow, type ArticleRow, type VersionRow } from './rows.ts'

const oneArticle = { articleID: idSchema }
const yesOrNo = [true, false, 1, 0, '1', '0']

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
      if (version?.approval !== 'pending') throw new HttpError(409, 'This has been decided already')
      // The author may have changed the version since the approver has loaded it.
      const readTime = versionTime ?? findReader(db, articleRef(article), userID)?.readTime ?? 0
      if (readTime < version.createTime) throw outdatedVersionError()
      db.transaction(() => {
        // Other forms that are open for this article are based on the previous version, so saving them must cause an
        // edit conflict.
        recordChange(request, articleRef(article))
        if (hasValue(approval)) return approve(db, article, version, userID)
        resolveApprovalRequests(db, article)
        const feedback = { createrID: userID, createTime: unixNow(), text: cleanHtml(infoText ?? '') }
        db.run('DELETE FROM versionApprovals WHERE versionID = ?', version.ID)
        db.update('articleVersions', version.ID, { approval: 'declined', feedback: JSON.stringify(feedback) })
        notify(db, { entry: articleEntry(db, article), action: 'decline', userID }, [version.createrID])
      })
      return { success: true }
    },
  )

  /**
   * If an approver has edited the author's version and thereby replaced it by `version`, returns the author's version.
   */
  const replacedVersion = ({ ID, isPublished, currentID }: ArticleRow, version: VersionRow) =>
    db.get<Pick<VersionRow, 'ID' | 'title' | 'feedback'>>(
      `SELECT ID, title, feedback FROM articleVersions WHERE articleID = ? AND ID < ? AND ID > ?
       ORDER BY ID DESC LIMIT 1`,
      ID,
      version.ID,
      isPublished ? currentID : 0,
    )
  function restorePending(article: ArticleRow, { ID, title, feedback }: Pick<VersionRow, 'ID' | 'title' | 'feedback'>) {
    const shown = article.isPublished ? {} : { currentID: ID, title, words: titleSortKey(title) }
    db.update('articles', article.ID, { ...shown, pendingID: ID })
    if (feedback) return
    db.update('articleVersions', ID, { approval: 'pending' })
    // Requests for the earlier version were resolved meanwhile, so approvers are asked again.
    requestApproval(db, article, versionRow(db, ID)!, approvalsNeeded(db, article), unixNow() + 1)
  }

  // Pending changes can be withdrawn by their author, and by approvers.
  app.post(
    '/article/finallyDeclineArticle',
    { schema: { body: objectSchema<{ articleID: Id }>(oneArticle) } },
    (request): DiscardChangesAnswer => {
      const { userID } = sessionOf(request)
      const article = openArticle(request, request.body.articleID)
      const version = pendingVersion(db, article, relationTo(db, article, userID), userID)
      if (!version) throw new HttpError(409, 'This has been decided already')
      const previous = replacedVersion(article, version)
      const deletesArticle = !article.isPublished && !previous
      db.transaction(() => {
        if (deletesArticle) return removeArticle(db, article.ID)
        recordChange(request, articleRef(article))
        resolveApprovalRequests(db, article)
        db.update('articles', article.ID, { pendingID: null })
        if (previous) restorePending(article, previous)
        db.run('DELETE FROM articleVersions WHERE ID = ?', version.ID)
      })
      return { success: true, ...(deletesArticle && { articleDeleted: true }) }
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
      throw new HttpError(403, 'You are not allowed to do this.')
    return article
  }

  app.post<ByID>('/article.json/:ID/getDeletionApprovals', (request): DeletionApprovalsAnswer => {
    const article = requireAdministrator(request)
    return {
      success: true,
      deletionApprovals: deletionApprovalsOf(db, article).map(one => ({ ...one, reviewResult: 'approveDeletion' })),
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
      if (!trashUserID) throw new HttpError(409, 'This has been decided already')
      db.transaction(() => {
        if (hasValue(approval) && approval !== 'declineDeletion') return approveDeletion(db, article, userID)
        db.run('DELETE FROM deletionApprovals WHERE articleID = ?', article.ID)
        db.update('articles', article.ID, { trashUserID: null })
        resolveActionRequests(db, articleRef(article), { actions: ['discard'] })
        notify(db, { entry: articleEntry(db, article), action: 'decline', userID }, [trashUserID])
      })
      return deletionResponse(article)
    },
  )
}
