import { lang } from '@/i18n/lang.ts'
import type { Badge } from '@/ui/badges.ts'
import type { PostRecord } from '@api/posts/posts.ts'

/** Badge for unread posts. */
export const unreadBadge = (post: Pick<PostRecord, 'new'>): Badge | undefined =>
  post.new === '1' ? { text: lang.t('New', 'news'), tone: 'progress' } : undefined
