/*
 * Builds the columns about author, recipients, date, comments and hotel for any record with the
 * fields of `Written`. Callers pass a function for the recipients, because records store them in
 * different ways.
 */
import { people } from '@/core/people/people.ts'
import { quorls } from '@/core/house/quorls.ts'
import { timeAgo } from '@/core/time/timeAgo.ts'
import { lang } from '@/i18n/lang.ts'
import type { Id } from '@api/common.ts'
import { mdiCommentTextOutline } from '@mdi/js'
import type { Cells, Count } from './cell.ts'

/**
 * The minimum that a record must have. `Item` keeps the caller's full type, so its recipients
 * function can read further fields.
 */
interface Written {
  quorlID: Id
  createrID: Id
  createTime: number
  commentCount?: number
}

function commentsOf({ commentCount: count }: Written): Count | undefined {
  // Zero comments are treated like an unknown count, so no icon appears. For 3 comments, `text` is
  // just the number and `label` the whole phrase.
  if (!count) return undefined
  const label = lang.tn('One comment', '%count comments', count, 'tasks', { '%count': count })
  return { icon: mdiCommentTextOutline, text: count, label }
}

/** What a row can say of anything that somebody has written to others. */
export const writtenCells = <Item extends Written>(recipients: (item: Item) => string): Cells<Item> => ({
  user: { label: () => lang.t('Creator', 'dashboard'), text: ({ createrID }) => people.fromName(createrID) },
  recipients: { label: () => lang.t('Recipients', 'dashboard'), text: recipients },
  date: { label: () => lang.t('Created at', 'dashboard'), text: ({ createTime }) => timeAgo(createTime) },
  comments: { label: () => lang.t('Comments', 'dashboard'), count: commentsOf },
  quorl: { label: () => lang.t('Hotel', 'dashboard'), text: ({ quorlID }) => quorls.getName(quorlID) },
  userImage: { label: () => lang.t('Profile picture', 'dashboard'), person: ({ createrID }) => createrID },
})
