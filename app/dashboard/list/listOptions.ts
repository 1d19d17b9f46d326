import { lang } from '@/i18n/lang.ts'
import type { FilterField, Texts } from '@/ui/list/filterFields.ts'
import { listRangeNames } from '@api/dashboard/ranges.ts'
import type { SettingsOf } from '@api/dashboard/records.ts'
import type { ModuleOptions } from '../moduleKind.ts'
import { rangeFields, rangeTexts } from '../rangeFields.ts'
import type { BoardList } from './boardList.ts'
import { boardList } from './boardLists.ts'
import { settingsOfTexts, textsOfModule } from './keptFilters.ts'
import { stillHolds } from './listHeading.ts'

/** What each row says. What leads where several things are chosen doesn't depend on what was chosen first. */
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
    none: lang.t('All days', 'dashboard'),
    ahead: true,
  })

const daysAway = (away: number | string | undefined, otherwise: number) =>
  away === undefined ? otherwise : away === 'now' ? 0 : Number(away)

export function listOptions({ config, columnOptions }: SettingsOf<'list'>): ModuleOptions<'list'> {
  const { filters = [], kept = [], cells = [], hasDays } = boardList(config.type) ?? {}
  const { titleType, dateRange = '', customDateRange } = config
  const days = [daysAway(customDateRange?.from, -30), daysAway(customDateRange?.to, 0)] as const
  const formerDays = rangeTexts('range', dateRange, ...days)
  const formerCells = columnOptions.flat().join(',')
  const former = { ...textsOfModule(filters, kept, config), ...formerDays, cells: formerCells }
  return {
    fields: [...filters, ...(hasDays ? dayFields() : []), cellsField(cells)],
    texts: former,
    config(texts: Texts) {
      const areSameDays = Object.entries(formerDays).every(([name, text]) => texts[name] === text)
      const isCustom = texts.range === 'custom'
      return {
        ...config,
        ...settingsOfTexts(kept, texts),
        titleType: titleType && stillHolds(titleType, former, texts) ? titleType : undefined,
        // "Now" is more than today: it also has an hour.
        ...(!areSameDays && {
          dateRange: texts.range || undefined,
          customDateRange: isCustom ? { from: texts.rangeFrom!, to: texts.rangeTo! } : undefined,
        }),
      }
    },
    columnOptions: ({ cells = '' }) =>
      cells === formerCells ? columnOptions : cells.split(',').flatMap(cell => (cell ? [[cell]] : [])),
  }
}
