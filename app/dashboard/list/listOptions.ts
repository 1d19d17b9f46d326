import { lang } from '@/i18n/lang.ts'
import type { FilterField, FilterParams } from '@/ui/list/filterFields.ts'
import { listRangeNames } from '@api/dashboard/ranges.ts'
import type { SettingsOf } from '@api/dashboard/records.ts'
import type { ModuleOptions } from '../moduleKind.ts'
import { rangeFields, rangeTexts } from '../rangeFields.ts'
import type { BoardList } from './boardList.ts'
import { boardList } from './boardLists.ts'
import { configFromFilters, filtersFromConfig } from './storedFilters.ts'
import { isStillTrue } from './listHeading.ts'

/**
 * Field to select the details that each row shows. They are always stored in the same order, since the first one
 * becomes the title.
 */
const cellsField = (options: BoardList['cells']): FilterField => ({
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

/** Returns the options of a module with a list: its filters, its timespan, and the details that each row shows. */
export function listOptions({ config, columnOptions }: SettingsOf<'list'>): ModuleOptions<'list'> {
  const { filters = [], storedFilters = [], cells = [], hasDays } = boardList(config.type) ?? {}
  const { titleType, dateRange = '', customDateRange } = config
  const firstDay = parseDays(customDateRange?.from, -30)
  const lastDay = parseDays(customDateRange?.to, 0)
  const initialRange = rangeTexts('range', dateRange, firstDay, lastDay)
  const initialCells = columnOptions.flat().join(',')
  const initialTexts = { ...filtersFromConfig(filters, storedFilters, config), ...initialRange, cells: initialCells }
  return {
    fields: [...filters, ...(hasDays ? dayFields() : []), cellsField(cells)],
    texts: initialTexts,
    /** Converts the values of the fields back to settings. */
    config(texts: FilterParams) {
      const keepsTitle = titleType && isStillTrue(titleType, initialTexts, texts)
      const newConfig = {
        ...config,
        ...configFromFilters(storedFilters, texts),
        titleType: keepsTitle ? titleType : undefined,
      }
      // The date fields can't express a range that ends now, since this includes a time. So keep a range that the user
      // hasn't changed.
      const isRangeUnchanged = Object.entries(initialRange).every(([name, text]) => texts[name] === text)
      if (isRangeUnchanged) return newConfig
      const isCustom = texts.range === 'custom'
      return {
        ...newConfig,
        dateRange: texts.range || undefined,
        customDateRange: isCustom ? { from: texts.rangeFrom!, to: texts.rangeTo! } : undefined,
      }
    },
    columnOptions({ cells: cellTexts = '' }) {
      if (cellTexts === initialCells) return columnOptions
      const cellNames = cellTexts.split(',').filter(Boolean)
      return cellNames.map(cellName => [cellName])
    },
  }
}
