import type { ArticleComparisonAnswer, ArticleVersion, VersionNumber } from '@api/posts/articles.ts'

/** The differences between two versions, marked in one text. */
export type VersionComparison = ArticleComparisonAnswer['versionComparison']

/** Version number including small changes, such as "3.1". */
export const fullVersionNumber = ({ version, subversion = 0 }: ArticleVersion): VersionNumber =>
  `${version}.${subversion}`

/** Version number for display: "3.0" becomes "3". */
export const displayVersion = (number: VersionNumber) => String(number).replace(/\.0$/, '')
