import { sameId } from '@/core/text.ts'
import { lang } from '@/i18n/lang.ts'
import { openDialog } from '@/ui/dialogs/dialogs.ts'
import type { ArticleRecord } from '@api/posts/articles.ts'
import { articles } from './articles.ts'

/** Shows who has read a version. For the current version, it also lists who hasn't, and they can be reminded. */
export async function showReaders(article: ArticleRecord, version: number, mayRemind: boolean) {
  const people = await articles.readers(article, version)
  const isCurrent = sameId(version, article.curentVersion.version)
  // `createTime` is when the user has read the version, in Unix seconds, or 0.
  const listedPeople = people.filter(({ roles, createTime }) => {
    const hasRead = Number(createTime) > 0
    return hasRead || (isCurrent && roles.includes('recipient'))
  })
  const readers = listedPeople.map(({ createrID, createTime }) => ({ ID: createrID, readTime: Number(createTime) }))
  openDialog(() => import('@/entries/reactions/ReminderModal.vue'), {
    readers,
    words: isCurrent ? undefined : { complete: readers.length ? '' : lang.t('Nobody has read it.', 'reminder') },
    remind: isCurrent && mayRemind ? userIDs => articles.remind(article, userIDs) : undefined,
  })
}
