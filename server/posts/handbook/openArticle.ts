import type { ArticleRight } from '../../../api/posts/articles.ts'
import type { Id } from '../../../api/common.ts'
import { sessionOf, type RequestContext } from '../../core/org/access.ts'
import { HttpError } from '../../core/httpError.ts'
import { requireEntry } from '../../entries/requireEntry.ts'
import { articleRights, relationTo } from './rights.ts'
import { articleRow, type ArticleRow } from './rows.ts'

export type ByID = { Params: { ID: Id } }

/** Returns an article, or throws if the user may not read it in this session. */
export const openArticle = (request: RequestContext, ID: Id): ArticleRow =>
  articleRow(request.server.db, requireEntry(request, { kind: 'article', ID: Number(ID), dayID: 0 }).ID)!

/** Returns an article, or throws if the user has none of these rights. */
export function requireArticleRight(request: RequestContext, ID: Id, ...rights: ArticleRight[]): ArticleRow {
  const article = openArticle(request, ID)
  const granted = articleRights(relationTo(request.server.db, article, sessionOf(request).userID))
  if (!rights.some(right => granted[right])) throw new HttpError(403, 'You may not change this article.')
  return article
}

export const requireEditableArticle = (request: RequestContext, ID: Id) => requireArticleRight(request, ID, 'edit')
