/*
 * Builds the details that a dashboard row can show about a post. Each entry pairs a label with a
 * function that reads its value from the post, and ideas get a state and a category on top of the
 * common entries. Labels are functions, so they are translated when a row asks for them, not when
 * the module loads.
 */
import { plainText } from '@/core/text.ts'
import { lang } from '@/i18n/lang.ts'
import { ideaCategories } from '@/posts/ideaCategories.ts'
import { ideaBadge } from '@/posts/ideaStates.ts'
import { unreadBadge } from '@/posts/unreadBadge.ts'
import type { PostKind, PostRecord } from '@api/posts/posts.ts'
import type { Cells } from './cell.ts'
import { recipientsText } from './recipientsText.ts'
import { authorCells } from './authorCells.ts'

/** Returns the recipients of a post as text. An empty list means everybody. */
function recipientsOf({ recipients }: PostRecord): string {
  const idsOf = (type: 'user' | 'group') =>
    recipients.filter(({ recipientType }) => recipientType === type).map(({ recipientID }) => recipientID)
  // `all` comes from the unfiltered list. If it were taken from the two ID lists, recipients of
  // another type would make the post look as if it were for everybody.
  return recipientsText({ user: idsOf('user'), group: idsOf('group'), all: !recipients.length })
}

const commonCells: Cells<PostRecord> = {
  title: { label: () => lang.t('Title', 'dashboard'), text: ({ title }) => title, marks: post => [unreadBadge(post)] },
  excerpt: {
    label: () => lang.t('Text', 'dashboard'),
    text: ({ text }) => plainText(text).trim(),
    isLong: true,
  },
  ...authorCells(recipientsOf),
  state: {
    label: () => lang.t('Read by', 'dashboard'),
    // Zero readers still count: 0 of 12 gives { read: 0, all: 12 }. An unknown `read`, or a
    // recipient count of 0, gives no value.
    readers: ({ read, recipientCount }) =>
      read !== undefined && recipientCount ? { read, all: recipientCount } : undefined,
  },
}

const ideaCells: Cells<PostRecord> = {
  ideaState: {
    label: () => lang.t('State', 'dashboard'),
    marks: ({ currentStatus }) => [currentStatus && ideaBadge(currentStatus)],
  },
  ideaCategory: {
    label: () => lang.t('Category', 'dashboard'),
    text: ({ categoryID }) => ideaCategories.nameOf(categoryID),
  },
}

/** The details that a row can show about news, handovers or ideas. */
export const postCells = (kind: PostKind): Cells<PostRecord> =>
  kind === 'idea' ? { ...commonCells, ...ideaCells } : commonCells
