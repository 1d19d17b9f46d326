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
import { storableFields, filtersFromConfig, type StoredFilter } from './storedFilters.ts'

type ListBasics<Item> = Pick<ListDescription<Item>, 'title' | 'url' | 'items' | 'key' | 'type' | 'filters'>

/** A list for a dashboard module: the description that its own page uses, and the details that a row can show. */
export interface ListSource<Item> {
  list: ListBasics<Item>
  /** The URL of the list's own page. */
  address: string
  storedFilters: StoredFilter[]
  /** Filters that are always sent, because the list's defaults would hide entries. */
  fixedFilters?: FilterParams
  /** Returns additional parameters for the request, whose format differs from that of the filters. */
  extraParams?(config: DashboardListConfig): object
  cells: Cells<Item>
  /** The title of a row if none of its cells has a text. */
  name(item: Item): string
  /** Returns the time that decides whether an entry is before or after "now". */
  time?(item: Item): number
}

/** A `ListSource` without the type of its items, for components that show any list. */
export interface BoardList extends Omit<ListBasics<unknown>, 'key'> {
  storedFilters: StoredFilter[]
  /** The details that a row can show. */
  cells: { value: string; label: string }[]
  hasDays: boolean
  /** Returns the filters with which the list's own page shows the same entries. */
  query(config: DashboardListConfig, today: Day): FilterParams
  request(query: FilterParams, config: DashboardListConfig): object
  address(query: FilterParams): string
  rows(answer: Record<string, unknown>, config: DashboardListConfig, chosen: string[]): BoardRow[]
}

/** Whether a time is within the selected period. If it starts or ends "now", it includes only a part of today. */
function isWithinNow(time: number, { dateRange, customDateRange }: DashboardListConfig): boolean {
  if (dateRange !== 'custom' || !customDateRange) return true
  const now = toSeconds(new Date())
  const isTooEarly = customDateRange.from === 'now' && time < now
  const isTooLate = customDateRange.to === 'now' && time > now
  return !isTooEarly && !isTooLate
}

/** Creates the list of a dashboard module from the description that its own page uses. */
export function createBoardList<Item extends ItemRef>({
  list,
  address,
  storedFilters,
  fixedFilters = {},
  extraParams,
  cells,
  name,
  time,
}: ListSource<Item>): BoardList {
  const { key, ...listWithoutKey } = list
  const filters: FilterField[] = storableFields(list.filters, storedFilters)
  const hasDays = list.filters.some(({ params }) => 'periodStart' in params)
  return {
    ...listWithoutKey,
    filters,
    storedFilters,
    cells: Object.entries(cells).map(([value, { label }]) => ({ value, label: label() })),
    hasDays,
    query(config, today) {
      const query = { ...filtersFromConfig(filters, storedFilters, config), ...fixedFilters }
      if (!hasDays) return query
      const period = listDays(config, today)
      // Send missing limits as empty texts. Otherwise the list would apply its default period.
      if (!period) return { ...query, periodStart: '', periodEnd: '' }
      return {
        ...query,
        periodStart: timeBucketOf('day', period.first),
        periodEnd: timeBucketOf('day', period.last),
      }
    },
    request: (query, config) => ({ ...requestParams(query), ...extraParams?.(config) }),
    address: query => `${address}?${new URLSearchParams(query).toString()}`,
    rows(answer, config, chosen) {
      const items = (answer[list.items] ?? []) as Item[]
      const shownItems = time ? items.filter(item => isWithinNow(time(item), config)) : items
      return shownItems.map(item => boardRow(item, { cells, chosen, key: key(item), name: name(item) }))
    },
  }
}
