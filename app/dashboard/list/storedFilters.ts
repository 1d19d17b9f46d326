import { user } from '@/core/session/user.ts'
import { sameId } from '@/core/text.ts'
import type { FilterField, FilterParams } from '@/ui/list/filterFields.ts'
import { parseFilterParams } from '@/ui/list/filterParams.ts'
import type { DashboardListConfig } from '@api/dashboard/records.ts'

/** Converts between a stored setting of a dashboard module and a filter in the URL of the full list. */
export interface StoredFilter {
  /** Name of the URL parameter that contains the filter. */
  param: string
  /** Returns the value of the URL parameter for the stored settings, or undefined for the list's default. */
  text(config: DashboardListConfig): string | undefined
  settings(text: string): Partial<DashboardListConfig>
}

/** Settings of a dashboard list that have the same format as the list's filters. */
type ValueSetting = 'state' | 'sort' | 'tmType' | 'filter' | `${'category' | 'location' | 'user' | 'group' | 'quorl'}ID`

/**
 * Creates a filter from a setting of the same meaning. `valueMap` maps values of the setting to those of the filter,
 * where they differ.
 */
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

/** Stores the selected types of activities. In the filter, they are separated by commas. */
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

/** Returns the filters that a dashboard module can store in its settings. */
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
  // Keep the selected hotel even if it is no longer accessible. Without it, the list would show all hotels.
  return config.quorlID ? { ...texts, quorlID: String(config.quorlID) } : texts
}

export const configFromFilters = (storedFilters: StoredFilter[], texts: FilterParams): Partial<DashboardListConfig> =>
  Object.assign({}, ...storedFilters.map(({ param, settings }) => (param in texts ? settings(texts[param]!) : {})))
