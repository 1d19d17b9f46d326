import { lang } from '@/i18n/lang.ts'
import type { Mark } from '@/ui/marks.ts'
import type { PostRecord } from '@api/posts/posts.ts'

/** Badge for unread posts. */
export const newMark = (post: Pick<PostRecord, 'new'>): Mark | undefined =>
  post.new === '1' ? { text: lang.t('New', 'news'), tone: 'progress' } : undefined
