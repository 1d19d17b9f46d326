import { lang } from '@/i18n/lang.ts'
import type { FieldOption } from '@/ui/forms/formFields.ts'
import type { FilterField, FilterParams } from '@/ui/list/filterFields.ts'
import { listRangeNames } from '@api/dashboard/ranges.ts'
import type { DashboardListConfig, SettingsOf } from '@api/dashboard/records.ts'
import type { ModuleOptions } from '../moduleKind.ts'
import { rangeFields, rangeTexts } from '../rangeFields.ts'
import { hasDays, moduleFilters } from './boardList.ts'
import { boardList } from './boardLists.ts'
import { configFromFilters, filtersFromConfig } from './storedFilters.ts'
import { isStillTrue } from './listHeading.ts'

/**
 * Field to select the details that each row shows. They are always stored in the same order, since the first one
 * becomes the title.
 */
const cellsField = (options: FieldOption<string>[]): FilterField => ({
  params: { cells: '' },
  input: texts => ({
    field: { name: 'cells', type: 'choices', label: lang.t('What each row shows', 'dashboard'), options },
    value: texts.cells!.split(',').filter(Boolean),
    write(selectedNames: string[]) {
      const namesInOrder = options.map(({ value }) => value).filter(name => selectedNames.includes(name))
      return { cells: namesInOrder.join(',') }
    },
  }),
})

const dayFields = () =>
  rangeFields({
    name: 'range',
    label: lang.t('Timespan:', 'tasks'),
    names: listRangeNames,
    emptyLabel: lang.t('All days', 'dashboard'),
    includesFuture: true,
  })

/** Parses a limit of a custom range: the number of days from today, or "now". */
function parseDays(limit: number | string | undefined, defaultDays: number): number {
  if (limit === undefined) return defaultDays
  return limit === 'now' ? 0 : Number(limit)
}

/** Returns the values of the day fields for the stored settings. */
function textsFromRange({ dateRange = '', customDateRange }: DashboardListConfig): FilterParams {
  return rangeTexts('range', dateRange, parseDays(customDateRange?.from, -30), parseDays(customDateRange?.to, 0))
}

/** Converts the values of the day fields back to settings. */
function rangeFromTexts({ range, rangeFrom, rangeTo }: FilterParams): Partial<DashboardListConfig> {
  if (range !== 'custom') return { dateRange: range || undefined, customDateRange: undefined }
  return { dateRange: range, customDateRange: { from: rangeFrom!, to: rangeTo! } }
}

/** Returns the options of a module with a list: its filters, its timespan, and the details that each row shows. */
export function listOptions({ config, columnOptions }: SettingsOf<'list'>): ModuleOptions<'list'> {
  // Undefined if the custom tool of the list was deleted.
  const list = boardList(config.type)
  const filters = list ? moduleFilters(list) : []
  const storedFilters = list?.storedFilters ?? []
  const cellOptions = Object.entries(list?.cells ?? {}).map(([value, { label }]) => ({ value, label: label() }))

  const fields = [...filters]
  if (list && hasDays(list)) fields.push(...dayFields())
  fields.push(cellsField(cellOptions))

  const initialRange = textsFromRange(config)
  const initialCells = columnOptions.flat().join(',')
  const initialTexts = { ...filtersFromConfig(filters, storedFilters, config), ...initialRange, cells: initialCells }

  return {
    fields,
    texts: initialTexts,
    /** Converts the values of the fields back to settings. */
    config(texts: FilterParams) {
      const newConfig = { ...config, ...configFromFilters(storedFilters, texts) }
      const { titleType } = config
      if (titleType && !isStillTrue(titleType, initialTexts, texts)) newConfig.titleType = undefined

      // The date fields can't express a range that ends now, since this includes a time. So keep a range that the user
      // hasn't changed.
      const isRangeChanged = Object.entries(initialRange).some(([name, text]) => texts[name] !== text)
      return isRangeChanged ? { ...newConfig, ...rangeFromTexts(texts) } : newConfig
    },
    columnOptions({ cells: cellTexts = '' }) {
      if (cellTexts === initialCells) return columnOptions
      const cellNames = cellTexts.split(',').filter(Boolean)
      return cellNames.map(cellName => [cellName])
    },
  }
}
