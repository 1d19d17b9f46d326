/*
 * Collects the requests for minibars, their types and their products, so that callers don't handle
 * paths. Reads send a query directly, whereas edits go through `change`, which adds the `minibar/`
 * prefix. Lists for display use `postc`, and `listFresh` uses `post` where outdated values would
 * be sent back.
 */
import { ajax } from '@/core/requests/ajax.ts'
import type { Answer, Id } from '@api/common.ts'
import type {
  MinibarArticle,
  MinibarCharge,
  MinibarType,
  RoomMinibars,
  SaveTypeRequest,
} from '@api/operations/minibar.ts'

type TypeList = Answer & { listTypes: MinibarType[] }
type ArticleList = Answer & { listArticles: MinibarArticle[] }

const change = <Reply extends Answer>(path: string, body: object = {}) => ajax(`minibar/${path}`).change<Reply>(body)

export const minibarApi = {
  searchMinibar: (unitID: Id) => ajax('minibar/searchMinibar').postc<RoomMinibars>({ unitID }),
  listCharges: (unitID: Id) =>
    ajax('minibar/listCharges').postc<Answer & { listMinibarCharges: MinibarCharge[] }>({ unitID }),
  resetMinibarStock: (body: { minibarID: Id; typeID: Id; unitID: Id }) =>
    change(`resetMinibarStock/${body.minibarID}`, body),

  listTypes: (quorlID: Id) => ajax('minibar/listTypes').postc<TypeList>({ quorlID }),
  listArticles: (quorlID: Id) => ajax('minibar/listArticles').postc<ArticleList>({ quorlID }),
  /** Loads types and products without the cache, because a form sends back all values that it was filled with. */
  async listFresh(quorlID: Id) {
    // Both requests run at the same time, and if either fails, the whole call fails.
    const [types, articles] = await Promise.all([
      ajax('minibar/listTypes').post<TypeList>({ quorlID }),
      ajax('minibar/listArticles').post<ArticleList>({ quorlID }),
    ])
    // Both lists survive the merge because their names differ. Fields that both answers share,
    // such as those of `Answer`, come from the articles.
    return { ...types, ...articles }
  },
  listCommodities: () =>
    ajax('minibar/listCommodities').post<Answer & { listCommodities: { ID: Id; name: string }[] }>({}),
  // The ID decides between editing and creating. It goes into the path and is left out of the
  // body.
  saveArticle: ({ ID, ...article }: Omit<MinibarArticle, 'ID'> & { ID?: Id; quorlID: Id }) =>
    ID ? change(`editArticle/${ID}`, article) : change('createArticle', article),
  deleteArticle: (ID: Id) => change(`deleteArticle/${ID}`),
  updateTypeLinkedArticles: (type: SaveTypeRequest) => change('saveMinibarType', type),
  deleteType: (ID: Id) => change(`deleteType/${ID}`),
}
