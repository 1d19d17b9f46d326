import { sameId } from '@/core/text.ts'
import { isSuperseded, type ArticleAnswer, type ArticleVersion } from '@api/posts/articles.ts'
import type { Id } from '@api/common.ts'

type Shown = Pick<ArticleAnswer, 'article'> & Partial<Pick<ArticleAnswer, 'currentUserRights'>>

/** Whether a new version is waiting for approval. */
export const awaitsApproval = ({ article }: Pick<ArticleAnswer, 'article'>) =>
  article.pendingVersion?.approval === 'pending'

/**
 * Returns the version of an article to show. Approvers see a version that waits for their approval. Authors see their
 * own new version, also if it was declined, until another version is published.
 */
export function versionToShow({ article, currentUserRights }: Shown, me: Id | undefined): ArticleVersion {
  const { curentVersion, pendingVersion } = article
  if (!pendingVersion) return curentVersion
  const isMine = sameId(pendingVersion.createrID, me) && !isSuperseded(pendingVersion, curentVersion)
  return isMine || (awaitsApproval({ article }) && currentUserRights?.approve) ? pendingVersion : curentVersion
}
