import { lang } from '@/i18n/lang.ts'
import type { Day } from '@api/time/days.ts'
import type { Period } from '@api/time/periods.ts'
import { stretchOf } from '@api/analytics/stretches.ts'
import type { ChartModule, StatModuleAttributes } from './charts/chartSettings.ts'
import type { Choice } from './choice/choice.ts'
import { periodWords } from './choice/dayWords.ts'
import type { FigureTool } from './choice/figureTools.ts'
import type { HotelGroup } from './choice/hotelGroups.ts'
import type { TableSettings } from '@api/analytics/tableSettings.ts'
import type { ViewedChart } from './views.ts'

const house = new Map([
  ['repairTool', 'repair'],
  ['guestRequest', 'guest'],
  ['tasks2', 'tasks'],
])

const datesOf = ({ first, last }: Period) => ({ startDate: stretchOf('day', first), endDate: stretchOf('day', last) })

/** What a table is asked for. */
export function tableSettings(choice: Choice): TableSettings {
  const { tool, hotels, period, comparison, compared, showAverage, perQuorl } = choice
  const group = ({ name, quorlIDs }: HotelGroup) => ({ name, quorlIDs })
  const before = compared && datesOf(compared.period)
  return {
    selectedTool: tool.key,
    type: house.get(tool.key)?.toUpperCase() ?? tool.type,
    quorlIds: hotels.quorlIDs,
    ...datesOf(period),
    ...(comparison === 'hotels'
      ? { area: group(hotels), areaCompare: group(compared!.hotels) }
      : { startDateCompare: before?.startDate, endDateCompare: before?.endDate }),
    perQuorl,
    showAverage,
  }
}

const lengthOf = ({ first, last }: Period) => last - first

/** A day or two are no course of things: then the week before shows, too, as it does for those that stand beside them. */
function overTime({ period, compared }: Choice): StatModuleAttributes {
  if (lengthOf(period) > 2) return {}
  const first = period.first - 7
  const other = compared?.period
  const course = { startDate: stretchOf('day', first), hideTotal: true }
  const isAmongThem = other && other.first >= first && other.last <= period.last
  if (!other || isAmongThem) return course
  if (lengthOf(other) !== lengthOf(period)) return {}
  return { ...course, startDateCompare: stretchOf('day', other.first - 7) }
}

const tmTypeOf = ({ key }: FigureTool) => (key === 'housekeeping' ? undefined : (house.get(key) ?? key))

export interface PlacedChart {
  title?: string
  module: ChartModule
  settings: StatModuleAttributes
}

/** What is compared stands beside it, where the chart doesn't show both. */
export function placedCharts(charts: ViewedChart[], choice: Choice, today: Day): PlacedChart[] {
  const { tool, comparison, compared } = choice
  return charts.flatMap(({ module, title, isOverTime, isOfCluster: _, showsBoth, isOfBoth, ...chart }) => {
    const settingsFor = ({ hotels, period }: Pick<Choice, 'hotels' | 'period'>): StatModuleAttributes => ({
      ...chart,
      tmType: tmTypeOf(tool),
      quorlId: hotels.quorlIDs[0],
      quorlIds: hotels.quorlIDs,
      includeDone: true,
      ...datesOf(period),
    })
    const course = isOverTime && overTime(choice)
    const settings = { ...settingsFor(choice), ...course }
    if (!compared) return { title, module, settings }
    const other = settingsFor(compared)
    if (showsBoth) {
      const { startDate: startDateCompare, endDate: endDateCompare, quorlId: quorlIdCompare } = other
      const both = { ...settings, startDateCompare, endDateCompare, quorlIdCompare, ...course }
      if (!isOfBoth) return { title, module, settings: both }
      return [
        { title: lang.t('Done', 'statistic'), module, settings: { ...both, mode: 'done' } },
        { title: lang.t('Created', 'statistic'), module, settings: { ...both, mode: 'created' } },
      ]
    }
    const titleOf = ({ hotels, period }: Pick<Choice, 'hotels' | 'period'>) => {
      const which = comparison === 'hotels' ? hotels.name : periodWords(period, today)
      return lang.labelled(title ?? '', which)
    }
    return [
      { title: titleOf(choice), module, settings },
      { title: titleOf(compared), module, settings: other },
    ]
  })
}
