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
export function versionToShow({ article, currentUserRights }: Shown, userID: Id | undefined): ArticleVersion {
  const { curentVersion, pendingVersion } = article
  if (!pendingVersion) return curentVersion
  const isAuthor = sameId(pendingVersion.createrID, userID)
  if (isAuthor && !isSuperseded(pendingVersion, curentVersion)) return pendingVersion
  const isApprover = currentUserRights?.approve
  return isApprover && awaitsApproval({ article }) ? pendingVersion : curentVersion
}
