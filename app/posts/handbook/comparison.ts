import type { ArticleComparisonAnswer, ArticleVersion, VersionNumber } from '@api/posts/articles.ts'

/** Two versions in one text. */
export type Comparison = ArticleComparisonAnswer['versionComparison']

/** What names this very text, without its later small changes. */
export const numberOf = ({ version, subversion = 0 }: ArticleVersion): VersionNumber => `${version}.${subversion}`

/** As people read it. */
export const shownNumber = (number: VersionNumber) => String(number).replace(/\.0$/, '')
