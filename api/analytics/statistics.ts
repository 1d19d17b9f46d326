import type { Answer, Id } from '../common.ts'
import type { TmToolRecord } from '../house/directory.ts'

/** What can be analysed: a hotel's modules, "member" for its people, or the key of one of its own tools. */
export type AnalyticsTool = 'tasks2' | 'repairTool' | 'guestRequest' | 'housekeeping' | 'member' | (string & {})

/** POST qvStatistic/getStatistics */
export interface StatisticsQuery {
  /** One hotel that is named twice is told by its people. */
  quorls: Id[]
  /** The keys of the figures. */
  types: string[]
  period?: 'day'
  sumTypes?: true
  /** One sum over all of them without it. */
  groupQuorls?: boolean
  /** Unix seconds: midnight of the first day and the end of the last one, where the running hotel is. */
  minDate: number
  maxDate: number
}

/** Numbers travel as texts, so that a nought counts as known. What has no value is missing. */
export type Figures = Record<string, string>

export interface StatisticsAnswer extends Answer {
  /** By hotel; for the people of one, her number and then theirs; without `groupQuorls` the figures themselves. */
  result: Figures | Record<string, Figures> | Record<string, Record<string, Figures>>
  /** Of these people. She need not work with them, and some have left. */
  names?: Record<string, string>
}

/** GET admin/connectedQuorls/getMembers: the hotels of which somebody may see any figures. */
export interface AnalysableQuorl {
  ID: Id
  name: string
  isMember: boolean
  createTime: number
  /** What she may see there. */
  tools: AnalyticsTool[]
  /** Of a hotel in which she doesn't work, and of which the directory tells her nothing: its own tools among them. */
  tmTools?: ForeignTool[]
  /** Of its rooms, where she may see their figures. */
  labels?: { ID: Id; name: string }[]
}

export type ForeignTool = Pick<TmToolRecord, 'key' | 'name' | 'v2_tasks_type' | 'categoryTreeKey' | 'trees'>

export interface AnalysableQuorls extends Answer {
  members: AnalysableQuorl[]
}

/** Hotels that are analysed together, and who may see what of them. */
export interface AnalyticsArea {
  ID: Id
  name: string
  quorls: { ID: Id; name: string }[]
  /** The tools that each may analyse; an empty list where nobody is named. Who is only named herself sees none. */
  users: Record<string, AnalyticsTool[]> | []
  groups: Record<string, AnalyticsTool[]> | []
  /** The same people and groups with their names, for those who may change it: they need not work with all of them. */
  named?: { type: 'user' | 'group'; ID: Id; name: string }[]
  /** "hotels" where only some of the hotels are theirs: they take these out or others in, and all else stays. */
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

/** POST analytics/areaSave. Hotels that are not hers stay in it, whether they are named or not. */
export interface SaveAnalyticsArea extends AreaContent {
  /** Only of one that there is already. */
  areaID?: Id
  /** As she found it: what others have changed since then stays, where she changed nothing. */
  former?: AreaContent
}
