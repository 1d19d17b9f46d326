import { toSeconds } from '@/core/time/dateTexts.ts'
import type { FilterField, FilterParams } from '@/ui/list/filterFields.ts'
import { requestParams } from '@/ui/list/filterParams.ts'
import type { ListDescription } from '@/ui/list/listDescription.ts'
import { listDays } from '@api/dashboard/ranges.ts'
import type { DashboardListConfig } from '@api/dashboard/records.ts'
import type { Day } from '@api/time/days.ts'
import { timeBucketOf } from '@api/analytics/timeBuckets.ts'
import type { ItemRef } from '@api/entries/notifications.ts'
import { boardRow, type BoardRow } from './boardRow.ts'
import type { Cells } from './cell.ts'
import { filtersFromConfig, storableFields, type StoredFilter } from './storedFilters.ts'

type ListBasics = Pick<ListDescription<unknown>, 'title' | 'url' | 'items' | 'type' | 'filters'>

/**
 * A list for a dashboard module: the description that its own page uses, and the details that a row can show.
 *
 * Functions that get an item are declared as methods. So a list of tasks is also a `BoardList`, without the type of its
 * items.
 */
export interface BoardList<Item = ItemRef> extends ListBasics {
  /** The URL of the list's own page. */
  address: string
  storedFilters: StoredFilter[]
  /** Filters that are always sent, because the list's defaults would hide entries. */
  fixedFilters?: FilterParams
  /** Returns additional parameters for the request, whose format differs from that of the filters. */
  extraParams?(config: DashboardListConfig): object
  /** Returns a unique key. */
  key(item: Item): string
  cells: Cells<Item>
  /** The title of a row if none of its cells has a text. */
  name(item: Item): string
  /** Returns the time that decides whether an entry is before or after "now". */
  time?(item: Item): number
}

/** Returns the filters that a module can store in its settings. */
export const moduleFilters = ({ filters, storedFilters }: BoardList): FilterField[] =>
  storableFields(filters, storedFilters)

/** Whether a module can limit the list to a range of days. */
export const hasDays = ({ filters }: BoardList): boolean => filters.some(({ params }) => 'periodStart' in params)

/** Returns the filters with which the list's own page shows the same entries as the module. */
export function pageFilters(list: BoardList, config: DashboardListConfig, today: Day): FilterParams {
  const storedFilters = filtersFromConfig(moduleFilters(list), list.storedFilters, config)
  const filters = { ...storedFilters, ...list.fixedFilters }
  if (!hasDays(list)) return filters

  const period = listDays(config, today)
  // Send missing limits as empty texts. Otherwise the list would apply its default period.
  if (!period) return { ...filters, periodStart: '', periodEnd: '' }
  return {
    ...filters,
    periodStart: timeBucketOf('day', period.first),
    periodEnd: timeBucketOf('day', period.last),
  }
}

/** Returns the URL of the list's own page with these filters. */
export const pageUrl = ({ address }: BoardList, filters: FilterParams): string =>
  `${address}?${new URLSearchParams(filters).toString()}`

/** Returns the parameters with which the server returns the entries of a module. */
export const listRequest = (list: BoardList, filters: FilterParams, config: DashboardListConfig): object => ({
  ...requestParams(filters),
  ...list.extraParams?.(config),
})

/** Whether a time is within the selected period. If it starts or ends "now", it includes only a part of today. */
function isWithinNow(time: number, { dateRange, customDateRange }: DashboardListConfig): boolean {
  if (dateRange !== 'custom' || !customDateRange) return true
  const now = toSeconds(new Date())
  const isTooEarly = customDateRange.from === 'now' && time < now
  const isTooLate = customDateRange.to === 'now' && time > now
  return !isTooEarly && !isTooLate
}

/** Converts the server's response to the rows of a module, with the selected cells. */
export function listRows(
  list: BoardList,
  response: Record<string, unknown>,
  config: DashboardListConfig,
  cellNames: string[],
): BoardRow[] {
  const items = (response[list.items] ?? []) as ItemRef[]
  const shownItems = items.filter(item => !list.time || isWithinNow(list.time(item), config))
  return shownItems.map(item =>
    boardRow(item, { cells: list.cells, chosen: cellNames, key: list.key(item), name: list.name(item) }),
  )
}
