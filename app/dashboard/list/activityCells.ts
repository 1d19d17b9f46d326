import { people } from '@/core/people/people.ts'
import { plainText } from '@/core/text.ts'
import { timeAgo } from '@/core/time/timeAgo.ts'
import { lang } from '@/i18n/lang.ts'
import type { ActivityRecord } from '@api/entries/activities.ts'
import { hotelCell } from './authorCells.ts'
import type { Cells } from './cell.ts'

/** The details that a row can show about an activity. */
export const activityCells: Cells<ActivityRecord> = {
  title: { label: () => lang.t('Title', 'dashboard'), text: ({ headline }) => headline },
  text: { label: () => lang.t('What happened', 'dashboard'), text: ({ linkedText }) => plainText(linkedText) },
  excerpt: {
    label: () => lang.t('Text', 'dashboard'),
    text: ({ description }) => plainText(description),
    isLong: true,
  },
  user: { label: () => lang.t('Person', 'dashboard'), text: ({ userID }) => people.fromName(userID) },
  userImage: { label: () => lang.t('Profile picture', 'dashboard'), person: ({ userID }) => userID },
  typeIcon: { label: () => lang.t('Icon', 'dashboard'), kind: ({ itemType }) => itemType },
  quorl: hotelCell,
  timeago: { label: () => lang.t('When', 'dashboard'), text: ({ timestamp }) => timeAgo(timestamp) },
}
