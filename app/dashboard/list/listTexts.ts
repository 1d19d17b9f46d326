import type { FilterField, Texts } from '@/ui/list/filterFields.ts'
import { listDays } from '@api/board/ranges.ts'
import type { DashboardListConfig } from '@api/board/records.ts'
import type { Id } from '@api/common.ts'
import type { Day } from '@api/days.ts'
import { stretchOf } from '@api/figures/stretches.ts'

/** What a board stores of a list's filters: in the list's own words, but for the type of tasks. */
const names = [
  'filter',
  'state',
  'showDone',
  'showExpired',
  'sort',
  'categoryID',
  'locationID',
  'userID',
  'groupID',
] as const

const written = (value: unknown) => (typeof value === 'boolean' ? String(Number(value)) : String(value ?? ''))

/** Tasks and to-dos are called "TASK" in the one place and "TASK_TODO" in the other. */
const typeText = (tmType = '') => (tmType === 'TASK' ? 'TASK_TODO' : tmType)

/** The filters of a module as those of the list itself. */
export const filterTexts = (config: DashboardListConfig): Texts => ({
  ...Object.fromEntries(names.map(name => [name, written(config[name])])),
  type: typeText(config.tmType),
})

/** The filters that a board can keep. */
export const keptFilters = (filters: FilterField[]): FilterField[] =>
  filters.filter(({ params }) => Object.keys(params).every(name => [...names, 'type'].includes(name)))

const idOf = (text?: string): Id | undefined => text || undefined

export const configOf = (texts: Texts): Partial<DashboardListConfig> => ({
  filter: texts.filter || undefined,
  state: texts.state || undefined,
  showDone: texts.showDone === '1' ? 1 : 0,
  showExpired: texts.showExpired === '1',
  sort: texts.sort || undefined,
  tmType: texts.type || undefined,
  categoryID: idOf(texts.categoryID),
  locationID: idOf(texts.locationID),
  userID: idOf(texts.userID),
  groupID: idOf(texts.groupID),
})

/** With the days that it is narrowed to today. An open end is told, too: the list itself would put in its own. */
export function listQuery(config: DashboardListConfig, today: Day): Texts {
  const period = listDays(config, today)
  return {
    ...filterTexts(config),
    periodStart: period ? stretchOf('day', period.first) : '',
    periodEnd: period ? stretchOf('day', period.last) : '',
  }
}
