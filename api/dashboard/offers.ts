import type { TmToolRecord } from '../org/directory.ts'
import { isShown, listTypes, type DashboardAccess, type BuiltInListType } from './moduleTypes.ts'
import { previousRange } from './ranges.ts'
import type {
  DashboardListConfig,
  DashboardModuleSettings,
  DashboardStatisticOptions,
  SettingsOf,
  StatisticType,
} from './records.ts'

export type OfferCategory = 'utils' | 'listings' | 'statistics'

/** A module that the user can add to their dashboard. Its name is built from its settings, like its heading. */
export interface BoardOffer {
  /** Unique among all offers. */
  key: string
  category: OfferCategory
  settings: DashboardModuleSettings
  /** Index of the dashboard column to which the module is added. */
  column: number
}

const utilityOffer = (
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
  utilityOffer('memorized', 0, { moduleType: 'memorized', config: { type: 'memorized', height: 276 } }),
  utilityOffer('favored', 0, { moduleType: 'memorized', config: { type: 'favored', height: 276 } }),
  utilityOffer('currentAppointments', 2, { moduleType: 'currentAppointments', config: { calendars: [] } }),
]

/** Not in the list of offers: this module only comes with the default dashboard or an imported one. */
const announcements = utilityOffer('announcements', 1, { moduleType: 'announcements', config: {} })

/** Returns the columns of a list with one cell in each. */
const columnsOf = (...cells: string[]) => cells.map(cell => [cell])
const postPreset: Preset = {
  titleType: 'newest',
  sort: 'createTimeDesc',
  columns: columnsOf('title', 'comments', 'date'),
}
const taskPreset = { tmType: 'TASK', columns: columnsOf('title', 'recipients', 'state') }
const orderPresets: Preset[] = [
  { titleType: 'newest', showDone: 1, sort: 'createTimeDesc', columns: columnsOf('location', 'category', 'state') },
  { titleType: 'recent', state: 'done', sort: 'newestState', columns: columnsOf('location', 'category', 'doneDays') },
]

type Preset = Omit<DashboardListConfig, 'type'> & { columns: string[][] }

const presets: Record<BuiltInListType, Preset[]> = {
  tasks: [
    { titleType: 'todays', dateRange: 'today', showDone: 1, showExpired: false, ...taskPreset },
    {
      titleType: 'overdue',
      dateRange: 'custom',
      customDateRange: { from: '-180', to: 'now' },
      showExpired: true,
      state: 'expired',
      ...taskPreset,
    },
  ],
  repair: orderPresets,
  guest: orderPresets,
  handover: [postPreset],
  news: [postPreset],
  idea: [{ ...postPreset, columns: columnsOf('title', 'comments', 'date', 'ideaState') }],
  activities: [],
}

const listOffers = (type: string, offered: Preset[]): BoardOffer[] =>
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

interface Chart {
  /** Part of the offer's key, which must be unique. */
  name: string
  type: StatisticType
  column: number
  options: DashboardStatisticOptions
}

const countOptions: DashboardStatisticOptions = { includeDoneInTimespan: true, range: '30' }
const compareOptions: DashboardStatisticOptions = {
  includeDoneInTimespan: true,
  range: '-30_0',
  rangeCompare: previousRange,
}
const treeOptions: DashboardStatisticOptions = { range: '30', diagramType: 'bar', showLabels: true }
const topFiveOptions: DashboardStatisticOptions = {
  range: '-30_0',
  rangeCompare: previousRange,
  diagramType: 'bar',
  maxEntries: 5,
  hideOverview: true,
  showLabels: true,
}

const countChart = (tree: string): Chart => ({
  name: tree,
  type: 'type-count-statistic-module',
  column: 1,
  options: { ...treeOptions, type: tree },
})
const topChart = (tree: string): Chart => ({
  name: `top/${tree}`,
  type: 'compare_type-count-statistic-module',
  column: 1,
  options: { ...topFiveOptions, type: tree },
})

/**
 * Returns the charts that are offered for repairs, guest requests or a custom tool. `trees` are the keys of the tool's
 * trees, except for the tree of its types.
 */
const entryCharts = (trees: string[] = []): Chart[] => [
  { name: 'states', type: 'tm-states-statistic-module', column: 2, options: {} },
  { name: 'sums', type: 'create-done-statistic-module', column: 0, options: countOptions },
  { name: 'overTime', type: 'create-done-statistic-module', column: 1, options: { ...countOptions, groupBy: 'auto' } },
  countChart('location'),
  countChart('type'),
  ...trees.map(countChart),
  { name: 'priorities', type: 'priority-count-statistic-module', column: 2, options: countOptions },
  { name: 'doneTime', type: 'done-time-statistic-module', column: 1, options: countOptions },
  { name: 'hours', type: 'create-hours-statistic-module', column: 1, options: countOptions },
  { name: 'compared', type: 'compare_create-done-statistic-module', column: 1, options: compareOptions },
  {
    name: 'comparedPriorities',
    type: 'compare_priority-count-statistic-module',
    column: 1,
    options: { ...compareOptions, hideTimeTable: true },
  },
  topChart('location'),
  topChart('type'),
  ...trees.map(topChart),
]

const roomsNow = 'housekeeping-work-statistic-module'
const workTime = 'housekeeping-work-time-statistic-module'
const roomCharts: Chart[] = [
  {
    name: 'cleaning',
    type: roomsNow,
    column: 2,
    options: { type: 'work', routineType: 'housekeeping', splitOccupiedVacant: false },
  },
  {
    name: 'inspection',
    type: roomsNow,
    column: 2,
    options: { type: 'work', routineType: 'inspection', splitOccupiedVacant: false },
  },
  { name: 'rooms', type: roomsNow, column: 2, options: { type: 'workUnit', splitOccupiedVacant: false } },
  { name: 'occupiedRooms', type: roomsNow, column: 2, options: { type: 'workUnit', splitOccupiedVacant: true } },
  { name: 'cleaningTime', type: workTime, column: 1, options: { groupBy: 'auto', routineType: 'housekeeping' } },
  { name: 'inspectionTime', type: workTime, column: 1, options: { groupBy: 'auto', routineType: 'inspection' } },
]

const chartOffers = (tmType: string | undefined, charts: Chart[]): BoardOffer[] =>
  charts.map(({ name, type, column, options }) => ({
    key: `${tmType ?? 'rooms'}/${name}`,
    category: 'statistics',
    column,
    settings: {
      moduleType: 'statistics',
      config: { type, options: tmType ? { tmType, ...options } : options },
      columnOptions: [],
    },
  }))

const additionalTrees = ({ trees = [], categoryTreeKey }: TmToolRecord) =>
  trees.map(({ key }) => key).filter(key => key !== categoryTreeKey)

/** Returns all modules that the user can add, in the order in which they are offered. */
export function offersFor(access: DashboardAccess): BoardOffer[] {
  const builtInTypes = Object.keys(listTypes) as BuiltInListType[]
  const allOffers = [
    ...utilities,
    ...builtInTypes.flatMap(type => listOffers(type, presets[type])),
    ...access.tmTools.flatMap(({ accessedType }) => (accessedType ? listOffers(accessedType, orderPresets) : [])),
    ...chartOffers('REPAIR', entryCharts()),
    ...chartOffers('GUEST', entryCharts()),
    ...access.tmTools.flatMap(tool => chartOffers(tool.key, entryCharts(additionalTrees(tool)))),
    ...chartOffers(undefined, roomCharts),
  ]
  return allOffers.filter(({ settings }) => isShown(settings, access))
}

/** Keys of the offers on the default dashboard, by column. */
const defaultWithMetrics = [
  ['rooms/cleaning', 'GUEST/sums', 'memorized'],
  ['announcements', 'REPAIR/location', 'tasks/overdue'],
  ['currentAppointments', 'REPAIR/priorities'],
]
const defaultWithoutMetrics = [['favored'], ['announcements', 'tasks/todays'], ['currentAppointments']]

/** Returns the modules of a dashboard that the user has never edited, by column. */
export function defaultBoard(access: DashboardAccess): DashboardModuleSettings[][] {
  const offers = offersFor(access)
  if (isShown(announcements.settings, access)) offers.push(announcements)

  const hasMetrics = offers.some(({ category }) => category === 'statistics')
  const columns = hasMetrics ? defaultWithMetrics : defaultWithoutMetrics
  // The user may have no access to some of these modules.
  const findSettings = (key: string) => offers.find(offer => offer.key === key)?.settings
  return columns.map(keys => keys.map(findSettings).filter(settings => settings !== undefined))
}

/** Whether two dashboard modules show the same data, even if the user has changed other settings of one of them. */
export const showsSameData = (offer: DashboardModuleSettings, existing: DashboardModuleSettings): boolean =>
  serializedSubject(offer) === serializedSubject(existing)

/** Returns the settings that determine the data of a module as text. */
function serializedSubject({ moduleType, config }: DashboardModuleSettings): string {
  const { type, titleType, options } = config as Partial<DashboardListConfig & SettingsOf<'statistics'>['config']>
  const { tmType, type: countedBy, groupBy, routineType, splitOccupiedVacant } = options ?? {}
  return JSON.stringify([moduleType, type, titleType, tmType, countedBy, groupBy, routineType, splitOccupiedVacant])
}
