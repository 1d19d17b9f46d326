import type { ArticleComparisonAnswer, ArticleRecord, ArticleVersion, VersionNumber } from '@api/posts/articles.ts'
import { articles } from './articles.ts'

/** Two versions in one text. */
export interface Comparison {
  versions: [VersionNumber, VersionNumber]
  text: ArticleComparisonAnswer['versionComparison']
}

/** What names this very text, without its later small changes. */
export const numberOf = ({ version, subversion = 0 }: ArticleVersion): VersionNumber => `${version}.${subversion}`

/** As people read it. */
export const shownNumber = (number: VersionNumber) => String(number).replace(/\.0$/, '')

export const compareVersions = async (
  article: ArticleRecord,
  a: VersionNumber,
  b: VersionNumber,
): Promise<Comparison> => ({
  versions: [a, b],
  text: await articles.compare(article, a, b),
})
