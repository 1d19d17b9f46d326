import type { ArticleRight } from '../../../api/articles.ts'
import type { Id } from '../../../api/common.ts'
import type { FastifyRequest } from 'fastify'
import { sessionOf } from '../../core/access.ts'
import { Refusal } from '../../core/refusal.ts'
import { openEntry } from '../../entries/openEntry.ts'
import { articleRights, partIn } from './rights.ts'
import { articleRow, type ArticleRow } from './rows.ts'

export type One = { Params: { ID: Id } }

/** An article that this person may read from where she is. */
export const openArticle = (request: FastifyRequest, ID: Id): ArticleRow =>
  articleRow(request.server.db, openEntry(request, { kind: 'article', ID: Number(ID), dayID: 0 }).ID)!

/** The same for something that not every reader may do. */
export function openWithRight(request: FastifyRequest, ID: Id, ...rights: ArticleRight[]): ArticleRow {
  const article = openArticle(request, ID)
  const own = articleRights(partIn(request.server.db, article, sessionOf(request).userID))
  if (!rights.some(right => own[right])) throw new Refusal(403, 'You may not do this with this article')
  return article
}

export const openToChange = (request: FastifyRequest, ID: Id) => openWithRight(request, ID, 'edit')
