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
    field: { name: 'cells', type: 'choices', label: lang.t('What each row says', 'dashboard'), options },
    value: texts.cells!.split(',').filter(Boolean),
    write: (chosen: string[]) => ({
      cells: options.flatMap(({ value }) => (chosen.includes(value) ? value : [])).join(','),
    }),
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

const parseDays = (away: number | string | undefined, otherwise: number) =>
  away === undefined ? otherwise : away === 'now' ? 0 : Number(away)

export function listOptions({ config, columnOptions }: SettingsOf<'list'>): ModuleOptions<'list'> {
  const { filters = [], storedFilters = [], cells = [], hasDays } = boardList(config.type) ?? {}
  const { titleType, dateRange = '', customDateRange } = config
  const days = [parseDays(customDateRange?.from, -30), parseDays(customDateRange?.to, 0)] as const
  const initialRange = rangeTexts('range', dateRange, ...days)
  const initialCells = columnOptions.flat().join(',')
  const initialTexts = { ...filtersFromConfig(filters, storedFilters, config), ...initialRange, cells: initialCells }
  return {
    fields: [...filters, ...(hasDays ? dayFields() : []), cellsField(cells)],
    texts: initialTexts,
    config(texts: FilterParams) {
      const areSameDays = Object.entries(initialRange).every(([name, text]) => texts[name] === text)
      const isCustom = texts.range === 'custom'
      return {
        ...config,
        ...configFromFilters(storedFilters, texts),
        titleType: titleType && isStillTrue(titleType, initialTexts, texts) ? titleType : undefined,
        // The date fields can't express a range that ends now, since this includes a time. So keep a range that the
        // user hasn't changed.
        ...(!areSameDays && {
          dateRange: texts.range || undefined,
          customDateRange: isCustom ? { from: texts.rangeFrom!, to: texts.rangeTo! } : undefined,
        }),
      }
    },
    columnOptions: ({ cells = '' }) =>
      cells === initialCells ? columnOptions : cells.split(',').flatMap(cell => (cell ? [[cell]] : [])),
  }
}
