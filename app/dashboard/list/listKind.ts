import { getIcon } from '@/ui/icons.ts'
import { currentGlobals } from '@/core/house/quorlGlobals.ts'
import { quorls } from '@/core/house/quorls.ts'
import { lang } from '@/i18n/lang.ts'
import type { FilterField, Texts } from '@/ui/list/filterFields.ts'
import { textsOf } from '@/ui/list/filterTexts.ts'
import { listRangeNames } from '@api/board/ranges.ts'
import type { DashboardListConfig, SettingsOf } from '@api/board/records.ts'
import { mdiFormatListChecks } from '@mdi/js'
import type { ModuleKind, ModuleOptions } from '../moduleKind.ts'
import { rangeFields, rangeTexts } from '../rangeFields.ts'
import { boardList } from './boardLists.ts'
import { configOf, filterTexts, keptFilters } from './listTexts.ts'

const headings: Record<string, () => string> = {
  'handover/newest': () =>
    lang.t('Newest %handovers', 'dashboard', {
      '%handovers': currentGlobals.value?.wording?.handovers || lang.t('Handovers', 'handover'),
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
  return boardList(type)?.list.title ?? ''
}

/** What each row says, in the order in which it was chosen. */
function cellsField(type: string): FilterField {
  const cells = Object.entries(boardList(type)?.cells ?? {})
  return {
    params: { cells: '' },
    input: texts => ({
      field: {
        name: 'cells',
        type: 'choices',
        label: lang.t('What each row says', 'dashboard'),
        options: cells.map(([value, { label }]) => ({ value, label: label() })),
      },
      value: texts.cells!.split(',').filter(Boolean),
      write: (chosen: string[]) => ({ cells: chosen.join(',') }),
    }),
  }
}

const daysAway = (away: number | string | undefined, otherwise: number) =>
  away === undefined ? otherwise : away === 'now' ? 0 : Number(away)

function options({ config, columnOptions }: SettingsOf<'list'>): ModuleOptions<'list'> {
  const { type, dateRange = '', customDateRange } = config
  const filters = keptFilters(boardList(type)?.list.filters ?? [])
  const days = [daysAway(customDateRange?.from, -30), daysAway(customDateRange?.to, 0)] as const
  const formerDays = rangeTexts('range', dateRange, ...days)
  return {
    fields: [
      ...filters,
      ...rangeFields({
        name: 'range',
        label: lang.t('Timespan:', 'tasks'),
        names: listRangeNames,
        none: lang.t('All days', 'dashboard'),
        ahead: true,
      }),
      cellsField(type),
    ],
    texts: { ...textsOf(filters, filterTexts(config)), ...formerDays, cells: columnOptions.flat().join(',') },
    config(texts: Texts) {
      const areSameDays = Object.entries(formerDays).every(([name, text]) => texts[name] === text)
      const isCustom = texts.range === 'custom'
      return {
        ...config,
        ...configOf(texts),
        // "Now" is more than today: it also has an hour.
        ...(!areSameDays && {
          dateRange: texts.range || undefined,
          customDateRange: isCustom ? { from: texts.rangeFrom!, to: texts.rangeTo! } : undefined,
        }),
      }
    },
    columnOptions: texts => texts.cells!.split(',').flatMap(cell => (cell ? [[cell]] : [])),
  }
}

export const listKind: ModuleKind<'list'> = {
  heading,
  icon: ({ type }) => (toolOf(type) ? getIcon(toolOf(type)!.icon) : getIcon(type)) || mdiFormatListChecks,
  options,
}
