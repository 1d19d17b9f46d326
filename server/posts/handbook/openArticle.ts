import type { ArticleRight } from '../../../api/posts/articles.ts'
import type { Id } from '../../../api/common.ts'
import { sessionOf, type Asker } from '../../core/house/access.ts'
import { Refusal } from '../../core/refusal.ts'
import { openEntry } from '../../entries/openEntry.ts'
import { articleRights, partIn } from './rights.ts'
import { articleRow, type ArticleRow } from './rows.ts'

export type One = { Params: { ID: Id } }

/** An article that this person may read from where she is. */
export const openArticle = (asker: Asker, ID: Id): ArticleRow =>
  articleRow(asker.server.db, openEntry(asker, { kind: 'article', ID: Number(ID), dayID: 0 }).ID)!

/** The same for something that not every reader may do. */
export function openWithRight(asker: Asker, ID: Id, ...rights: ArticleRight[]): ArticleRow {
  const article = openArticle(asker, ID)
  const own = articleRights(partIn(asker.server.db, article, sessionOf(asker).userID))
  if (!rights.some(right => own[right])) throw new Refusal(403, 'You may not change this article.')
  return article
}

export const openToChange = (asker: Asker, ID: Id) => openWithRight(asker, ID, 'edit')
