import type { Answer, Id } from '../common.ts'
import type { TaskPriority } from '../tasks/tasks.ts'
import type { TaskState } from '../tasks/taskStates.ts'
import type { TreeByQuorl } from '../org/trees.ts'

// Requests for the charts of tasks, repairs, guest requests and tools, below tmStatistic/. Some field names are German.

/** Selects the entries that a chart counts. */
export interface EntryChartRequest {
  /**
   * "REPAIR", "GUEST", "TASKS" or the `v2_tasks_type` of a tool. Without it, all entries that the user may see count.
   */
  type?: string | null
  /** The default is the current hotel. */
  quorlID?: Id | null
}

/** A range of days, as "DD.MM.YYYY". Without `minDate` it has no start, without `maxDate` it ends now. */
export interface DaysInTexts {
  minDate?: string | null
  maxDate?: string | null
}

interface DoneRequest {
  /**
   * Whether to count what was completed in the range, whenever it was created. Otherwise, only completions of entries
   * that were created in the range count.
   */
  includeDoneInTimespan?: boolean
}

/** POST repairsByPriority, createDoneHoursOfDay, createHoursExport, doneByTime, doneTimePercent */
export interface EntryDaysRequest extends EntryChartRequest, DaysInTexts, DoneRequest {}

/** POST getCompareCountForDoneTasks */
export interface CompareCountRequest extends EntryChartRequest, DoneRequest {
  /** Unix seconds. */
  start?: number
  end?: number
  /** Length of the time buckets: "day", "week", "month" or "year", in any letter case. */
  groupBy: string
}

/**
 * Number of entries by time bucket (see `timeBucketOf`) or by hour, from "00" to "23". Buckets without entries are
 * missing.
 */
export type Counts = Record<string, number>

/** Response of getCompareCountForDoneTasks and createDoneHoursOfDay. */
export interface CompareCountAnswer extends Answer {
  statsCreated: Counts
  statsDone: Counts
}

/** Response of createHoursExport and doneByTime. */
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
  /** Text in the middle of the ring chart. */
  center: string
}

/** POST locationCountExport, typeCountExport, treeCountExport; manualLocationsExport ... for texts typed by hand. */
export interface NodeCountRequest extends EntryChartRequest, DaysInTexts {
  /** Key of a tool's tree. The default is the tree of its types. */
  treeKey?: string | null
}

/**
 * Number of entries for each tree node, the highest first. Texts typed by hand count for the root of the tree; in lists
 * of such texts they have no ID. Entries without a node and a text have neither ID nor name.
 */
export interface NodeCountAnswer extends Answer {
  res: { ID: Id; Anzahl: number; Ort?: string; Typ?: string }[]
  /** The part of the hotel's tree that has entries: users who may see a hotel's metrics may not have its trees. */
  tree?: TreeByQuorl
}

/** POST tmExport/manualTypesExport, tmExport/manualTreesExport: the texts typed by hand, as a file. */
export interface ManualExportRequest extends DaysInTexts {
  quorlID: Id
  /** "location", "type" or the key of a tree. */
  type: string
  treeKey?: string
  /** Type of the entries, as in `EntryChartRequest`. */
  itemType: string
  format?: 'xlsx' | 'csv'
}

/**
 * POST unreadableCount, with the filters of a list and the type of its entries. Returns how many counted entries are
 * missing in that list because the user may not read them.
 */
export interface UnreadableAnswer extends Answer {
  count: number
}

/** POST tasks2/getStatistics */
export interface TaskStatisticsRequest {
  quorls: Id[]
  /** "TASK", "TODO", "WALK", "INSPECTION". The default is all of them. */
  types?: string[] | string | null
  /** true to count only repeating tasks, false to count only single ones. The default is both. */
  repeated?: boolean | number | null
  /** true to count only tasks with a checklist, false to count only those without. The default is true. */
  checklist?: boolean | number | null
  /** Unix seconds. */
  minDate: number
  maxDate: number
}

export interface TaskStatisticsAnswer extends Answer {
  /** Completion of each task, the least complete first. Cut off if there are very many tasks. */
  result: {
    taskID: Id
    quorlID: Id
    /** Missing if the user may not read the task. */
    title?: string
    /** Number of checkpoints in the checklist. */
    total: number
    /** Average number of completed checkpoints per occurrence. */
    done: number
  }[]
  /** Totals of all tasks, including those that were cut off. */
  all: { total: number; done: number }
  /** Number of open occurrences of repeating tasks. */
  pendingScheduled: number
  /** Number of tasks. */
  count: number
}
