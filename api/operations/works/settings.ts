import type { Answer, Flag, Id } from '../../common.ts'
import type { HousekeepingLabel } from './labels.ts'
import type { Condition } from './rooms.ts'

export interface BasicSettings {
  enableWorkTimeButtons?: Flag
  enableBreakTimeButtons?: Flag
  /** Whether the unfinished rooms of users who end their work go to the next shift. */
  activateShiftOption?: Flag
  hideStartCleaningButton?: Flag
  hideStartInspectingButton?: Flag
  /** Whether users have to scan a room's tag before they start working there. Rooms without a tag are exempt. */
  forceMobileTagIfAvailable?: Flag
  showUnassignedInOverview?: Flag
  deactivateWorkAllocation?: Flag
  enableCommonAreas?: Flag
  /** Whether maintenance is offered to users and groups in advance, who then accept it. */
  preAssignment?: Flag
  hideTraces?: Flag
  hideGuestNotes?: Flag
  /** Users and groups: "u_" or "g_", followed by the ID. */
  defaultTaskRecipients?: string[]
  allowEditMeasurements?: string[]
}

/** The hotel's own wording for a status: by routine type, for additional tasks (`miniWork`), or in general. */
export interface WordingEntry {
  default?: string
  miniWork?: string
  [routineType: string]: string | undefined
}
export type Wordings = Record<string, WordingEntry | undefined>

export interface HousekeepingSettings {
  basicSettings: BasicSettings
  wording: Wordings
  /** The hotel's own colours by status, like `defaultColors`. */
  colorSettings: Record<string, string>
  creditsWording: string
}

export interface SetupStep {
  name: string
  routineID?: Id
  group?: string
}

/** A type of work, such as "housekeeping" (cleaning), "inspection" or "guestService". */
export interface Routine {
  ID: Id
  type: string
  name: string
  /** "1" if it is active. */
  enabled: string
  /** Key of the `DailyStepGroup` that contains this routine. */
  group: string
  /** ID of the routine that comes next, as inspection comes after cleaning. */
  followUpID: Id
}

/** Routines that are planned together and share an overview. */
export interface DailyStepGroup {
  group: string
  name: string
  steps: SetupStep[]
  involvedRoutines: Id[]
  involvedRoutineTypes: string[]
}

/** Configuration of housekeeping or maintenance in a hotel, on one day. */
export interface SetupState extends Answer {
  oneTimeSetupSteps: SetupStep[]
  dailySetupSteps: DailyStepGroup[]
  settings: HousekeepingSettings
  defaultColors: Record<string, string>
  routines: Routine[]
  labels: HousekeepingLabel[]
}

export interface LabelSetting {
  labelID: Id
  settingID: Id
}

export interface WorkSetting {
  ID: Id
  name: string
  /** From "1" to "10". */
  priority: string
  settingCondition: Condition
  labelSettings: LabelSetting[]
}

/** The fields of a room type that a work item contains. */
export type RoomTypeOfWork = Pick<SettingGroup, 'superSettingGroupID' | 'name' | 'options' | 'recipients'>

/** Settings of one routine for a room type. */
export interface SettingGroup {
  ID: Id
  /** ID of the room type, which is the same for all routines. */
  superSettingGroupID: Id
  routineID: Id
  /** "all" for the group that contains every room. */
  type: string
  name: string
  activationStatus: 'activated' | 'deactivated'
  workUnits: { ID: Id }[]
  workSettings: WorkSetting[]
  assetTypeID?: Id
  options: { useDefaultTaskRecipients?: Flag }
  /** Users and groups. Only groups have `meta`. */
  recipients: { ID: Id; name: string; meta?: unknown }[]
}
