import { analyticsAccess } from '@/analytics/analyticsAccess.ts'
import { today } from '@/core/timeZones/today.ts'
import { lang } from '@/i18n/lang.ts'
import { flagFilterField, type FilterParams } from '@/ui/list/filterFields.ts'
import { countedTool } from '@api/dashboard/moduleTypes.ts'
import { previousRange, rangeDays, rangeNames } from '@api/dashboard/ranges.ts'
import type { DashboardStatisticConfig, StatisticType } from '@api/dashboard/records.ts'
import {
  mdiChartBar,
  mdiChartBellCurve,
  mdiChartDonut,
  mdiChartLine,
  mdiChartTimelineVariant,
  mdiCompareHorizontal,
  mdiPoll,
} from '@mdi/js'
import { hotelField } from '../hotelField.ts'
import type { ModuleKind } from '../moduleKind.ts'
import { rangeFields, rangeTexts } from '../rangeFields.ts'
import { isComparison, isLive } from './statisticCharts.ts'
import { statisticHeading } from './statisticHeading.ts'

/** Icons by type of statistic. The comparisons aren't listed, since they all have the same icon. */
const icons: Record<Exclude<StatisticType, `compare_${string}`>, string> = {
  'tm-states-statistic-module': mdiChartDonut,
  'create-done-statistic-module': mdiChartBar,
  'type-count-statistic-module': mdiPoll,
  'priority-count-statistic-module': mdiPoll,
  'done-time-statistic-module': mdiChartTimelineVariant,
  'create-hours-statistic-module': mdiChartBellCurve,
  'housekeeping-work-statistic-module': mdiChartDonut,
  'housekeeping-work-time-statistic-module': mdiChartLine,
}

/** Converts a stored range to the values of the fields. */
function rangeFieldValues(name: string, code: string | undefined): FilterParams {
  const { first, last } = rangeDays(code, today())
  const from = first - today()
  const to = last - today()
  return rangeTexts(name, rangeNameOf(code, from, to), from, to)
}

function rangeNameOf(code: string | undefined, from: number, to: number): string {
  if (code && rangeNames.includes(code)) return code
  // Some ranges are stored by their days, although they have a name.
  if (from === -30 && to === 0) return 'last30Days'
  if (from === -7 && to === 0) return 'last7Days'
  return 'custom'
}

/** Converts the values of the fields to a range as it is stored: its name, or its days relative to today as "-14_0". */
function rangeCode(name: string, texts: FilterParams): string | undefined {
  if (texts[name] !== 'custom') return texts[name]
  const from = texts[`${name}From`]
  const to = texts[`${name}To`]
  return `${from}_${to}`
}

/** The options of a statistic: hotel, period and comparison. */
function optionsOf({ config }: { config: DashboardStatisticConfig }) {
  const { options, type } = config
  const hasDays = !isLive(type)
  const isAlwaysCompared = type.startsWith('compare_')
  const hasComparison = (texts: FilterParams) => hasDays && (isAlwaysCompared || texts.isCompared === '1')
  const accessibleHotels = analyticsAccess.hotels(countedTool(options.tmType))
  const hotels = [
    { value: '', label: lang.t('Not fixed (determined by logged in network)', 'dashboard') },
    ...accessibleHotels.map(({ ID, name }) => ({ value: String(ID), label: name })),
  ]
  const comparisonSwitch = flagFilterField({
    name: 'isCompared',
    label: lang.t('Compare with other days', 'dashboard'),
  })
  return {
    fields: [
      hotelField({ name: 'quorlID', label: lang.t('Hotel', 'dashboard'), hotels, stored: options.quorlID }),
      ...rangeFields({
        name: 'range',
        label: lang.t('Period', 'statistic'),
        names: rangeNames,
        isShown: () => hasDays,
      }),
      ...(hasDays && !isAlwaysCompared ? [comparisonSwitch] : []),
      ...rangeFields({
        name: 'rangeCompare',
        label: lang.t('Compare with', 'dashboard'),
        names: rangeNames,
        isShown: hasComparison,
      }),
      hotelField({
        name: 'quorlIDCompare',
        label: lang.t('Hotel to compare with', 'dashboard'),
        hotels,
        stored: options.quorlIDCompare,
        defaultFrom: 'quorlID',
        isShown: hasComparison,
      }),
    ],
    texts: {
      quorlID: String(options.quorlID ?? ''),
      quorlIDCompare: String(options.quorlIDCompare ?? ''),
      isCompared: isComparison(config) ? '1' : '0',
      ...rangeFieldValues('range', options.range),
      ...rangeFieldValues('rangeCompare', options.rangeCompare ?? previousRange),
    },
    /** Converts the values of the fields back to settings. */
    config(texts: FilterParams): DashboardStatisticConfig {
      const isCompared = hasComparison(texts)
      return {
        ...config,
        options: {
          ...options,
          quorlID: texts.quorlID || undefined,
          quorlIDCompare: isCompared ? texts.quorlIDCompare || undefined : undefined,
          range: hasDays ? rangeCode('range', texts) : options.range,
          rangeCompare: isCompared ? rangeCode('rangeCompare', texts) : undefined,
        },
      }
    },
  }
}

export const statisticKind: ModuleKind<'statistics'> = {
  heading: statisticHeading,
  icon: ({ type }) => (type in icons ? icons[type as keyof typeof icons] : mdiCompareHorizontal),
  options: optionsOf,
}
