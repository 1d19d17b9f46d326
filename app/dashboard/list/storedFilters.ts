import { user } from '@/core/session/user.ts'
import { sameId } from '@/core/text.ts'
import type { FilterField, FilterParams } from '@/ui/list/filterFields.ts'
import { parseFilterParams } from '@/ui/list/filterParams.ts'
import type { DashboardListConfig } from '@api/dashboard/records.ts'

/** Converts a setting of a module to a filter of the list, and back. */
export interface StoredFilter {
  /** The name of the filter's parameter. */
  param: string
  /** Returns the value of the parameter, or undefined for the list's default. */
  text(config: DashboardListConfig): string | undefined
  settings(text: string): Partial<DashboardListConfig>
}

/** Settings that have the same format as the filters. */
type ValueSetting = 'state' | 'sort' | 'tmType' | 'filter' | `${'category' | 'location' | 'user' | 'group' | 'quorl'}ID`

/** `valueMap` maps values of the setting to those of the filter, where they differ. */
export const valueFilter = (
  name: ValueSetting,
  param: string = name,
  valueMap: Record<string, string> = {},
): StoredFilter => ({
  param,
  text: ({ [name]: value }) => (value ? (valueMap[value] ?? String(value)) : undefined),
  settings(text) {
    const [setting] = Object.entries(valueMap).find(([, own]) => own === text) ?? []
    return { [name]: setting ?? (text || undefined) }
  },
})

export const booleanFilter = (name: 'showExpired' | 'unreadOnly'): StoredFilter => ({
  param: name,
  text: ({ [name]: value }) => String(Number(Boolean(value))),
  settings: text => ({ [name]: text === '1' }),
})

export const showDone: StoredFilter = {
  param: 'showDone',
  text: config => String(Number(Boolean(config.showDone))),
  settings: text => ({ showDone: text === '1' ? 1 : 0 }),
}

/** Several types, separated by commas. */
export const activityTypes: StoredFilter = {
  param: 'activityTypes',
  text: config => config.activityTypes?.join(','),
  settings: text => ({ activityTypes: text ? text.split(',') : undefined }),
}

const colleaguePath = '/otherUser'

/** Whose posts are shown. In the list this is a path: "/byMe", for example, or "/otherUser/byMe" for a colleague. */
export const postsFilter: StoredFilter = {
  param: 'filter',
  text({ filter = 'my', userID }) {
    const isColleague = userID !== undefined && !sameId(userID, user.get()?.ID)
    const part = filter === 'my' ? '' : `/${filter}`
    return isColleague ? `${colleaguePath}${part}` : part || '/mine'
  },
  settings(text) {
    const filter = text.replace(colleaguePath, '').slice(1)
    return { filter: filter && filter !== 'mine' ? filter : 'my' }
  },
}

/** Returns the filters that a module can store. */
export const storableFields = (fields: FilterField[], storedFilters: StoredFilter[]): FilterField[] =>
  fields.filter(({ params }) => Object.keys(params).every(name => storedFilters.some(({ param }) => param === name)))

/** Returns the values of the filters: those set in the module, and defaults for the others. */
export function filtersFromConfig(
  fields: FilterField[],
  storedFilters: StoredFilter[],
  config: DashboardListConfig,
): FilterParams {
  const texts = parseFilterParams(
    fields,
    Object.fromEntries(storedFilters.map(({ param, text }) => [param, text(config)])),
  )
  // Keep a hotel that is no longer accessible. Without it, the list would show all hotels.
  return config.quorlID ? { ...texts, quorlID: String(config.quorlID) } : texts
}

export const configFromFilters = (storedFilters: StoredFilter[], texts: FilterParams): Partial<DashboardListConfig> =>
  Object.assign({}, ...storedFilters.map(({ param, settings }) => (param in texts ? settings(texts[param]!) : {})))
