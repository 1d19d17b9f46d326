import { getIcon } from '@/ui/icons.ts'
import { currentGlobals } from '@/core/house/quorlGlobals.ts'
import { quorls } from '@/core/house/quorls.ts'
import { lang } from '@/i18n/lang.ts'
import type { FilterField, Texts } from '@/ui/list/filterFields.ts'
import { listRangeNames } from '@api/board/ranges.ts'
import type { DashboardListConfig, SettingsOf } from '@api/board/records.ts'
import { mdiFormatListChecks } from '@mdi/js'
import type { ModuleKind, ModuleOptions } from '../moduleKind.ts'
import { rangeFields, rangeTexts } from '../rangeFields.ts'
import { boardList, type BoardList } from './boardLists.ts'
import { settingsOfTexts, textsOfModule } from './keptFilters.ts'

const headings: Record<string, () => string> = {
  'handover/newest': () =>
    lang.t('Newest %handovers', 'dashboard', {
      '%handovers': currentGlobals.value?.wording?.handovers || lang.t('handovers', 'dashboard'),
    }),
  'news/newest': () => lang.t('Newest news', 'dashboard'),
  'idea/newest': () => lang.t('Newest ideas', 'dashboard'),
  'tasks/todays': () => lang.t('Todays tasks', 'dashboard'),
  'tasks/overdue': () => lang.t('Overdue tasks', 'dashboard'),
  'guest/newest': () => lang.t('Newest guest requests', 'dashboard'),
  'guest/recent': () => lang.t('Recently completed guest requests', 'dashboard'),
  'repair/newest': () => lang.t('Newest repair orders', 'dashboard'),
  'repair/recent': () => lang.t('Recently completed repairs', 'dashboard'),
}

const toolOf = (type: string) =>
  Object.values(quorls.getTmTools() ?? {}).findLast(({ accessedType }) => accessedType === type)

function heading({ type, titleType }: DashboardListConfig): string {
  const known = headings[`${type}/${titleType}`]
  if (known) return known()
  const tool = toolOf(type)
  const words = { '%type': tool?.titleListing ?? tool?.name ?? '' }
  if (tool && titleType === 'newest') return lang.t('Newest %type', 'dashboard', words)
  if (tool && titleType === 'recent') return lang.t('Recently completed %type', 'dashboard', words)
  return boardList(type)?.title ?? ''
}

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

function options({ config, columnOptions }: SettingsOf<'list'>): ModuleOptions<'list'> {
  const { filters = [], kept = [], cells = [], hasDays } = boardList(config.type) ?? {}
  const { dateRange = '', customDateRange } = config
  const days = [daysAway(customDateRange?.from, -30), daysAway(customDateRange?.to, 0)] as const
  const formerDays = rangeTexts('range', dateRange, ...days)
  const formerCells = columnOptions.flat().join(',')
  return {
    fields: [...filters, ...(hasDays ? dayFields() : []), cellsField(cells)],
    texts: { ...textsOfModule(filters, kept, config), ...formerDays, cells: formerCells },
    config(texts: Texts) {
      const areSameDays = Object.entries(formerDays).every(([name, text]) => texts[name] === text)
      const isCustom = texts.range === 'custom'
      return {
        ...config,
        ...settingsOfTexts(kept, texts),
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

export const listKind: ModuleKind<'list'> = {
  heading,
  icon: ({ type }) => (toolOf(type) ? getIcon(toolOf(type)!.icon) : getIcon(type)) || mdiFormatListChecks,
  options,
}
