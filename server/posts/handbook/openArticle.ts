import type { ArticleRight } from '../../../api/posts/articles.ts'
import type { Id } from '../../../api/common.ts'
import { sessionOf, type Asker } from '../../core/house/access.ts'
import { Refusal } from '../../core/refusal.ts'
import { openEntry } from '../../entries/openEntry.ts'
import { articleRights, partIn } from './rights.ts'
import { articleRow, type ArticleRow } from './rows.ts'

export type ByID = { Params: { ID: Id } }

/** Returns an article, or throws if the user may not read it in this session. */
export const openArticle = (asker: Asker, ID: Id): ArticleRow =>
  articleRow(asker.server.db, openEntry(asker, { kind: 'article', ID: Number(ID), dayID: 0 }).ID)!

/** Returns an article, or throws if the user has none of these rights. */
export function requireArticleRight(asker: Asker, ID: Id, ...rights: ArticleRight[]): ArticleRow {
  const article = openArticle(asker, ID)
  const granted = articleRights(partIn(asker.server.db, article, sessionOf(asker).userID))
  if (!rights.some(right => granted[right])) throw new Refusal(403, 'You may not change this article.')
  return article
}

export const openToChange = (asker: Asker, ID: Id) => requireArticleRight(asker, ID, 'edit')
