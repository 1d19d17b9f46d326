import { areas, type Lock } from '../house/entryTypes.ts'
import type { TmToolRecord } from '../house/directory.ts'
import type { AnalyticsTool } from '../analytics/statistics.ts'
import { listRange, range } from './ranges.ts'
import { flag, id, listOf, numberIn, oneOf, optional, recordOf, text, type Reader } from './readers.ts'
import {
  statisticTypes,
  type ConfigOf,
  type DashboardModuleSettings,
  type DashboardStatisticOptions,
  type ModuleType,
  type SharedConfig,
} from './records.ts'

/** What decides which modules somebody can have. */
export interface BoardHouse {
  /** What is switched on where she works, and open to her. */
  products: string[]
  /** The own tools of that hotel. */
  tmTools: TmToolRecord[]
  /** Whose figures she may see, in whichever hotel. */
  figures: AnalyticsTool[]
}

interface ModuleTypeInfo<Type extends ModuleType> {
  /** What its config may hold. All else is left away. */
  config: { [Name in keyof Required<Omit<ConfigOf<Type>, keyof SharedConfig>>]: Reader }
  /** Whether somebody has what it shows. */
  isOpen?: (config: ConfigOf<Type>, house: BoardHouse) => boolean
  /** It stands on top of its column, and nobody moves it. */
  isFixed?: true
  /** One can make it higher and lower. */
  hasHeight?: true
  /** What it shows is chosen also by those who may not arrange their board. */
  isChosenByAll?: true
}

const shared = {
  title: optional(text(200)),
  height: optional(numberIn(30, 5000)),
  autoHeight: optional(flag),
  protectedAgainstChanges: optional(oneOf('completely', 'exceptLayout')),
} satisfies Record<keyof SharedConfig, Reader>

const daysAway = numberIn(-3650, 3650)
const day: Reader = value => (value === 'now' ? value : daysAway(value))

/** The lists that every hotel can have, by the product that switches them on. */
export const listTypes = {
  tasks: { product: areas.task.module },
  repair: { product: areas.repair.module },
  guest: { product: areas.guest.module },
  handover: { product: areas.handover.module },
  news: { product: areas.news.module },
  idea: { product: areas.idea.module },
  activities: { product: 'activityStream' },
} as const satisfies Record<string, { product: string }>

export type HouseListType = keyof typeof listTypes

/** The product of a list; nothing for one that isn't known. */
const productOfList = (type: string, { tmTools }: BoardHouse): string | undefined =>
  Object.hasOwn(listTypes, type)
    ? listTypes[type as HouseListType].product
    : tmTools.find(tool => tool.accessedType === type)?.productName

/** What a statistic with this `tmType` counts. */
export function countedTool(tmType: string | undefined): AnalyticsTool {
  if (!tmType) return areas.housekeeping.module
  if (tmType === 'REPAIR') return areas.repair.module
  return tmType === 'GUEST' ? areas.guest.module : tmType
}

/**
 * Every type of module. The choice, new and imported modules, and all checks follow from it; the app adds what shows
 * each as a `Record<ModuleType, …>`.
 */
export const moduleTypes = {
  list: {
    config: {
      type: text(100, 1),
      titleType: optional(oneOf('newest', 'recent', 'todays', 'overdue')),
      filter: optional(text(50)),
      dateRange: optional(listRange),
      customDateRange: optional(recordOf({ from: day, to: day })),
      state: optional(text(50)),
      showDone: optional(oneOf(0, 1)),
      showExpired: optional(flag),
      tmType: optional(text(50)),
      sort: optional(text(50)),
      categoryID: optional(id),
      locationID: optional(id),
      userID: optional(id),
      groupID: optional(id),
      quorlID: optional(id),
      unreadOnly: optional(flag),
      activityTypes: optional(listOf(text(100))),
    },
    isOpen: ({ type }, house) => house.products.includes(productOfList(type, house) ?? ''),
    hasHeight: true,
  },
  statistics: {
    config: {
      type: oneOf(...statisticTypes),
      options: recordOf({
        tmType: optional(text(100)),
        type: optional(text(100)),
        range: optional(range),
        rangeCompare: optional(range),
        includeDoneInTimespan: optional(flag),
        groupBy: optional(oneOf('auto')),
        diagramType: optional(oneOf('bar')),
        showLabels: optional(flag),
        maxEntries: optional(numberIn(1, 100)),
        hideOverview: optional(flag),
        hideTimeTable: optional(flag),
        hideDone: optional(flag),
        routineType: optional(oneOf('housekeeping', 'inspection', 'guestService')),
        routineId: optional(id),
        splitOccupiedVacant: optional(flag),
        mode: optional(oneOf('created', 'done')),
        quorlID: optional(id),
        quorlIDCompare: optional(id),
      } satisfies Record<keyof DashboardStatisticOptions, Reader>),
    },
    isOpen: ({ options }, { figures }) => figures.includes(countedTool(options.tmType)),
  },
  home: { config: {}, isFixed: true },
  tippUpdate: { config: { type: oneOf('tipps', 'updates', 'tippsAndUpdates') }, isFixed: true },
  announcements: {
    config: {},
    isOpen: (_, { products }) => products.includes('announcements'),
    isFixed: true,
  },
  memorized: {
    config: { type: oneOf('memorized', 'favored'), filter: optional(text(200)) },
    hasHeight: true,
  },
  activityStream: {
    config: {
      streamType: optional(oneOf('Activitystream', 'Notifications', 'Moments')),
      streamQuorl: optional(id),
    },
    isOpen: (_, { products }) => products.includes('activityStream'),
  },
  currentAppointments: {
    config: { calendars: listOf(id) },
    isOpen: (_, { products }) => products.includes(areas.calendar.module),
    hasHeight: true,
    isChosenByAll: true,
  },
} as const satisfies { [Type in ModuleType]: ModuleTypeInfo<Type> }

/** For whoever looks one up: not each has all of it. */
export const typeInfo = (type: ModuleType) => moduleTypes[type] as ModuleTypeInfo<ModuleType>

/**
 * Settings from outside as they may be stored: what no module knows is left away. Nothing when it is no module, or one of
 * its settings makes no sense.
 */
export function allowedSettings(given: unknown): DashboardModuleSettings | undefined {
  const { moduleType, config, columnOptions = [] } = (given ?? {}) as Partial<Record<string, unknown>>
  if (typeof moduleType !== 'string' || !Object.hasOwn(moduleTypes, moduleType)) return undefined
  // An empty record may arrive as an empty list.
  const record = Array.isArray(config) && !config.length ? {} : config
  const allowed = {
    moduleType,
    config: recordOf({ ...shared, ...typeInfo(moduleType as ModuleType).config })(record),
    columnOptions: listOf(listOf(text(50), 20), 20)(columnOptions),
  }
  return allowed.config && allowed.columnOptions ? (allowed as DashboardModuleSettings) : undefined
}

/** Whether somebody can see a module at all. */
export const isShown = ({ moduleType, config }: DashboardModuleSettings, house: BoardHouse): boolean =>
  typeInfo(moduleType).isOpen?.(config as never, house) ?? true

/** Products whose areas some people are kept out of, by a state that they have in the hotel. */
const locks = new Map<string, Lock>(
  Object.values(areas).flatMap(area => ('module' in area && 'lock' in area ? [[area.module, area.lock]] : [])),
)

/** The products of a hotel that are open to somebody who has these states there. */
export const openProducts = (products: string[], tmTools: TmToolRecord[], states: string[]): string[] =>
  products.filter(product => {
    const isTool = tmTools.some(tool => tool.productName === product)
    const lock = isTool ? areas.tool.lock : locks.get(product)
    return !lock || !states.includes(lock)
  })
