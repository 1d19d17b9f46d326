import type { Answer, Id } from '../common.ts'

/** What a person can have a board for. The app shows "mobileAppBoard", on every width. */
export const boardTypes = ['dashboard', 'analytics', 'mobileAppBoard'] as const
export type BoardType = (typeof boardTypes)[number]

/** What the config of every module can hold. */
export interface SharedConfig {
  /** As somebody has typed it. Without one the app builds a heading, which is never stored. */
  title?: string
  /** Of what stands inside, in pixels. */
  height?: number | string
  /** It grows with what it holds. */
  autoHeight?: boolean
  /** "completely": it stays as it is and where it is; "exceptLayout": it can be moved and resized. */
  protectedAgainstChanges?: 'completely' | 'exceptLayout'
}

export interface DashboardListConfig extends SharedConfig {
  /** "tasks", "repair" ..., or the `accessedType` of a hotel's own tool. */
  type: string
  /** Which heading the app builds. */
  titleType?: 'newest' | 'recent' | 'todays' | 'overdue'
  filter?: string
  dateRange?: string
  /** Days from today, or "now". Only with the range "custom". */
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
  /** "REPAIR", "GUEST" or the key of a hotel's own tool; nothing for rooms. */
  tmType?: string
  /** "location", "type" or the key of a tool's tree; "work" or "workUnit" for rooms. */
  type?: string
  /** See ranges.ts. */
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
  /** The hotel where one works, without it. */
  quorlID?: Id
  quorlIDCompare?: Id
}

export interface DashboardStatisticConfig extends SharedConfig {
  type: StatisticType
  options: DashboardStatisticOptions
}

/** What the start page can show of what happened. */
export type StreamType = 'Activitystream' | 'Notifications' | 'Moments'

interface Configs {
  list: DashboardListConfig
  statistics: DashboardStatisticConfig
  home: SharedConfig
  tippUpdate: SharedConfig & { type: 'tipps' | 'updates' | 'tippsAndUpdates' }
  announcements: SharedConfig
  /** "memorized" is the watch list, "favored" are the bookmarks. */
  memorized: SharedConfig & { type: 'memorized' | 'favored'; filter?: string }
  activityStream: SharedConfig & { streamType?: StreamType; streamQuorl?: Id }
  /** No calendars are all of them. */
  currentAppointments: SharedConfig & { calendars: string[] }
}

export type ModuleType = keyof Configs
export type ConfigOf<Type extends ModuleType> = Configs[Type]

export type SettingsOf<Type extends ModuleType> = {
  [One in Type]: {
    moduleType: One
    config: Configs[One]
    /** The columns of a list, each with the cells that stand in it one under the other. */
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
  /** The numbers of the modules, from top to bottom. */
  settings: { columns: number[][] }
}

/** POST dashboard/getDashboard */
export interface DashboardBoard extends Answer {
  modules: DashboardModule[]
  containers: DashboardContainer[]
}

/** The columns of a container, with all that stands in them. The name is spelled like this on the way. */
export interface ContainerModules extends Answer {
  colums: DashboardModule[][]
}

/** POST dashboard/editModule makes a module, or changes the one that it names. */
export interface EditModuleRequest {
  title?: string
  settings: DashboardModuleSettings
  moduleID?: Id
  insertColumnIndex?: number
  /** The board's type. */
  module?: BoardType
  dashboardID?: Id
}
export interface EditModuleAnswer extends ContainerModules {
  container: { ID: number }
  userSetting: { ID: number }
}

/** POST dashboard/moveModule. The module counts, wherever it is said to come from. */
export interface DashboardModuleMove {
  movedModule: number
  fromContainer?: number
  fromColumn?: number
  fromPosition?: number
  toContainer?: number
  toColumn: number
  /** After the move. */
  toPosition: number
}

/** What travels as text from one board to another. */
export interface BoardExport {
  boardType: BoardType
  columns: DashboardModuleSettings[][]
}

/** POST dashboard/importDashboard */
export interface ImportAnswer extends Answer {
  /** How many modules nobody here could use. */
  leftOut: number
}

/** GET dashboard/getDashboardMobile: what the start page opens with. */
export interface HomeStreamAnswer extends Answer {
  homeScreenStreamType?: StreamType
  homeScreenStreamQuorl?: Id | 'false'
}
