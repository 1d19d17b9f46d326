import type { RoomMinibar } from '@api/operations/minibar.ts'

/** Number of pieces that the user has entered, by minibar and product. */
export type ArticleCounts = Record<string, number>

export const countKey = (bar: Pick<RoomMinibar, 'ID'>, article: { ID: RoomMinibar['ID'] }) => `${bar.ID} ${article.ID}`

/** The charges of one minibar, as the server expects them. */
export const chargesOf = (bar: RoomMinibar, taken: ArticleCounts) =>
  bar.articles.flatMap(article => {
    const count = taken[countKey(bar, article)] ?? 0
    return count > 0 ? [{ articleID: article.ID, count }] : []
  })

export function totalOf(bars: RoomMinibar[], taken: ArticleCounts) {
  const lines = bars.flatMap(bar =>
    bar.articles.map(article => ({ count: taken[countKey(bar, article)] ?? 0, price: article.price })),
  )
  return {
    count: lines.reduce((all, { count }) => all + count, 0),
    price: lines.reduce((all, { count, price }) => all + count * price, 0),
  }
}
