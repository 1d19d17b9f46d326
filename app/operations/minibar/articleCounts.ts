import type { RoomMinibar } from '@api/operations/minibar.ts'

/** Number of pieces that the user has entered, by minibar and product. */
export type ArticleCounts = Record<string, number>

export const countKey = (bar: Pick<RoomMinibar, 'ID'>, article: { ID: RoomMinibar['ID'] }) => `${bar.ID} ${article.ID}`

/** The charges of one minibar, as the server expects them. */
export function chargesOf(bar: RoomMinibar, counts: ArticleCounts) {
  const charges = bar.articles.map(article => ({ articleID: article.ID, count: counts[countKey(bar, article)] ?? 0 }))
  return charges.filter(({ count }) => count > 0)
}

/** Returns the number of pieces that the user has entered, and their price. */
export function totalOf(bars: RoomMinibar[], counts: ArticleCounts): { count: number; price: number } {
  const total = { count: 0, price: 0 }
  for (const bar of bars) {
    for (const article of bar.articles) {
      const count = counts[countKey(bar, article)] ?? 0
      total.count += count
      total.price += count * article.price
    }
  }
  return total
}
