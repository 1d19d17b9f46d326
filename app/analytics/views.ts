import { lang } from '@/i18n/lang.ts'
import type { StatTableName } from '@api/analytics/columns.ts'
import type { AnalyticsTool } from '@api/analytics/statistics.ts'
import type { ChartModule, StatModuleAttributes } from './charts/chartSettings.ts'
import type { Choice } from './choice/choice.ts'
import { isCluster } from './choice/hotelGroups.ts'
import { figures } from './openFigures.ts'

export interface ViewedChart extends StatModuleAttributes {
  module: ChartModule
  /** It can add several hotels up. */
  isOfCluster?: true
  /** It tells how things went from day to day. */
  isOverTime?: true
  /** It shows by itself what is compared. */
  showsBoth?: true
  /** It tells what came up and what was done: one beside the other where they are compared. */
  isOfBoth?: true
  /** Where other charts stand beside it. */
  title?: string
}

/** The column that answers first. */
export interface Lead {
  table: StatTableName
  id: number
}

/** One way to look at the figures of a tool. */
export interface FigureView {
  /** In the address. */
  name: string
  label: string
  /** What one wants to know of a single hotel. */
  lead?: Lead
  charts: ViewedChart[]
  table?: StatTableName
  /** The column of the table by which several hotels are compared first. */
  column?: number
  /** Of a single hotel, one wants to see its people. */
  isOfPeople?: boolean
}

const leads = {
  created: { table: 'createDoneTableModule', id: 37 },
  done: { table: 'createDoneTableModule', id: 39 },
  resolutionTime: { table: 'createDoneTableModule', id: 40 },
  roomsCleaned: { table: 'housekeepingOverviewTableModule', id: 1 },
  cleaned: { table: 'housekeepingTable_new_3', id: 125 },
  cleaningTime: { table: 'activity_table_1', id: 105 },
  inspected: { table: 'housekeepingTable_new_5', id: 126 },
  inspectionTime: { table: 'activity_table_1', id: 109 },
} as const satisfies Record<string, Lead>

const overTime = { groupBy: 'auto', isOverTime: true, showsBoth: true } as const

const roomViews = (): FigureView[] => [
  {
    name: 'rooms',
    label: lang.t('Rooms', 'statistic'),
    lead: leads.roomsCleaned,
    charts: [{ module: 'housekeepingCleanedInspectedStatisticModule' }],
    table: 'housekeepingTable_new_1',
    column: 49,
  },
  {
    name: 'cleaning',
    label: lang.t('Cleaning', 'statistic'),
    lead: leads.cleaned,
    charts: [],
    table: 'housekeepingTable_new_2',
    column: leads.cleaned.id,
  },
  {
    name: 'cleaningTime',
    label: lang.t('Cleaning time', 'statistic'),
    lead: leads.cleaningTime,
    charts: [{ module: 'housekeepingWorkTimeStatisticModule', routineType: 'housekeeping', ...overTime }],
    table: 'housekeepingTable_new_3',
    column: 77,
  },
  {
    name: 'inspection',
    label: lang.t('Inspection', 'statistic'),
    lead: leads.inspected,
    charts: [
      {
        module: 'housekeepingAccuracyRateStatisticModule',
        title: lang.t('Inspection accuracy', 'statistic'),
        isOfCluster: true,
      },
    ],
    table: 'housekeepingTable_new_4',
    column: leads.inspected.id,
  },
  {
    name: 'inspectionTime',
    label: lang.t('Inspection time', 'statistic'),
    lead: leads.inspectionTime,
    charts: [{ module: 'housekeepingWorkTimeStatisticModule', routineType: 'inspection', ...overTime }],
    table: 'housekeepingTable_new_5',
    column: 97,
  },
  { name: 'activity', label: lang.t('Activity', 'statistic'), charts: [], table: 'activity_table_1', isOfPeople: true },
  { name: 'credits', label: lang.t('Credits', 'statistic'), charts: [], table: 'credits_table_1', isOfPeople: true },
]

const createdAndDone = (): FigureView => ({
  name: 'created',
  label: lang.t('Created and done', 'statistic'),
  lead: leads.done,
  charts: [{ module: 'createDoneStatisticModule', ...overTime, isOfBoth: true }],
  table: 'createDoneTableModule',
  column: leads.done.id,
})

function treesOf(key: string): FigureView[] {
  const tool = figures.ownTool(key)
  const hasTypes = !tool || tool.categoryTreeKey
  const own = tool?.trees?.filter(tree => tree.key !== tool.categoryTreeKey) ?? []
  const view = (type: string, label: string): FigureView => ({
    name: type,
    label,
    lead: leads.created,
    charts: [{ module: 'typeCountStatisticModule', type, diagramType: 'bar' }],
  })
  return [
    ...(hasTypes ? [view('type', lang.t('Types', 'statistic'))] : []),
    view('location', lang.t('Places', 'statistic')),
    ...own.map(tree => view(tree.key, tree.labelPlural ?? lang.t(tree.key, 'tmTool'))),
  ]
}

const entryViews = (key: string): FigureView[] => [
  createdAndDone(),
  {
    name: 'priorities',
    label: lang.t('Priorities', 'statistic'),
    lead: leads.created,
    charts: [{ module: 'priorityCountStatisticModule' }],
  },
  {
    name: 'hours',
    label: lang.t('Hours of the day', 'statistic'),
    lead: leads.created,
    charts: [{ module: 'createHoursStatisticModule', showsBoth: true }],
  },
  {
    name: 'time',
    label: lang.t('Time until done', 'statistic'),
    lead: leads.resolutionTime,
    charts: [{ module: 'doneTimeStatisticModule' }],
  },
  {
    name: 'states',
    label: lang.t('States', 'statistic'),
    lead: leads.created,
    charts: [{ module: 'tmStatesStatisticModule' }],
  },
  ...treesOf(key),
]

/** The view that says more than this chart of entries alone. Each thing by which they are counted has a view of its own. */
export const viewOfChart = (module: ChartModule, type = '') =>
  entryViews('').find(({ charts }) => charts.some(chart => chart.module === module && !chart.type))?.name ?? type

const viewsOfTool: Partial<Record<AnalyticsTool, () => FigureView[]>> = {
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

/** What can be seen of a tool. Of several hotels that is what compares them, or adds them up. */
export function viewsOf({ tool, hotels, comparison, compared }: Choice): FigureView[] {
  const views = viewsOfTool[tool.key]?.() ?? entryViews(tool.key)
  const areMany = [hotels, compared?.hotels].some(one => one && isCluster(one))
  return views
    .map(view => {
      const areRows = areMany || (view.table && comparison === 'hotels')
      const charts = areRows ? view.charts.filter(chart => chart.isOfCluster) : view.charts
      return { ...view, charts, isOfPeople: view.isOfPeople && !areRows }
    })
    .filter(({ charts, table }) => charts.length || table)
}
