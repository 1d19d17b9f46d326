import { toSeconds } from '@/core/time/dateTexts.ts'
import type { FilterField, Texts } from '@/ui/list/filterFields.ts'
import { sentOf } from '@/ui/list/filterTexts.ts'
import type { ListDescription } from '@/ui/list/listDescription.ts'
import { listDays } from '@api/dashboard/ranges.ts'
import type { DashboardListConfig } from '@api/dashboard/records.ts'
import type { Day } from '@api/time/days.ts'
import { stretchOf } from '@api/analytics/stretches.ts'
import type { ItemRef } from '@api/entries/notifications.ts'
import { boardRow, type BoardRow } from './boardRow.ts'
import type { Cells } from './cell.ts'
import { keptFields, textsOfModule, type KeptFilter } from './keptFilters.ts'

type Listed<Item> = Pick<ListDescription<Item>, 'title' | 'url' | 'items' | 'key' | 'type' | 'filters'>

/** A list as a board shows it: the description that its own screen has, and what a row can say. */
export interface Listing<Item> {
  list: Listed<Item>
  /** The address of its own screen. */
  address: string
  kept: KeptFilter[]
  /** What the list would otherwise leave out. */
  always?: Texts
  /** What travels in another form than that of the filters. */
  also?(config: DashboardListConfig): object
  cells: Cells<Item>
  /** What a row says that has nothing for any of its cells. */
  name(item: Item): string
  /** The time by which an entry lies before or after "now". */
  time?(item: Item): number
}

/** The same for whoever shows one without knowing of what it is. */
export interface BoardList extends Omit<Listed<unknown>, 'key'> {
  kept: KeptFilter[]
  /** What a row can say, by name. */
  cells: { value: string; label: string }[]
  hasDays: boolean
  /** The filters by which its own screen shows the same. */
  query(config: DashboardListConfig, today: Day): Texts
  request(query: Texts, config: DashboardListConfig): object
  address(query: Texts): string
  rows(answer: Record<string, unknown>, config: DashboardListConfig, chosen: string[]): BoardRow[]
}

/** A day that ends or begins now is only a part of it. */
function isWithinNow(time: number, { dateRange, customDateRange }: DashboardListConfig): boolean {
  if (dateRange !== 'custom' || !customDateRange) return true
  const now = toSeconds(new Date())
  return !(customDateRange.from === 'now' && time < now) && !(customDateRange.to === 'now' && time > now)
}

export function boardListOf<Item extends ItemRef>({
  list,
  address,
  kept,
  always = {},
  also,
  cells,
  name,
  time,
}: Listing<Item>): BoardList {
  const { key, ...known } = list
  const filters: FilterField[] = keptFields(list.filters, kept)
  const hasDays = list.filters.some(({ params }) => 'periodStart' in params)
  return {
    ...known,
    filters,
    kept,
    cells: Object.entries(cells).map(([value, { label }]) => ({ value, label: label() })),
    hasDays,
    query(config, today) {
      const period = hasDays ? listDays(config, today) : undefined
      return {
        ...textsOfModule(filters, kept, config),
        ...always,
        // An open end is told, too: the list itself would put in its own.
        ...(hasDays && {
          periodStart: period ? stretchOf('day', period.first) : '',
          periodEnd: period ? stretchOf('day', period.last) : '',
        }),
      }
    },
    request: (query, config) => ({ ...sentOf(query), ...also?.(config) }),
    address: query => `${address}?${new URLSearchParams(query).toString()}`,
    rows(answer, config, chosen) {
      const items = (answer[list.items] ?? []) as Item[]
      return items
        .filter(item => !time || isWithinNow(time(item), config))
        .map(item => boardRow(item, { cells, chosen, key: key(item), name: name(item) }))
    },
  }
}
