import { areas, type Lock } from '../org/entryTypes.ts'
import type { TmToolRecord } from '../org/directory.ts'
import type { AnalyticsTool } from '../analytics/statistics.ts'
import { listRange, range } from './ranges.ts'
import { flag, id, listOf, numberIn, oneOf, optional, recordOf, text, type Validator } from './validators.ts'
import {
  statisticTypes,
  type ConfigOf,
  type DashboardModuleSettings,
  type DashboardStatisticOptions,
  type ModuleType,
  type SharedConfig,
} from './records.ts'

/** Data that decides which modules a user can have. */
export interface DashboardAccess {
  /** Products that the hotel has and the user has access to. */
  products: string[]
  /** Tools that the hotel has defined itself, such as lost property. */
  tmTools: TmToolRecord[]
  /** Tools whose metrics the user may see in at least one hotel. */
  analyticsTools: AnalyticsTool[]
}

interface ModuleTypeInfo<Type extends ModuleType> {
  /** One validator for each field of the module's config. Fields without a validator are dropped. */
  config: { [Name in keyof Required<Omit<ConfigOf<Type>, keyof SharedConfig>>]: Validator }
  /** Whether the user has access to what the module shows. The default is true. */
  isOpen?: (config: ConfigOf<Type>, access: DashboardAccess) => boolean
  /** Whether the module stays at the top of its column and can't be moved. */
  isFixed?: true
  /** Whether users can change the height of the module. */
  hasHeight?: true
  /** Whether users who may not edit their dashboard can still choose what this module shows. */
  isChosenByAll?: true
}

const sharedConfig = {
  title: optional(text(200)),
  height: optional(numberIn(30, 5000)),
  autoHeight: optional(flag),
  protectedAgainstChanges: optional(oneOf('completely', 'exceptLayout')),
} satisfies Record<keyof SharedConfig, Validator>

const dayOffset = numberIn(-3650, 3650)
const dayOffsetOrNow: Validator = value => (value === 'now' ? value : dayOffset(value))

/** The lists that every hotel can have, with the product that enables them. */
export const listTypes = {
  tasks: { product: areas.task.module },
  repair: { product: areas.repair.module },
  guest: { product: areas.guest.module },
  handover: { product: areas.handover.module },
  news: { product: areas.news.module },
  idea: { product: areas.idea.module },
  activities: { product: 'activityStream' },
} as const satisfies Record<string, { product: string }>

export type BuiltInListType = keyof typeof listTypes

/** Returns the product that enables a list, or undefined for an unknown list. */
function productOfList(type: string, { tmTools }: DashboardAccess): string | undefined {
  if (Object.hasOwn(listTypes, type)) return listTypes[type as BuiltInListType].product
  return tmTools.find(tool => tool.accessedType === type)?.productName
}

/** Returns the tool whose entries a statistic with this `tmType` counts. */
export function countedTool(tmType: string | undefined): AnalyticsTool {
  if (!tmType) return areas.housekeeping.module
  if (tmType === 'REPAIR') return areas.repair.module
  return tmType === 'GUEST' ? areas.guest.module : tmType
}

/**
 * All module types. The list of modules to add, the import and all checks follow from it. The app adds the component of
 * each as a `Record<ModuleType, …>`.
 */
export const moduleTypes = {
  list: {
    config: {
      type: text(100, 1),
      titleType: optional(oneOf('newest', 'recent', 'todays', 'overdue')),
      filter: optional(text(50)),
      dateRange: optional(listRange),
      customDateRange: optional(recordOf({ from: dayOffsetOrNow, to: dayOffsetOrNow })),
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
    isOpen: ({ type }, access) => access.products.includes(productOfList(type, access) ?? ''),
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
      } satisfies Record<keyof DashboardStatisticOptions, Validator>),
    },
    isOpen: ({ options }, { analyticsTools }) => analyticsTools.includes(countedTool(options.tmType)),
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

/** Returns the description of a module type that is only known at runtime. */
export const typeInfo = (type: ModuleType) => moduleTypes[type] as ModuleTypeInfo<ModuleType>

/**
 * Validates module settings sent by a client and drops unknown fields. Returns undefined for an unknown module type or
 * an invalid value.
 */
export function parseModuleSettings(input: unknown): DashboardModuleSettings | undefined {
  const { moduleType, config, columnOptions = [] } = (input ?? {}) as Partial<Record<string, unknown>>
  if (typeof moduleType !== 'string' || !Object.hasOwn(moduleTypes, moduleType)) return undefined
  // Some clients send an empty object as an empty array.
  const isEmptyArray = Array.isArray(config) && !config.length
  const validateConfig = recordOf({ ...sharedConfig, ...typeInfo(moduleType as ModuleType).config })
  const validateColumns = listOf(listOf(text(50), 20), 20)

  const validConfig = validateConfig(isEmptyArray ? {} : config)
  const validColumns = validateColumns(columnOptions)
  if (!validConfig || !validColumns) return undefined
  return { moduleType, config: validConfig, columnOptions: validColumns } as DashboardModuleSettings
}

/** Whether the user has access to what the module shows. */
export const isShown = ({ moduleType, config }: DashboardModuleSettings, access: DashboardAccess): boolean =>
  typeInfo(moduleType).isOpen?.(config as never, access) ?? true

/** The lock for each product: the state of a user that blocks access to its area. */
const lockByProduct = new Map<string, Lock>(
  Object.values(areas).flatMap(area => ('module' in area && 'lock' in area ? [[area.module, area.lock]] : [])),
)

/**
 * Returns the products of a hotel that a user has access to. `states` contains the areas that the user is locked out
 * of.
 */
export const accessibleProducts = (products: string[], tmTools: TmToolRecord[], states: string[]): string[] =>
  products.filter(product => {
    const isTool = tmTools.some(tool => tool.productName === product)
    const lock = isTool ? areas.tool.lock : lockByProduct.get(product)
    return !lock || !states.includes(lock)
  })
