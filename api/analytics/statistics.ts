import type { Answer, Id } from '../common.ts'
import type { TmToolRecord } from '../org/directory.ts'

/** Subject of an analysis: a module of the hotel, "member" for its staff, or the key of a custom tool. */
export type AnalyticsTool = 'tasks2' | 'repairTool' | 'guestRequest' | 'housekeeping' | 'member' | (string & {})

/** POST qvStatistic/getStatistics */
export interface StatisticsQuery {
  /** IDs of the hotels. To get the metrics of one hotel by person, send its ID twice. */
  quorls: Id[]
  /** Keys of the metrics. */
  types: string[]
  period?: 'day'
  sumTypes?: true
  /** Whether to return metrics by hotel. Otherwise, all hotels are summed up. */
  groupQuorls?: boolean
  /** Unix seconds: midnight of the first day and end of the last one, in the time zone of the current hotel. */
  minDate: number
  maxDate: number
}

/** Metrics by key. Numbers travel as strings, so that "0" counts as known. Unknown values are missing. */
export type MetricValues = Record<string, string>

export interface StatisticsAnswer extends Answer {
  /**
   * The metrics, by hotel ID. For the people of one hotel: by hotel ID and user ID. Without `groupQuorls`: the metrics
   * themselves.
   */
  result: MetricValues | Record<string, MetricValues> | Record<string, Record<string, MetricValues>>
  /** Names of these users. The directory may lack them: some work in other hotels, or have left. */
  names?: Record<string, string>
}

/** GET admin/connectedQuorls/getMembers: the hotels in which the user may see any metrics. */
export interface AnalysableQuorl {
  ID: Id
  name: string
  isMember: boolean
  createTime: number
  /** Tools whose metrics the user may see in this hotel. */
  tools: AnalyticsTool[]
  /**
   * The hotel's custom tools. Only set if the user isn't a member of the hotel, because the directory lacks them then.
   */
  tmTools?: ForeignTool[]
  /** Labels of the rooms, if the user may see the metrics of housekeeping. */
  labels?: { ID: Id; name: string }[]
}

export type ForeignTool = Pick<TmToolRecord, 'key' | 'name' | 'v2_tasks_type' | 'categoryTreeKey' | 'trees'>

export interface AnalysableQuorls extends Answer {
  members: AnalysableQuorl[]
}

/** A cluster: hotels that are analysed together, and who may see which of its metrics. */
export interface AnalyticsArea {
  ID: Id
  name: string
  quorls: { ID: Id; name: string }[]
  /**
   * The tools that each user or group may analyse, by ID; an empty list if there are none. Always empty for users who
   * may not change the cluster.
   */
  users: Record<string, AnalyticsTool[]> | []
  groups: Record<string, AnalyticsTool[]> | []
  /**
   * The same users and groups with their names. The directory may lack some of them, because users who may change the
   * cluster don't have to work with all of them.
   */
  named?: { type: 'user' | 'group'; ID: Id; name: string }[]
  /** "hotels" if the user only manages some of the hotels: they may add or remove these, and nothing else. */
  mayChange?: 'all' | 'hotels'
}

/** GET analytics/areas.json */
export interface AnalyticsAreas extends Answer {
  areas: AnalyticsArea[]
}

interface AreaContent {
  name: string
  quorls: Id[]
  users: AnalyticsArea['users']
  groups: AnalyticsArea['groups']
}

/** POST analytics/areaSave. Hotels that the user doesn't manage stay in the cluster, whether they are listed or not. */
export interface SaveAnalyticsArea extends AreaContent {
  /** Missing for a new cluster. */
  areaID?: Id
  /** The cluster as the form loaded it, so that the server can merge concurrent changes. */
  former?: AreaContent
}
