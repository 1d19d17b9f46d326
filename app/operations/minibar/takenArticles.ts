import type { RoomMinibar } from '@api/operations/minibar.ts'

/** How many pieces of which article somebody has counted, by minibar and article. */
export type Taken = Record<string, number>

export const keyOf = (bar: Pick<RoomMinibar, 'ID'>, article: { ID: RoomMinibar['ID'] }) => `${bar.ID} ${article.ID}`

/** What goes to the server for one minibar. */
export const chargesOf = (bar: RoomMinibar, taken: Taken) =>
  bar.articles.flatMap(article => {
    const count = taken[keyOf(bar, article)] ?? 0
    return count > 0 ? [{ articleID: article.ID, count }] : []
  })

export function sumOf(bars: RoomMinibar[], taken: Taken) {
  const lines = bars.flatMap(bar =>
    bar.articles.map(article => ({ count: taken[keyOf(bar, article)] ?? 0, price: article.price })),
  )
  return {
    count: lines.reduce((all, { count }) => all + count, 0),
    price: lines.reduce((all, { count, price }) => all + count * price, 0),
  }
}
