import type { Answer, Id } from '../common.ts'

/** Types of dashboards. The app only uses "mobileAppBoard", also on wide screens. */
export const boardTypes = ['dashboard', 'analytics', 'mobileAppBoard'] as const
export type BoardType = (typeof boardTypes)[number]

/** Settings that every dashboard module can have. */
export interface SharedConfig {
  /** The heading, if the user typed one. Otherwise the app generates it from the settings. */
  title?: string
  /** Height of the content in pixels. */
  height?: number | string
  /** Whether the module is as high as its content. */
  autoHeight?: boolean
  /** "completely": can't be changed or moved; "exceptLayout": can only be moved and resized. */
  protectedAgainstChanges?: 'completely' | 'exceptLayout'
}

export interface DashboardListConfig extends SharedConfig {
  /** Kind of entries in the list: "tasks", "repair" ..., or the `accessedType` of a custom tool. */
  type: string
  /**
   * Which heading the app generates, such as "Overdue tasks". Dropped if the user changes the filters that it
   * describes.
   */
  titleType?: 'newest' | 'recent' | 'todays' | 'overdue'
  filter?: string
  dateRange?: string
  /** Number of days relative to today, or "now". Only used if `dateRange` is "custom". */
  customDateRange?: { from: number | string; to: number | string }
  state?: string
  showDone?: 0 | 1
  showExpired?: boolean
  tmType?: string
  sort?: string
  categoryID?: Id
  locationID?: Id
  userID?: Id
  groupID?: Id
  quorlID?: Id
  unreadOnly?: boolean
  activityTypes?: string[]
}

export const statisticTypes = [
  'tm-states-statistic-module',
  'create-done-statistic-module',
  'type-count-statistic-module',
  'priority-count-statistic-module',
  'done-time-statistic-module',
  'create-hours-statistic-module',
  'housekeeping-work-statistic-module',
  'housekeeping-work-time-statistic-module',
  'compare_create-done-statistic-module',
  'compare_priority-count-statistic-module',
  'compare_type-count-statistic-module',
] as const
export type StatisticType = (typeof statisticTypes)[number]

export interface DashboardStatisticOptions {
  /** Kind of tasks to count: "REPAIR", "GUEST" or the key of a custom tool. Missing for rooms. */
  tmType?: string
  /** What the tasks are grouped by: "location", "type" or the key of a tool's tree; for rooms "work" or "workUnit". */
  type?: string
  /** The period, in the format that `range` in ranges.ts validates. */
  range?: string
  rangeCompare?: string
  includeDoneInTimespan?: boolean
  groupBy?: 'auto'
  diagramType?: 'bar'
  showLabels?: boolean
  maxEntries?: number
  hideOverview?: boolean
  hideTimeTable?: boolean
  hideDone?: boolean
  routineType?: 'housekeeping' | 'inspection' | 'guestService'
  routineId?: Id
  splitOccupiedVacant?: boolean
  mode?: 'created' | 'done'
  /** The hotel whose entries are counted. Defaults to the current hotel. */
  quorlID?: Id
  quorlIDCompare?: Id
}

export interface DashboardStatisticConfig extends SharedConfig {
  type: StatisticType
  options: DashboardStatisticOptions
}

/** The streams that the start page can show. */
export type StreamType = 'Activitystream' | 'Notifications' | 'Moments'

interface Configs {
  list: DashboardListConfig
  statistics: DashboardStatisticConfig
  home: SharedConfig
  tippUpdate: SharedConfig & { type: 'tipps' | 'updates' | 'tippsAndUpdates' }
  announcements: SharedConfig
  /** "memorized" is the watch list, "favored" the bookmarks. */
  memorized: SharedConfig & { type: 'memorized' | 'favored'; filter?: string }
  activityStream: SharedConfig & { streamType?: StreamType; streamQuorl?: Id }
  /** IDs of the calendars to show. Empty for all. */
  currentAppointments: SharedConfig & { calendars: string[] }
}

export type ModuleType = keyof Configs
export type ConfigOf<Type extends ModuleType> = Configs[Type]

export type SettingsOf<Type extends ModuleType> = {
  [One in Type]: {
    moduleType: One
    config: Configs[One]
    /** The columns of a list, each with its fields from top to bottom. */
    columnOptions: string[][]
  }
}[Type]
export type DashboardModuleSettings = SettingsOf<ModuleType>

export interface DashboardModule<Type extends ModuleType = ModuleType> {
  ID: number
  createrID: Id
  settings: SettingsOf<Type>
}

export interface DashboardContainer {
  ID: number
  /** IDs of the modules by column, from top to bottom. */
  settings: { columns: number[][] }
}

/** POST dashboard/getDashboard */
export interface DashboardBoard extends Answer {
  modules: DashboardModule[]
  containers: DashboardContainer[]
}

/** The modules of a container, by column. `colums` is misspelt in the API, so it has to stay. */
export interface ContainerModules extends Answer {
  colums: DashboardModule[][]
}

/** POST dashboard/editModule: creates a module, or changes the one with `moduleID`. */
export interface EditModuleRequest {
  title?: string
  settings: DashboardModuleSettings
  moduleID?: Id
  insertColumnIndex?: number
  module?: BoardType
  dashboardID?: Id
}
export interface EditModuleAnswer extends ContainerModules {
  container: { ID: number }
  userSetting: { ID: number }
}

/**
 * POST dashboard/moveModule. `movedModule` alone identifies the module: the `from…` fields and `toContainer` are
 * ignored.
 */
export interface DashboardModuleMove {
  movedModule: number
  fromContainer?: number
  fromColumn?: number
  fromPosition?: number
  toContainer?: number
  toColumn: number
  /** Position in the column after the move. */
  toPosition: number
}

/** A dashboard as exported to text, for import into another one. */
export interface BoardExport {
  boardType: BoardType
  columns: DashboardModuleSettings[][]
}

/** POST dashboard/importDashboard */
export interface ImportAnswer extends Answer {
  /** Number of modules that were left out: invalid ones, and those that the user has no access to. */
  leftOut: number
}

/** GET dashboard/getDashboardMobile: the stream that the start page opens. */
export interface HomeStreamAnswer extends Answer {
  homeScreenStreamType?: StreamType
  homeScreenStreamQuorl?: Id | 'false'
}
