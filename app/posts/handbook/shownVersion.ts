import { sameId } from '@/core/text.ts'
import { isOvertaken, type ArticleAnswer, type ArticleVersion } from '@api/posts/articles.ts'
import type { Id } from '@api/common.ts'

type Shown = Pick<ArticleAnswer, 'article'> & Partial<Pick<ArticleAnswer, 'currentUserRights'>>

/** Somebody still has to look at it. */
export const isWaiting = ({ article }: Pick<ArticleAnswer, 'article'>) => article.pendingVersion?.approval === 'pending'

/** Approvers see what waits for them, and whoever wrote a version sees it also when it was declined, until another is in force. */
export function versionFor({ article, currentUserRights }: Shown, me: Id | undefined): ArticleVersion {
  const { curentVersion, pendingVersion } = article
  if (!pendingVersion) return curentVersion
  const isMine = sameId(pendingVersion.createrID, me) && !isOvertaken(pendingVersion, curentVersion)
  return isMine || (isWaiting({ article }) && currentUserRights?.approve) ? pendingVersion : curentVersion
}
