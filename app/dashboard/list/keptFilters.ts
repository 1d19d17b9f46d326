import { user } from '@/core/session/user.ts'
import { sameId } from '@/core/text.ts'
import type { FilterField, Texts } from '@/ui/list/filterFields.ts'
import { textsOf } from '@/ui/list/filterTexts.ts'
import type { DashboardListConfig } from '@api/dashboard/records.ts'

/** A setting of a module as the list's own filter has it. */
export interface KeptFilter {
  /** The filter's parameter. */
  param: string
  /** Its text; nothing where the module leaves it to the list. */
  text(config: DashboardListConfig): string | undefined
  settings(text: string): Partial<DashboardListConfig>
}

/** The settings that a list's filters have in the same form. */
type Worded = 'state' | 'sort' | 'tmType' | 'filter' | `${'category' | 'location' | 'user' | 'group' | 'quorl'}ID`

/** `words` are those of the list, by those of the board, where they differ. */
export const word = (name: Worded, param: string = name, words: Record<string, string> = {}): KeptFilter => ({
  param,
  text: ({ [name]: value }) => (value ? (words[value] ?? String(value)) : undefined),
  settings(text) {
    const [known] = Object.entries(words).find(([, own]) => own === text) ?? []
    return { [name]: known ?? (text || undefined) }
  },
})

export const flag = (name: 'showExpired' | 'unreadOnly'): KeptFilter => ({
  param: name,
  text: ({ [name]: value }) => String(Number(Boolean(value))),
  settings: text => ({ [name]: text === '1' }),
})

export const showDone: KeptFilter = {
  param: 'showDone',
  text: config => String(Number(Boolean(config.showDone))),
  settings: text => ({ showDone: text === '1' ? 1 : 0 }),
}

/** Several words, separated by commas. */
export const activityTypes: KeptFilter = {
  param: 'activityTypes',
  text: config => config.activityTypes?.join(','),
  settings: text => ({ activityTypes: text ? text.split(',') : undefined }),
}

const ofOthers = '/otherUser'

/** Whose posts: a path in their lists, which also tells whether a colleague's are meant. */
export const path: KeptFilter = {
  param: 'filter',
  text({ filter = 'my', userID }) {
    const isColleague = userID !== undefined && !sameId(userID, user.get()?.ID)
    const part = filter === 'my' ? '' : `/${filter}`
    return isColleague ? `${ofOthers}${part}` : part || '/mine'
  },
  settings(text) {
    const filter = text.replace(ofOthers, '').slice(1)
    return { filter: filter && filter !== 'mine' ? filter : 'my' }
  },
}

/** The filters of a list that a board can keep. */
export const keptFields = (fields: FilterField[], kept: KeptFilter[]): FilterField[] =>
  fields.filter(({ params }) => Object.keys(params).every(name => kept.some(({ param }) => param === name)))

/** What a module says of them, and the usual texts for all else. */
export function textsOfModule(fields: FilterField[], kept: KeptFilter[], config: DashboardListConfig): Texts {
  const texts = textsOf(fields, Object.fromEntries(kept.map(({ param, text }) => [param, text(config)])))
  // A hotel that was closed to her since isn't all of them.
  return config.quorlID ? { ...texts, quorlID: String(config.quorlID) } : texts
}

export const settingsOfTexts = (kept: KeptFilter[], texts: Texts): Partial<DashboardListConfig> =>
  Object.assign({}, ...kept.map(({ param, settings }) => (param in texts ? settings(texts[param]!) : {})))
