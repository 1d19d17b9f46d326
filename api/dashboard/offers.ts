import type { TmToolRecord } from '../house/directory.ts'
import { isShown, listTypes, type BoardHouse, type HouseListType } from './moduleTypes.ts'
import { rangeBefore } from './ranges.ts'
import type {
  DashboardListConfig,
  DashboardModuleSettings,
  DashboardStatisticOptions,
  SettingsOf,
  StatisticType,
} from './records.ts'

export type OfferCategory = 'utils' | 'listings' | 'statistics'

/** A module that somebody can put on her board. Its name follows from its settings, as its heading does. */
export interface BoardOffer {
  /** Names it among all. */
  key: string
  category: OfferCategory
  settings: DashboardModuleSettings
  /** The column that it goes to. */
  column: number
}

const utility = (
  key: string,
  column: number,
  settings: Omit<DashboardModuleSettings, 'columnOptions'>,
): BoardOffer => ({
  key,
  category: 'utils',
  column,
  settings: { ...settings, columnOptions: [] } as DashboardModuleSettings,
})

const utilities = [
  utility('memorized', 0, { moduleType: 'memorized', config: { type: 'memorized', height: 276 } }),
  utility('favored', 0, { moduleType: 'memorized', config: { type: 'favored', height: 276 } }),
  utility('currentAppointments', 2, { moduleType: 'currentAppointments', config: { calendars: [] } }),
]

/** What comes with a default board or an imported one. */
const announcements = utility('announcements', 1, { moduleType: 'announcements', config: {} })

const columnsOf = (...cells: string[]) => cells.map(cell => [cell])
const ofPosts: Preset = {
  titleType: 'newest',
  sort: 'createTimeDesc',
  columns: columnsOf('title', 'comments', 'date'),
}
const ofTasks = { tmType: 'TASK', columns: columnsOf('title', 'recipients', 'state') }
const ofOrders: Preset[] = [
  { titleType: 'newest', showDone: 1, sort: 'createTimeDesc', columns: columnsOf('location', 'category', 'state') },
  { titleType: 'recent', state: 'done', sort: 'newestState', columns: columnsOf('location', 'category', 'doneDays') },
]

type Preset = Omit<DashboardListConfig, 'type'> & { columns: string[][] }

const presets: Record<HouseListType, Preset[]> = {
  tasks: [
    { titleType: 'todays', dateRange: 'today', showDone: 1, showExpired: false, ...ofTasks },
    {
      titleType: 'overdue',
      dateRange: 'custom',
      customDateRange: { from: '-180', to: 'now' },
      showExpired: true,
      state: 'expired',
      ...ofTasks,
    },
  ],
  repair: ofOrders,
  guest: ofOrders,
  handover: [ofPosts],
  news: [ofPosts],
  idea: [{ ...ofPosts, columns: columnsOf('title', 'comments', 'date', 'ideaState') }],
  activities: [],
}

const listsOf = (type: string, offered: Preset[]): BoardOffer[] =>
  offered.map(({ columns, ...config }) => ({
    key: `${type}/${config.titleType}`,
    category: 'listings',
    column: 1,
    settings: {
      moduleType: 'list',
      config: { type, ...config, filter: 'my', autoHeight: true },
      columnOptions: columns,
    },
  }))

/** The charts in the order of the choice: name, type, column and settings. */
type Chart = [name: string, type: StatisticType, column: number, options: DashboardStatisticOptions]

const counted: DashboardStatisticOptions = { includeDoneInTimespan: true, range: '30' }
const compared: DashboardStatisticOptions = { includeDoneInTimespan: true, range: '-30_0', rangeCompare: rangeBefore }
const byTree: DashboardStatisticOptions = { range: '30', diagramType: 'bar', showLabels: true }
const topFive: DashboardStatisticOptions = {
  range: '-30_0',
  rangeCompare: rangeBefore,
  diagramType: 'bar',
  maxEntries: 5,
  hideOverview: true,
  showLabels: true,
}

const countOf = (type: string): Chart => [type, 'type-count-statistic-module', 1, { ...byTree, type }]
const topOf = (type: string): Chart => [`top/${type}`, 'compare_type-count-statistic-module', 1, { ...topFive, type }]

/** `trees` are what a hotel's own tool files its entries by, besides their type. */
const entryCharts = (trees: string[] = []): Chart[] => [
  ['states', 'tm-states-statistic-module', 2, {}],
  ['sums', 'create-done-statistic-module', 0, counted],
  ['overTime', 'create-done-statistic-module', 1, { ...counted, groupBy: 'auto' }],
  countOf('location'),
  countOf('type'),
  ...trees.map(countOf),
  ['priorities', 'priority-count-statistic-module', 2, counted],
  ['doneTime', 'done-time-statistic-module', 1, counted],
  ['hours', 'create-hours-statistic-module', 1, counted],
  ['compared', 'compare_create-done-statistic-module', 1, compared],
  ['comparedPriorities', 'compare_priority-count-statistic-module', 1, { ...compared, hideTimeTable: true }],
  topOf('location'),
  topOf('type'),
  ...trees.map(topOf),
]

const roomsNow = 'housekeeping-work-statistic-module'
const workTime = 'housekeeping-work-time-statistic-module'
const roomCharts: Chart[] = [
  ['cleaning', roomsNow, 2, { type: 'work', routineType: 'housekeeping', splitOccupiedVacant: false }],
  ['inspection', roomsNow, 2, { type: 'work', routineType: 'inspection', splitOccupiedVacant: false }],
  ['rooms', roomsNow, 2, { type: 'workUnit', splitOccupiedVacant: false }],
  ['occupiedRooms', roomsNow, 2, { type: 'workUnit', splitOccupiedVacant: true }],
  ['cleaningTime', workTime, 1, { groupBy: 'auto', routineType: 'housekeeping' }],
  ['inspectionTime', workTime, 1, { groupBy: 'auto', routineType: 'inspection' }],
]

const chartsOf = (tmType: string | undefined, charts: Chart[]): BoardOffer[] =>
  charts.map(([name, type, column, options]) => ({
    key: `${tmType ?? 'rooms'}/${name}`,
    category: 'statistics',
    column,
    settings: {
      moduleType: 'statistics',
      config: { type, options: tmType ? { tmType, ...options } : options },
      columnOptions: [],
    },
  }))

const ownTrees = ({ trees = [], categoryTreeKey }: TmToolRecord) =>
  trees.map(({ key }) => key).filter(key => key !== categoryTreeKey)

/** All that somebody can add to her board, in the order in which it is offered. */
export const offersFor = (house: BoardHouse): BoardOffer[] =>
  [
    ...utilities,
    ...(Object.keys(listTypes) as HouseListType[]).flatMap(type => listsOf(type, presets[type])),
    ...house.tmTools.flatMap(({ accessedType }) => (accessedType ? listsOf(accessedType, ofOrders) : [])),
    ...chartsOf('REPAIR', entryCharts()),
    ...chartsOf('GUEST', entryCharts()),
    ...house.tmTools.flatMap(tool => chartsOf(tool.key, entryCharts(ownTrees(tool)))),
    ...chartsOf(undefined, roomCharts),
  ].filter(({ settings }) => isShown(settings, house))

const withFigures = [
  ['rooms/cleaning', 'GUEST/sums', 'memorized'],
  ['announcements', 'REPAIR/location', 'tasks/overdue'],
  ['currentAppointments', 'REPAIR/priorities'],
]
const withoutFigures = [['favored'], ['announcements', 'tasks/todays'], ['currentAppointments']]

/** What somebody finds who has never arranged her board. */
export function defaultBoard(house: BoardHouse): DashboardModuleSettings[][] {
  const offers = [...offersFor(house), ...(isShown(announcements.settings, house) ? [announcements] : [])]
  const hasFigures = offers.some(({ category }) => category === 'statistics')
  const settingsOf = (key: string) => offers.find(offer => offer.key === key)?.settings ?? []
  return (hasFigures ? withFigures : withoutFigures).map(keys => keys.flatMap(settingsOf))
}

/** Whether two modules are the same but for what somebody has changed in them. */
export const isLike = (offer: DashboardModuleSettings, other: DashboardModuleSettings): boolean => {
  const nameOf = ({ moduleType, config }: DashboardModuleSettings) => {
    const { type, titleType, options } = config as Partial<DashboardListConfig & SettingsOf<'statistics'>['config']>
    const { tmType, type: by, groupBy, routineType, splitOccupiedVacant } = options ?? {}
    return JSON.stringify([moduleType, type, titleType, tmType, by, groupBy, routineType, splitOccupiedVacant])
  }
  return nameOf(offer) === nameOf(other)
}
