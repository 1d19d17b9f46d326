import type { Answer, Flag, Id } from '../../common.ts'
import type { HousekeepingLabel } from './labels.ts'
import type { Condition } from './rooms.ts'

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

/** How a hotel wants something to be called: by routine type, for additional tasks, or in general. */
export interface WordingEntry {
  default?: string
  miniWork?: string
  [routineType: string]: string | undefined
}
export type Wordings = Record<string, WordingEntry | undefined>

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
