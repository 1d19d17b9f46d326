import type { Checklist } from '../../tasks/checklists.ts'
import type { Answer, Flag, Id } from '../../common.ts'
import type { Condition, Flavour } from './rooms.ts'

export type LabelRole =
  'refresh' | 'linenChange' | 'earlyCheckin' | 'lateCheckout' | 'critical' | 'rush' | 'interval' | 'greenOption'

export interface LabelOptions {
  allowAllActivation?: Flag
  /** Days without a guest after which a room is looked after. */
  refreshAfter?: number
  repeatStep?: number
  repeatType?: string
  /** Unix seconds. */
  repeatNextDate?: number
  /** Windows of arrival and departure, and the shortest time between them, in minutes. */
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
  /** How stays are cleaned that aren't cleaned every day: "cleanEvery" so many days, or "cleaningDays". */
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

/** Whether an interval leaves no day on which a guest's room is cleaned, though its guests haven't chosen that. */
export const cleansNever = (options: LabelOptions): boolean => {
  const { isGreenOption, intervalApplyType, cleaningDays = [], skipWeekDays = [] } = options
  if (isGreenOption) return false
  return intervalApplyType === 'cleaningDays' ? !cleaningDays.length : new Set(skipWeekDays).size === 7
}

export interface ConditionSetting {
  /** `null` when none are given. */
  credits: number | null
  checklistID?: Id
  checklist?: Checklist
}

/** Adds work, credits, a checklist or urgency to a room. */
export interface HousekeepingLabel {
  ID: Id
  name: string
  color: string
  role?: LabelRole
  activationStatus: 'new' | 'activated' | 'deactivated'
  /** "apiCustomer" for a label that stands for a value of the reservation system. */
  createrType?: string
  createrID?: Id
  priority: number | null
  defaultCredits: number
  checklist?: Checklist
  checklistID?: Id
  /** By routine and condition. */
  activeRoutines: Record<string, Partial<Record<Condition, ConditionSetting>>>
  /** Room types; nothing where it holds for all. */
  activeSettingGroups: Id[]
  options: LabelOptions
  /** Grows with every change. */
  version?: number
}

/** POST housekeeping/labels/save */
export interface LabelSaveRequest
  extends
    Pick<HousekeepingLabel, 'name' | 'color' | 'role' | 'createrType' | 'createrID' | 'checklistID' | 'version'>,
    Partial<Pick<HousekeepingLabel, 'priority' | 'defaultCredits' | 'options'>> {
  /** None for a new one. */
  ID?: Id
  quorlID: Id
  basicSettingsType: Flavour
  /** Setting groups, of which each belongs to a room type. */
  activeSettingGroups: 'all' | Id[]
  /** "0" stands for no checklist. */
  activeRoutines: Record<string, Partial<Record<Condition, Omit<ConditionSetting, 'checklist'>>>>
}

/** POST housekeeping/work/assignLabels: by the ids of a work's entries. */
export type WantedLabels = Record<
  string,
  {
    workLabels: Id[]
    /** Those that the sender saw there. */
    before?: Id[]
  }
>

export interface LabelSaveAnswer extends Answer {
  label: HousekeepingLabel
}

export interface LabelList extends Answer {
  labels: HousekeepingLabel[]
}
