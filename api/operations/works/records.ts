import type { AttachmentRecord } from '../../entries/attachments.ts'
import type { Checklist, ChecklistMeta, QuestResponse } from '../../tasks/checklists.ts'
import type { CommentPool } from '../../entries/comments.ts'
import type { Answer, Id } from '../../common.ts'
import type { HousekeepingLabel } from './labels.ts'
import type { Condition, Reservation, UnitNotes, WorkUnit } from './rooms.ts'
import type { LabelSetting, RoomTypeOfWork } from './settings.ts'
import type { WorkStatus, WorkStep } from './steps.ts'

export interface WorkLabel {
  labelID: Id
  checklist?: Checklist
  clResponses?: QuestResponse[]
  credits?: number | null
}

/** The part of a work that one condition adds, such as the departure of a guest. */
export interface WorkEntry {
  ID: Id
  condition: Condition
  quorlID: Id
  routineID: Id
  /** ID of the setting from which this part of the work was created. */
  fromSetting: Id
  /** ID of the room, like `WorkGroup.unitID`. */
  initID: Id
  checklist?: Checklist
  clResponses?: QuestResponse[]
  workSetting?: { labelSettings: LabelSetting[] }
  workLabels: WorkLabel[]
  fromUnitStatus?: UnitNotes
}

export type ListedEntry = Pick<WorkEntry, 'condition' | 'workLabels' | 'fromUnitStatus'> & {
  workSetting?: { settingGroup: RoomTypeOfWork }
}

export type WorkFlag = 'miniWork' | 'isRefresh' | 'hasArrival' | 'hasDeparture'

export interface WorkTask {
  ID: Id
  name: string
  superSettingGroupID: Id
  taskFor: 'guestRooms' | 'commonAreas' | 'assets'
}

export interface WorkStatusChange {
  newStatus: WorkStatus | 'abort'
  /** Unix seconds. */
  createTime: number
  userID: Id
  /** Why the work was sent back. */
  result?: string
}

/** A status change in the list of a whole day. */
export interface DayStatusChange extends Omit<WorkStatusChange, 'result'> {
  /** The assignee, who may not be the user who changed the status. */
  assignedUserID: Id
  unitID: Id
  unitName: string
  routineType: string
}

export interface StatusChangesAnswer extends Answer {
  workStatusChanges: DayStatusChange[]
}

/** The work of one routine in one room on one day, as lists show it. */
export interface WorkGroup {
  ID: Id
  quorlID: Id
  /** The assignee, or 0 if the work is unassigned. */
  userID: Id
  routineID: Id
  routineType: string
  workStatus: WorkStatus
  /** "DD.MM.YYYY" */
  date: string
  /** For postponed maintenance: the day on which it was due, "DD.MM.YYYY". */
  dueSince?: string
  flags: WorkFlag[]
  conditions: Condition[]
  unitID: Id
  workUnit: WorkUnit
  /** ID of the work that comes first, such as the cleaning before an inspection. 0 if there is none. */
  previousWorkID: Id
  /** Set for a cleaning that isn't followed by an inspection. */
  isUninspected?: true
  /** Arrival of the next guest and departure of the current one, in minutes after midnight. */
  eta?: number
  etd?: number
  /** From 1 (most urgent) to 10. */
  priority?: number
  credits: number
  checklistMeta: ChecklistMeta
  commentCount: number
  /** Unix seconds of the last status change. */
  since?: number
  /** Tasks of a maintenance work. */
  tasks?: WorkTask[]
  /**
   * The parts of the work, by condition. Lists only contain their labels and notes; the list of a whole day also has
   * the room type.
   */
  works: Partial<Record<Condition, ListedEntry>>
}

/** A work with everything that its own page shows. */
export interface WorkDetails extends Omit<WorkGroup, 'works'> {
  /** Local midnight in Unix seconds. */
  day: number
  works: Partial<Record<Condition, WorkEntry>>
  previousWork?: WorkDetails
  followUpWork?: WorkDetails
  /** ID of the work to reassign instead of this one, or 0. */
  reassignToID: Id
  /** Newest first. */
  statusChanges: WorkStatusChange[]
  reservations: Record<string, Reservation>
  /** Seconds until the work may be marked as done, or 0. */
  timeRemaining: number
  commentPool: CommentPool
  previousReadTime: number | false
  attachementPoolID: Id
  /** Repairs, tasks and other entries created from this work. */
  attachements: AttachmentRecord[]
}

/** POST housekeeping/history: status changes in a room or of a machine, newest first. */
export interface RoomHistoryRow extends WorkStatusChange {
  workID: Id
  routineName: string
  routineType: string
  flags: WorkFlag[]
}

export interface WorkDetailAnswer extends Answer {
  work?: WorkDetails
  activateableLabels: HousekeepingLabel[]
  deactivateableLabels: HousekeepingLabel[]
  /** Whether the user may finish and reopen the work. */
  canChangeStatus: boolean
  /** Whether the user may start and pause the work. */
  canSetWorkStatus: boolean
  /** Whether a guest may be in the room, so that "Do not disturb" is possible. */
  isPerhapsOccupied: boolean
  /** NFC tags and QR codes in the room. */
  mobileTags: { code: string }[]
  hasMinibar: boolean
  ownRole: string[]
}

export interface WorkListAnswer extends Answer {
  workList: WorkGroup[]
}

/** POST housekeeping/allocatedWork/status: changes the status of a work. */
export interface StepRequest {
  workID: Id
  status: WorkStep
  /** Why the work is sent back. */
  result?: string
  /** Status that the sender saw. If it has changed since, the step is rejected. */
  seen?: WorkStatus
  /** Number of checkpoints that the sender saw. "done" is rejected if there are more by now. */
  questCount?: number
  /** Unix seconds when the user tapped, if the step was queued offline. */
  createTime?: number
}
export type StepAnswer = Answer & Pick<WorkDetails, 'timeRemaining' | 'since'>

/** POST housekeeping/work/passOnWork: assigns work to another user. */
export interface PassOnRequest {
  workID: Id | Id[]
  userID: Id
  /**
   * Whether to reject the request if somebody else has started or finished one of the works. The response is
   * `StartedWorks` then.
   */
  keepBegun?: boolean
}
export interface StartedWorks {
  begun: WorkGroup[]
}

/** GET ppm/workGroups/mine: the maintenance work of the user. */
export interface MaintenanceAnswer extends Answer {
  workGroups: WorkGroup[]
}

/** POST workTime/workTimeSet: starts or ends working time or a break. */
export interface WorkTimeRequest {
  type: 'work' | 'pause'
  state: 'start' | 'end'
  /** Unix seconds when the user tapped, if the request was queued offline. */
  createTime?: number
}

export interface WorkTimeEntry {
  type: 'work' | 'pause'
  userID: Id
  startTime: number
  /** Missing if the working time or break hasn't ended yet. */
  endTime?: number
}

export interface OwnTimes extends Answer {
  result: WorkTimeEntry[]
  /** Whether the user's unfinished rooms go to the next shift when they end their work. */
  leavesRooms?: boolean
}
