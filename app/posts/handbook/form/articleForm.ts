import type { TagInputItem } from '@/core/people/recipients.ts'
import { itemKey } from '@/core/people/recipients.ts'
import type { ArticleBase } from '@api/posts/articles.ts'
import type { Id } from '@api/common.ts'

/** Form values of a handbook article. */
export interface ArticleForm {
  title: string
  /** HTML. */
  text: string
  tags: TagInputItem[]
  /** At most one. Without a category, the article is at the top of the handbook. */
  category: TagInputItem[]
  lang: string | null
  /** ID that all translations of an article share. */
  langGroup: Id | null
  readBase: ArticleBase
  readers: TagInputItem[]
  editBase: ArticleBase
  editors: TagInputItem[]
  notifiesCreator: boolean
  notifiesEditors: boolean
  /** Who else is notified of a new version: nobody, everybody, or the people in `notified`. */
  notifies: 'none' | 'everyone' | 'individualSelection'
  notified: TagInputItem[]
  /** Days between two reviews of the article. */
  reviewInterval: number | null
  /** The author's description of the changes. */
  comments: string
  /** Whether this is a small change: users who have read the article don't have to read it again. */
  isSmall: boolean
}

export const newArticleForm = (): ArticleForm => ({
  title: '',
  text: '',
  tags: [],
  category: [],
  lang: null,
  langGroup: null,
  readBase: 5,
  readers: [],
  editBase: 5,
  editors: [],
  notifiesCreator: true,
  notifiesEditors: true,
  notifies: 'none',
  notified: [],
  reviewInterval: null,
  comments: '',
  isSmall: false,
})

const without = (items: TagInputItem[], others: TagInputItem[]) => {
  const keys = new Set(others.map(itemKey))
  return items.filter(item => !keys.has(itemKey(item)))
}

/** Returns the other fields that have to change, because only readers can edit an article or be notified of it. */
export function consequencesOf(now: ArticleForm, before: ArticleForm): Partial<ArticleForm> {
  const next: Partial<ArticleForm> = {}
  // In `readBase` and `editBase`, a smaller number stands for fewer people.
  if (now.readBase < before.readBase) {
    if (now.editBase > now.readBase) next.editBase = now.readBase
    if (now.notifies === 'everyone') next.notifies = 'individualSelection'
  } else if (now.editBase > before.editBase && now.readBase < now.editBase) next.readBase = now.editBase

  const removedReaders = without(before.readers, now.readers)
  const addedPeople = [...without(now.editors, before.editors), ...without(now.notified, before.notified)]
  const missing = without(addedPeople, now.readers).filter(
    (item, at, all) => all.findIndex(one => itemKey(one) === itemKey(item)) === at,
  )
  if (missing.length) next.readers = [...now.readers, ...missing]
  for (const name of ['editors', 'notified'] as const) {
    const kept = without(now[name], removedReaders)
    if (kept.length < now[name].length) next[name] = kept
  }
  return next
}
