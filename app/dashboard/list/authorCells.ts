import { people } from '@/core/people/people.ts'
import { quorls } from '@/core/org/quorls.ts'
import { timeAgo } from '@/core/time/timeAgo.ts'
import { lang } from '@/i18n/lang.ts'
import type { Id } from '@api/common.ts'
import { mdiCommentTextOutline } from '@mdi/js'
import type { Cell, Cells, Count } from './cell.ts'

interface AuthoredEntry {
  quorlID: Id
  createrID: Id
  createTime: number
  commentCount?: number
}

function commentsOf({ commentCount: count }: AuthoredEntry): Count | undefined {
  if (!count) return undefined
  const label = lang.tn('One comment', '%count comments', count, 'tasks', { '%count': count })
  return { icon: mdiCommentTextOutline, text: count, label }
}

/** The name of the hotel. Rows already show it to users who work in several. */
export const hotelCell: Cell<{ quorlID: Id }> = {
  label: () => lang.t('Hotel', 'dashboard'),
  text: ({ quorlID }) => (quorls.size() > 1 ? undefined : quorls.getName(quorlID)),
}

/** The details that a row can show about any entry with an author and recipients. */
export const authorCells = <Item extends AuthoredEntry>(recipients: (item: Item) => string): Cells<Item> => ({
  user: { label: () => lang.t('Creator', 'dashboard'), text: ({ createrID }) => people.fromName(createrID) },
  recipients: { label: () => lang.t('Recipients', 'dashboard'), text: recipients },
  date: { label: () => lang.t('Created at', 'dashboard'), text: ({ createTime }) => timeAgo(createTime) },
  comments: { label: () => lang.t('Comments', 'dashboard'), count: commentsOf },
  quorl: hotelCell,
  userImage: { label: () => lang.t('Profile picture', 'dashboard'), person: ({ createrID }) => createrID },
})
