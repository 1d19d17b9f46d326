import type { Checklist } from '../../tasks/checklists.ts'
import type { Answer, Flag, Id } from '../../common.ts'
import type { Condition, Flavour } from './rooms.ts'

export type LabelRole =
  'refresh' | 'linenChange' | 'earlyCheckin' | 'lateCheckout' | 'critical' | 'rush' | 'interval' | 'greenOption'

export interface LabelOptions {
  allowAllActivation?: Flag
  /** Number of days without a guest after which a room needs refreshing. */
  refreshAfter?: number
  repeatStep?: number
  repeatType?: string
  /** Unix seconds. */
  repeatNextDate?: number
  /**
   * Earliest and latest arrival and departure in minutes after midnight, and the minimum time between them in minutes.
   */
  etaStart?: number
  etaEnd?: number
  etdStart?: number
  etdEnd?: number
  criticalTimeDiff?: number
  allowActivationForWorkUnit?: Flag
  allowedGroupsToActivate?: Id[]
  activateButtonText?: string
  allowDeactivationForWorkUnit?: Flag
  allowedGroupsToDeactivate?: Id[]
  deactivateButtonText?: string
  /** How rooms are cleaned during a stay if not every day: "cleanEvery" n-th day, or on "cleaningDays". */
  intervalApplyType?: string
  cleaningStep?: number
  skipWeekDays?: string[]
  cleaningDays?: string[]
  skipCleaningStep?: number
  isGreenOption?: Flag
  activePMSLabels?: Id[]
  cleaningDayLabels?: Id[]
  allowedLabels?: Id[]
  activateChecklistOnSkippedDay?: Flag
}

/**
 * Whether the interval leaves no day for cleaning during a stay. That is only valid if the guests chose it
 * (`isGreenOption`).
 */
export const cleansNever = (options: LabelOptions): boolean => {
  const { isGreenOption, intervalApplyType, cleaningDays = [], skipWeekDays = [] } = options
  if (isGreenOption) return false
  return intervalApplyType === 'cleaningDays' ? !cleaningDays.length : new Set(skipWeekDays).size === 7
}

export interface ConditionSetting {
  /** null if the label has no credits of its own. */
  credits: number | null
  checklistID?: Id
  checklist?: Checklist
}

/** A label on a room. It can add work, credits, a checklist or a priority. */
export interface HousekeepingLabel {
  ID: Id
  name: string
  color: string
  role?: LabelRole
  activationStatus: 'new' | 'activated' | 'deactivated'
  /** "apiCustomer" if the label represents a value from the reservation system. */
  createrType?: string
  createrID?: Id
  priority: number | null
  defaultCredits: number
  checklist?: Checklist
  checklistID?: Id
  /** By routine ID and condition. */
  activeRoutines: Record<string, Partial<Record<Condition, ConditionSetting>>>
  /** IDs of room types. Empty if the label applies to all of them. */
  activeSettingGroups: Id[]
  options: LabelOptions
  /** Incremented with every change. */
  version?: number
}

/** POST housekeeping/labels/save */
export interface LabelSaveRequest
  extends
    Pick<HousekeepingLabel, 'name' | 'color' | 'role' | 'createrType' | 'createrID' | 'checklistID' | 'version'>,
    Partial<Pick<HousekeepingLabel, 'priority' | 'defaultCredits' | 'options'>> {
  /** Missing for a new label. */
  ID?: Id
  quorlID: Id
  basicSettingsType: Flavour
  /** IDs of setting groups. Each belongs to a room type. */
  activeSettingGroups: 'all' | Id[]
  /** Settings by routine ID and condition. The `checklistID` "0" stands for no checklist. */
  activeRoutines: Record<string, Partial<Record<Condition, Omit<ConditionSetting, 'checklist'>>>>
}

/** POST housekeeping/work/assignLabels: labels by ID of the `WorkEntry`. */
export type LabelAssignments = Record<
  string,
  {
    workLabels: Id[]
    /** Labels that the user saw before the change, so that the server can merge concurrent changes. */
    before?: Id[]
  }
>

export interface LabelSaveAnswer extends Answer {
  label: HousekeepingLabel
}

export interface LabelList extends Answer {
  labels: HousekeepingLabel[]
}
