import type { Answer, Id } from '../common.ts'
import type { TaskPriority } from '../tasks/tasks.ts'
import type { TaskState } from '../tasks/taskStates.ts'
import type { TreeByQuorl } from '../house/trees.ts'

// What the charts of tasks, repairs, guest requests and tools ask for, below tmStatistic/. Some names are German.

/** Which entries are meant. */
export interface EntryChartRequest {
  /** "REPAIR", "GUEST", "TASKS" or the `v2_tasks_type` of a tool; all that the person may see without it. */
  type?: string | null
  /** The running hotel without it. */
  quorlID?: Id | null
}

/** "DD.MM.YYYY"; from the beginning, and up to now, without them. */
export interface DaysInTexts {
  minDate?: string | null
  maxDate?: string | null
}

interface DoneRequest {
  /** What was done in these days, whenever it was created; else what became of those that were created in them. */
  includeDoneInTimespan?: boolean
}

/** POST repairsByPriority, createDoneHoursOfDay, createHoursExport, doneByTime, doneTimePercent */
export interface EntryDaysRequest extends EntryChartRequest, DaysInTexts, DoneRequest {}

/** POST getCompareCountForDoneTasks */
export interface CompareCountRequest extends EntryChartRequest, DoneRequest {
  /** Unix seconds. */
  start?: number
  end?: number
  /** "day", "week", "month" or "year", in any letter case. */
  groupBy: string
}

/** By the names of days, weeks ... (`stretchOf`), or by hours from "00" to "23". Where there was nothing, it is missing. */
export type Counts = Record<string, number>

/** Of getCompareCountForDoneTasks and createDoneHoursOfDay. */
export interface CompareCountAnswer extends Answer {
  statsCreated: Counts
  statsDone: Counts
}

/** Of createHoursExport and doneByTime. */
export interface HoursAnswer extends Answer {
  stats: Counts
}

export interface DoneTimeAnswer extends Answer {
  doneAfterTime: { timeInHours: number; donePercent: number }[]
}

export interface PriorityAnswer extends Answer {
  res: {
    Priorität: TaskPriority
    Anzahl: number
    'Anzahl erledigt': number
    'Stunden bis erledigt': number | ''
  }[]
}

/** POST getTmStates */
export interface StatesRequest extends EntryChartRequest {
  start?: number
  end?: number
  hideDone?: boolean
  hideInDispatch?: boolean
}

export interface StatesAnswer extends Answer {
  data: { state: TaskState; label: string; value: number; color: string }[]
  /** For the middle of the ring. */
  center: string
}

/** POST locationCountExport, typeCountExport, treeCountExport, and manualLocationsExport ... for what was typed by hand. */
export interface NodeCountRequest extends EntryChartRequest, DaysInTexts {
  /** Of a tool; the one that names its types without it. */
  treeKey?: string | null
}

/**
 * The most frequent first. What was typed by hand counts for the root of the tree, and has no ID where it is listed. What is
 * filed nowhere has neither ID nor name.
 */
export interface NodeCountAnswer extends Answer {
  res: { ID: Id; Anzahl: number; Ort?: string; Typ?: string }[]
  /** The hotel's tree, as far as anything is filed in it: not everybody who sees the figures of a hotel knows its trees. */
  tree?: TreeByQuorl
}

/** POST tmExport/manualTypesExport, tmExport/manualTreesExport: the same as a file. */
export interface ManualExportRequest extends DaysInTexts {
  quorlID: Id
  /** "location", "type" or the key of a tree. */
  type: string
  treeKey?: string
  /** As `type` of the charts. */
  itemType: string
  format?: 'xlsx' | 'csv'
}

/** POST unreadableCount, with what a list was asked for and the type of its entries */
export interface UnreadableAnswer extends Answer {
  count: number
}

/** POST tasks2/getStatistics */
export interface TaskStatisticsRequest {
  quorls: Id[]
  /** "TASK", "TODO", "WALK", "INSPECTION"; all without any. */
  types?: string[] | string | null
  /** Only series, or only what stands alone. */
  repeated?: boolean | number | null
  /** Only with a checklist, as without it, or only those that have none. */
  checklist?: boolean | number | null
  /** Unix seconds. */
  minDate: number
  maxDate: number
}

export interface TaskStatisticsAnswer extends Answer {
  /** The least complete first, and only these where there are very many. */
  result: {
    taskID: Id
    quorlID: Id
    /** Missing for those who may not read it. */
    title?: string
    /** Of its checklist on one day. */
    total: number
    /** As many as on an average day. */
    done: number
  }[]
  /** The same of all tasks, also of those that are left out here. */
  all: { total: number; done: number }
  /** Days of series on which that is still to be done. */
  pendingScheduled: number
  /** How many tasks there are. */
  count: number
}
