import { lang } from '@/i18n/lang.ts'
import type { StatTableName } from '@api/analytics/columns.ts'
import type { AnalyticsTool } from '@api/analytics/statistics.ts'
import type { ChartModule, StatModuleAttributes } from './charts/chartSettings.ts'
import type { AnalyticsFilter } from './filter/analyticsFilter.ts'
import { isCluster } from './filter/hotelGroups.ts'
import { analyticsAccess } from './analyticsAccess.ts'

export interface ViewChart extends StatModuleAttributes {
  module: ChartModule
  /** The chart can show the sum of several hotels. */
  canSumHotels?: true
  /** Shows values over time. */
  isOverTime?: true
  /** Whether a single chart can also show the period or hotel to compare with. Otherwise, that gets a second chart. */
  includesComparison?: true
  /** Shows created and completed entries in one chart. With a comparison, each of them gets its own chart. */
  isSplitIfCompared?: true
  /** Heading, if there are several charts. */
  title?: string
}

/** A column of a metrics table that is shown first, as a single number. */
export interface KeyMetric {
  table: StatTableName
  id: number
}

/** A tab with metrics of a tool. */
export interface AnalyticsView {
  /** Name of the tab in the URL. */
  name: string
  label: string
  /** The metric that is shown as a single number if only one hotel is selected. */
  keyMetric?: KeyMetric
  charts: ViewChart[]
  table?: StatTableName
  /** ID of the table column by which several hotels are compared by default. */
  column?: number
  /** For a single hotel, show a row for each user. */
  showsUsers?: boolean
}

const keyMetrics = {
  created: { table: 'createDoneTableModule', id: 37 },
  done: { table: 'createDoneTableModule', id: 39 },
  resolutionTime: { table: 'createDoneTableModule', id: 40 },
  roomsCleaned: { table: 'housekeepingOverviewTableModule', id: 1 },
  cleaned: { table: 'housekeepingTable_new_3', id: 125 },
  cleaningTime: { table: 'activity_table_1', id: 105 },
  inspected: { table: 'housekeepingTable_new_5', id: 126 },
  inspectionTime: { table: 'activity_table_1', id: 109 },
} as const satisfies Record<string, KeyMetric>

const overTime = { groupBy: 'auto', isOverTime: true, includesComparison: true } as const

const roomViews = (): AnalyticsView[] => [
  {
    name: 'rooms',
    label: lang.t('Rooms', 'statistic'),
    keyMetric: keyMetrics.roomsCleaned,
    charts: [{ module: 'housekeepingCleanedInspectedStatisticModule' }],
    table: 'housekeepingTable_new_1',
    column: 49,
  },
  {
    name: 'cleaning',
    label: lang.t('Cleaning', 'statistic'),
    keyMetric: keyMetrics.cleaned,
    charts: [],
    table: 'housekeepingTable_new_2',
    column: keyMetrics.cleaned.id,
  },
  {
    name: 'cleaningTime',
    label: lang.t('Cleaning time', 'statistic'),
    keyMetric: keyMetrics.cleaningTime,
    charts: [{ module: 'housekeepingWorkTimeStatisticModule', routineType: 'housekeeping', ...overTime }],
    table: 'housekeepingTable_new_3',
    column: 77,
  },
  {
    name: 'inspection',
    label: lang.t('Inspection', 'statistic'),
    keyMetric: keyMetrics.inspected,
    charts: [
      {
        module: 'housekeepingAccuracyRateStatisticModule',
        title: lang.t('Inspection accuracy', 'statistic'),
        canSumHotels: true,
      },
    ],
    table: 'housekeepingTable_new_4',
    column: keyMetrics.inspected.id,
  },
  {
    name: 'inspectionTime',
    label: lang.t('Inspection time', 'statistic'),
    keyMetric: keyMetrics.inspectionTime,
    charts: [{ module: 'housekeepingWorkTimeStatisticModule', routineType: 'inspection', ...overTime }],
    table: 'housekeepingTable_new_5',
    column: 97,
  },
  { name: 'activity', label: lang.t('Activity', 'statistic'), charts: [], table: 'activity_table_1', showsUsers: true },
  { name: 'credits', label: lang.t('Credits', 'statistic'), charts: [], table: 'credits_table_1', showsUsers: true },
]

const createdAndDone = (): AnalyticsView => ({
  name: 'created',
  label: lang.t('Created and done', 'statistic'),
  keyMetric: keyMetrics.done,
  charts: [{ module: 'createDoneStatisticModule', ...overTime, isSplitIfCompared: true }],
  table: 'createDoneTableModule',
  column: keyMetrics.done.id,
})

/** Returns a tab for each tree of a tool: its types, the locations, and its own trees. */
function treeViews(key: string): AnalyticsView[] {
  const tool = analyticsAccess.ownTool(key)
  const views: AnalyticsView[] = []
  // Custom tools may have no types. All other modules have them.
  const hasTypes = !tool || tool.categoryTreeKey
  if (hasTypes) views.push(treeView('type', lang.t('Types', 'statistic')))
  views.push(treeView('location', lang.t('Places', 'statistic')))
  for (const tree of tool?.trees ?? []) {
    const isTreeOfTypes = tree.key === tool!.categoryTreeKey
    if (!isTreeOfTypes) views.push(treeView(tree.key, tree.labelPlural ?? lang.t(tree.key, 'tmTool')))
  }
  return views
}

const treeView = (type: string, label: string): AnalyticsView => ({
  name: type,
  label,
  keyMetric: keyMetrics.created,
  charts: [{ module: 'typeCountStatisticModule', type, diagramType: 'bar' }],
})

const entryViews = (key: string): AnalyticsView[] => [
  createdAndDone(),
  {
    name: 'priorities',
    label: lang.t('Priorities', 'statistic'),
    keyMetric: keyMetrics.created,
    charts: [{ module: 'priorityCountStatisticModule' }],
  },
  {
    name: 'hours',
    label: lang.t('Hours of the day', 'statistic'),
    keyMetric: keyMetrics.created,
    charts: [{ module: 'createHoursStatisticModule', includesComparison: true }],
  },
  {
    name: 'time',
    label: lang.t('Time until done', 'statistic'),
    keyMetric: keyMetrics.resolutionTime,
    charts: [{ module: 'doneTimeStatisticModule' }],
  },
  {
    name: 'states',
    label: lang.t('States', 'statistic'),
    keyMetric: keyMetrics.created,
    charts: [{ module: 'tmStatesStatisticModule' }],
  },
  ...treeViews(key),
]

/**
 * Returns the name of the analytics tab that contains a chart about entries. Charts by type or location have a tab for
 * each tree, whose name is `type`.
 */
export function viewOfChart(module: ChartModule, type = ''): string {
  const view = entryViews('').find(({ charts }) => charts.some(chart => chart.module === module && !chart.type))
  return view ? view.name : type
}

const viewsOfTool: Partial<Record<AnalyticsTool, () => AnalyticsView[]>> = {
  tasks2: () => [
    createdAndDone(),
    {
      name: 'checklists',
      label: lang.t('Checklists', 'statistic'),
      charts: [],
      table: 'taskCompletionTableModule',
    },
  ],
  housekeeping: roomViews,
  member: () => [
    { name: 'users', label: lang.t('Users', 'statistics'), charts: [], table: 'activeUsersTableModule' },
    { name: 'devices', label: lang.t('Devices', 'statistic'), charts: [], table: 'activeDevicesTableModule' },
  ],
}

/**
 * Returns the analytics tabs of a tool. If several hotels are selected, they contain only charts that can add up
 * hotels.
 */
export function viewsOf({ tool, hotels, comparison, compared }: AnalyticsFilter): AnalyticsView[] {
  const views = viewsOfTool[tool.key]?.() ?? entryViews(tool.key)
  const hasCluster = isCluster(hotels) || (compared !== undefined && isCluster(compared.hotels))
  const adaptedViews = views.map(view => {
    const hasSeveralHotels = hasCluster || (view.table && comparison === 'hotels')
    if (!hasSeveralHotels) return view
    return { ...view, charts: view.charts.filter(chart => chart.canSumHotels), showsUsers: false }
  })
  return adaptedViews.filter(({ charts, table }) => charts.length || table)
}
