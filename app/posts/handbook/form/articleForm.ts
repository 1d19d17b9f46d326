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

/** Returns the items that aren't among the `removed` ones. */
const without = (items: TagInputItem[], removed: TagInputItem[]) => {
  const removedKeys = new Set(removed.map(itemKey))
  return items.filter(item => !removedKeys.has(itemKey(item)))
}

const withoutDuplicates = (items: TagInputItem[]) => {
  const keys = items.map(itemKey)
  return items.filter((item, index) => keys.indexOf(itemKey(item)) === index)
}

/** Returns the other fields that have to change, because only readers can edit an article or be notified of it. */
export function consequencesOf(now: ArticleForm, before: ArticleForm): Partial<ArticleForm> {
  const changes: Partial<ArticleForm> = {}
  // In `readBase` and `editBase`, a smaller number stands for fewer people.
  const hasFewerReaders = now.readBase < before.readBase
  const hasMoreEditors = now.editBase > before.editBase
  if (hasFewerReaders) {
    if (now.editBase > now.readBase) changes.editBase = now.readBase
    if (now.notifies === 'everyone') changes.notifies = 'individualSelection'
  } else if (hasMoreEditors && now.editBase > now.readBase) {
    changes.readBase = now.editBase
  }

  // People who were just selected as editors, or to be notified, become readers.
  const addedPeople = [...without(now.editors, before.editors), ...without(now.notified, before.notified)]
  const newReaders = withoutDuplicates(without(addedPeople, now.readers))
  if (newReaders.length) changes.readers = [...now.readers, ...newReaders]

  // People who were just removed from the readers can't edit or be notified any more.
  const removedReaders = without(before.readers, now.readers)
  for (const name of ['editors', 'notified'] as const) {
    const remainingPeople = without(now[name], removedReaders)
    if (remainingPeople.length < now[name].length) changes[name] = remainingPeople
  }
  return changes
}
