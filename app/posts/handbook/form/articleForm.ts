import type { TagInputItem } from '@/core/people/recipients.ts'
import { itemKey } from '@/core/people/recipients.ts'
import type { ArticleBase } from '@api/posts/articles.ts'
import type { Id } from '@api/common.ts'

/** What the form of a handbook article holds. */
export interface ArticleForm {
  title: string
  /** Markup. */
  text: string
  tags: TagInputItem[]
  /** One, or none for the top of the handbook. */
  category: TagInputItem[]
  lang: string | null
  /** The same for all languages of one article. */
  langGroup: Id | null
  readBase: ArticleBase
  readers: TagInputItem[]
  editBase: ArticleBase
  editors: TagInputItem[]
  notifiesCreator: boolean
  notifiesEditors: boolean
  /** Who hears of a new version besides: nobody, everybody, or the people in `notified`. */
  notifies: 'none' | 'everyone' | 'individualSelection'
  notified: TagInputItem[]
  /** In days. */
  reviewInterval: number | null
  /** What has changed. */
  comments: string
  /** Whoever has read the article needn't read it again. */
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

/** What follows from a change: nobody edits an article, or hears of it, who may not read it. */
export function following(now: ArticleForm, before: ArticleForm): Partial<ArticleForm> {
  const next: Partial<ArticleForm> = {}
  // The smaller the base, the fewer they are.
  if (now.readBase < before.readBase) {
    if (now.editBase > now.readBase) next.editBase = now.readBase
    if (now.notifies === 'everyone') next.notifies = 'individualSelection'
  } else if (now.editBase > before.editBase && now.readBase < now.editBase) next.readBase = now.editBase

  const left = without(before.readers, now.readers)
  const came = [...without(now.editors, before.editors), ...without(now.notified, before.notified)]
  const missing = without(came, now.readers).filter(
    (item, at, all) => all.findIndex(one => itemKey(one) === itemKey(item)) === at,
  )
  if (missing.length) next.readers = [...now.readers, ...missing]
  for (const name of ['editors', 'notified'] as const) {
    const kept = without(now[name], left)
    if (kept.length < now[name].length) next[name] = kept
  }
  return next
}
