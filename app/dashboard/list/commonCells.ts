import { people } from '@/core/house/people.ts'
import { quorls } from '@/core/house/quorls.ts'
import { timeAgo } from '@/core/time/dateTexts.ts'
import { lang } from '@/i18n/lang.ts'
import type { Id } from '@api/common.ts'
import { mdiCommentTextOutline } from '@mdi/js'
import type { Cells } from './cell.ts'

interface Written {
  quorlID: Id
  createrID: Id
  createTime: number
  commentCount?: number
}

/** What a row can say of anything that somebody has written. */
export const commonCells = {
  user: { label: () => lang.t('Who wrote it', 'dashboard'), text: ({ createrID }) => people.fromName(createrID) },
  userImage: { label: () => lang.t('Picture of the person', 'dashboard'), person: ({ createrID }) => createrID },
  quorl: { label: () => lang.t('Hotel', 'dashboard'), text: ({ quorlID }) => quorls.getName(quorlID) },
  date: { label: () => lang.t('When it was written', 'dashboard'), text: ({ createTime }) => timeAgo(createTime) },
  comments: {
    label: () => lang.t('Comments', 'dashboard'),
    count: ({ commentCount: count = 0 }) =>
      count
        ? {
            icon: mdiCommentTextOutline,
            text: count,
            label: lang.tn('One comment', '%count comments', count, 'tasks', { '%count': count }),
          }
        : undefined,
  },
} satisfies Cells<Written>
