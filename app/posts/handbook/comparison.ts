import type { ArticleComparisonAnswer, ArticleRecord } from '@api/articles.ts'
import { articles } from './articles.ts'

/** Two versions in one text. */
export interface Comparison {
  versions: [number, number]
  text: ArticleComparisonAnswer['versionComparison']
}

export const compareVersions = async (article: ArticleRecord, a: number, b: number): Promise<Comparison> => ({
  versions: [a, b],
  text: await articles.compare(article, a, b),
})
