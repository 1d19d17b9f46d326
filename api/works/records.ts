import type { AttachmentRecord } from '../attachments.ts'
import type { Checklist, QuestAsset, QuestResponse } from '../checklists.ts'
import type { CommentPool } from '../comments.ts'
import type { Answer, Flag, Id } from '../common.ts'
import type { HousekeepingLabel } from './labels.ts'
import type { RoomStates } from './roomTexts.ts'
import type { WorkStatus } from './steps.ts'
import type { Wordings } from './statusTexts.ts'

/** Rooms are cleaned and machines maintained by the same means. Requests call it `basicSettingsType`. */
export type Flavour = 'housekeeping' | 'ppm'

/** Why something is to be done in a room: its guest leaves, stays or comes; or it is no guest room. */
export type Condition = 'checkin' | 'stay' | 'checkout' | 'commonArea'

/** A kind of work: cleaning ("housekeeping"), "inspection", "guestService" and others. */
export interface Routine {
  ID: Id
  type: string
  name: string
  /** "1" when it is active. */
  enabled: string
  /** The key of its daily step group. */
  group: string
  /** The routine whose work follows this one's, as inspection follows cleaning. */
  followUpID: Id
}

/** A room, common area or asset where work is done. */
export interface WorkUnit extends RoomStates {
  ID: Id
  /** The room location or asset that it stands for. */
  objID: Id
  type: 'location' | 'asset'
  /** Its own name. Without one it is called as its location. */
  name: string
  roomType: 'room' | 'commonArea'
  /** 0 without one. */
  sectionID: Id
  activationStatus: 'activated' | 'deactivated'
  /** Where an asset stands, as lists of maintenance tell it. */
  locationID?: Id
  /** Told of a machine on the screen of its work. */
  asset?: QuestAsset
}

export interface WorkSection {
  ID: Id
  name: string
}

/** A guest's stay as far as those who look after the room need to know it. */
export interface Reservation {
  ID: Id
  /** "DD.MM.YYYY" */
  arrival: string
  departure: string
  adults: number
  children: number
  babies: number
}

export interface WorkLabel {
  labelID: Id
  checklist?: Checklist
  clResponses?: QuestResponse[]
  credits?: number | null
}

/** What a hotel's reservation system says of a room. */
export interface UnitNotes {
  custom: { text?: string; guestNotes?: string }
  notes: string[]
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

export interface LabelSetting {
  labelID: Id
  settingID: Id
}

export type WorkFlag = 'miniWork' | 'isRefresh' | 'hasArrival' | 'hasDeparture'

export interface WorkTask {
  ID: Id
  name: string
  superSettingGroupID: Id
  taskFor: 'guestRooms' | 'commonAreas' | 'assets'
}

export interface ChecklistMeta {
  questCount: number
  done: number
  problem: number
  skipped: number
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
  flags: WorkFlag[]
  conditions: Condition[]
  unitID: Id
  workUnit: WorkUnit
  /** The work before this one, as cleaning comes before inspection; 0 without one. */
  previousWorkID: Id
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
  /** The tags that hang in the room. */
  mobileTags: { code: string }[]
  ownRole: string[]
}

export interface WorkListAnswer extends Answer {
  workList: WorkGroup[]
}

/** GET ppm/workGroups/mine */
export interface MaintenanceAnswer extends Answer {
  workGroups: WorkGroup[]
}

export interface BasicSettings {
  enableWorkTimeButtons?: Flag
  enableBreakTimeButtons?: Flag
  /** Whoever ends her work leaves open rooms to the next shift. */
  activateShiftOption?: Flag
  hideStartCleaningButton?: Flag
  hideStartInspectingButton?: Flag
  /** Work begins with a scan of the room's tag, where it has one. */
  forceMobileTagIfAvailable?: Flag
  showUnassignedInOverview?: Flag
  deactivateWorkAllocation?: Flag
  enableCommonAreas?: Flag
  /** Maintenance goes to people and groups beforehand, who then accept it. */
  preAssignment?: Flag
  hideTraces?: Flag
  hideGuestNotes?: Flag
  /** "u_" or "g_" and the id of a person or group. */
  defaultTaskRecipients?: string[]
  allowEditMeasurements?: string[]
}

export interface HousekeepingSettings {
  basicSettings: BasicSettings
  wording: Wordings
  /** By the keys of `defaultColors`. */
  colorSettings: Record<string, string>
  creditsWording: string
}

export interface SetupStep {
  name: string
  routineID?: Id
  group?: string
}

/** Routines that are planned together and shown as one overview. */
export interface DailyStepGroup {
  group: string
  name: string
  steps: SetupStep[]
  involvedRoutines: Id[]
  involvedRoutineTypes: string[]
}

/** How a quorl works in one flavour, on one day. */
export interface SetupState extends Answer {
  oneTimeSetupSteps: SetupStep[]
  oneTimeSetupStepsDone?: SetupStep[]
  dailySetupSteps: DailyStepGroup[]
  dailySetupStepsDone?: SetupStep[]
  settings: HousekeepingSettings
  defaultColors: Record<string, string>
  routines: Routine[]
  labels: HousekeepingLabel[]
}

export interface WorkSetting {
  ID: Id
  name: string
  /** "1" to "10" */
  priority: string
  settingCondition: Condition
  labelSettings: LabelSetting[]
}

/** A room type without all that belongs to it. */
export type RoomTypeOfWork = Pick<SettingGroup, 'superSettingGroupID' | 'name' | 'options' | 'recipients'>

/** What a room type means to one routine. */
export interface SettingGroup {
  ID: Id
  /** The room type itself, whatever the routine. */
  superSettingGroupID: Id
  routineID: Id
  /** "all" for the one that holds every room. */
  type: string
  name: string
  activationStatus: 'activated' | 'deactivated'
  workUnits: { ID: Id }[]
  workSettings: WorkSetting[]
  assetTypeID?: Id
  options: { useDefaultTaskRecipients?: Flag }
  /** Groups carry `meta`. */
  recipients: { ID: Id; name: string; meta?: unknown }[]
}

export interface WorkTimeEntry {
  type: 'work' | 'pause'
  userID: Id
  startTime: number
  /** Missing while it runs. */
  endTime?: number
}
