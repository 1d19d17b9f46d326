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

/** What one condition asks for in a room. */
export interface WorkEntry {
  ID: Id
  condition: Condition
  quorlID: Id
  routineID: Id
  /** The work setting that it was made from. */
  fromSetting: Id
  /** The room, once more. */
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
  /** Why a work was sent back. */
  result?: string
}

/** A change among all those of a day. */
export interface DayStatusChange extends Omit<WorkStatusChange, 'result'> {
  /** Whose work it is, whoever changed it. */
  assignedUserID: Id
  unitID: Id
  unitName: string
  routineType: string
}

export interface StatusChangesAnswer extends Answer {
  workStatusChanges: DayStatusChange[]
}

/** One routine's work in one room on one day, as lists tell it. */
export interface WorkGroup {
  ID: Id
  quorlID: Id
  /** 0 while nobody has it. */
  userID: Id
  routineID: Id
  routineType: string
  workStatus: WorkStatus
  /** "DD.MM.YYYY" */
  date: string
  /** The same of maintenance that has moved on: the day on which it was due. */
  dueSince?: string
  flags: WorkFlag[]
  conditions: Condition[]
  unitID: Id
  workUnit: WorkUnit
  /** The work before this one, as cleaning comes before inspection; 0 without one. */
  previousWorkID: Id
  /** Cleaning after which nobody inspects. */
  isUninspected?: true
  /** When the next guest arrives and the present one leaves, in minutes after midnight. */
  eta?: number
  etd?: number
  /** 1 is the most urgent, 10 the least. */
  priority?: number
  credits: number
  checklistMeta: ChecklistMeta
  commentCount: number
  /** Since when it is in its state, in unix seconds. */
  since?: number
  /** What is to be done in maintenance. */
  tasks?: WorkTask[]
  /** By condition. Lists tell only labels and notes of them, that of a whole day the room type, too. */
  works: Partial<Record<Condition, ListedEntry>>
}

/** All of it, as its own screen reads it. */
export interface WorkDetails extends Omit<WorkGroup, 'works'> {
  /** Local midnight in unix seconds. */
  day: number
  works: Partial<Record<Condition, WorkEntry>>
  previousWork?: WorkDetails
  followUpWork?: WorkDetails
  /** The work whose assignment a pass-on changes; 0 for this one. */
  reassignToID: Id
  /** Newest first. */
  statusChanges: WorkStatusChange[]
  reservations: Record<string, Reservation>
  /** Seconds until it may be called done; 0 for at once. */
  timeRemaining: number
  commentPool: CommentPool
  previousReadTime: number | false
  attachementPoolID: Id
  /** What was made from it: repairs, tasks and others. */
  attachements: AttachmentRecord[]
}

/** POST housekeeping/history: what happened in a room or with a machine, newest first. */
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
  /** May finish and reopen it. */
  canChangeStatus: boolean
  /** May start and pause it. */
  canSetWorkStatus: boolean
  /** "Do not disturb" may hang at the door. */
  isPerhapsOccupied: boolean
  /** The tags that hang in the room. */
  mobileTags: { code: string }[]
  /** Something stands in the room that guests pay for. */
  hasMinibar: boolean
  ownRole: string[]
}

export interface WorkListAnswer extends Answer {
  workList: WorkGroup[]
}

/** POST housekeeping/allocatedWork/status */
export interface StepRequest {
  workID: Id
  status: WorkStep
  /** Why it is sent back. */
  result?: string
  /** The state in which the sender saw it: what others have made of it since refuses the step. */
  seen?: WorkStatus
  /** How many checkpoints whoever says "done" saw. */
  questCount?: number
  /** When she tapped it, where it had to wait. */
  createTime?: number
}
export type StepAnswer = Answer & Pick<WorkDetails, 'timeRemaining' | 'since'>

/** POST housekeeping/work/passOnWork */
export interface PassOnRequest {
  workID: Id | Id[]
  userID: Id
  /** What somebody else is at, or has done, refuses it, with `BegunWorks`. */
  keepBegun?: boolean
}
export interface BegunWorks {
  begun: WorkGroup[]
}

/** GET ppm/workGroups/mine */
export interface MaintenanceAnswer extends Answer {
  workGroups: WorkGroup[]
}

/** POST workTime/workTimeSet */
export interface WorkTimeRequest {
  type: 'work' | 'pause'
  state: 'start' | 'end'
  /** When she tapped it, where it had to wait. */
  createTime?: number
}

export interface WorkTimeEntry {
  type: 'work' | 'pause'
  userID: Id
  startTime: number
  /** Missing while it runs. */
  endTime?: number
}

export interface OwnTimes extends Answer {
  result: WorkTimeEntry[]
  /** Her rooms of today go to the next shift when she goes home. */
  leavesRooms?: boolean
}
