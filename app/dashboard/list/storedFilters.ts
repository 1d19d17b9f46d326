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
    const [mappedSetting] = Object.entries(valueMap).find(([, filterValue]) => filterValue === text) ?? []
    return { [name]: mappedSetting ?? (text || undefined) }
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
    const path = filter === 'my' ? '' : `/${filter}`
    const isColleague = userID !== undefined && !sameId(userID, user.get()?.ID)
    if (isColleague) return `${colleaguePath}${path}`
    return path || '/mine'
  },
  settings(text) {
    const filter = text.replace(colleaguePath, '').slice(1)
    return { filter: filter && filter !== 'mine' ? filter : 'my' }
  },
}

/** Returns the filters that a dashboard module can store in its settings. */
export function storableFields(fields: FilterField[], storedFilters: StoredFilter[]): FilterField[] {
  const storableParams = new Set(storedFilters.map(({ param }) => param))
  return fields.filter(({ params }) => Object.keys(params).every(name => storableParams.has(name)))
}

/** Returns the values of the filters: those set in the module, and defaults for the others. */
export function filtersFromConfig(
  fields: FilterField[],
  storedFilters: StoredFilter[],
  config: DashboardListConfig,
): FilterParams {
  const storedTexts = Object.fromEntries(storedFilters.map(({ param, text }) => [param, text(config)]))
  const texts = parseFilterParams(fields, storedTexts)
  // Keep the selected hotel even if it is no longer accessible. Without it, the list would show all hotels.
  return config.quorlID ? { ...texts, quorlID: String(config.quorlID) } : texts
}

/** Converts the values of the filters to settings of a module. */
export function configFromFilters(storedFilters: StoredFilter[], texts: FilterParams): Partial<DashboardListConfig> {
  const config: Partial<DashboardListConfig> = {}
  for (const { param, settings } of storedFilters) {
    if (param in texts) Object.assign(config, settings(texts[param]!))
  }
  return config
}
