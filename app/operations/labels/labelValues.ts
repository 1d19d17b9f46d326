import { quorls } from '@/core/org/quorls.ts'
import type { SelectedEntry, TagInputItem } from '@/core/people/recipients.ts'
import { includesId } from '@/core/text.ts'
import { dateToDay, dayToDate } from '@/core/time/dates.ts'
import { toDate, toSeconds } from '@/core/time/dateTexts.ts'
import type { Topic } from '@/entries/conflicts/threeWayMerge.ts'
import type { Checklist } from '@api/tasks/checklists.ts'
import { hasValue, type Id } from '@api/common.ts'
import type {
  ConditionSetting,
  HousekeepingLabel,
  LabelOptions,
  LabelSaveRequest,
} from '@api/operations/works/labels.ts'
import type { Condition, Flavour } from '@api/operations/works/rooms.ts'
import type { Routine } from '@api/operations/works/settings.ts'
import { defaultCasesOf } from './roles.ts'
import type { RoomKind, RoomType } from './roomTypes.ts'
import { weekdays } from './ruleTexts.ts'

/** ID of a workflow and one of its conditions, such as "3 stay". */
export type LabelCase = `${string} ${Condition}`
export const caseKey = (routineID: Id, condition: Condition): LabelCase => `${routineID} ${condition}`

export interface LabelPlace {
  quorlID: Id
  flavour: Flavour
  /** The hotel's workflows. Cleaning comes first. */
  routines: Routine[]
  roomTypes: RoomType[]
}

/** Returns the form values of a label, with defaults for missing ones. */
export function labelValues(label: Partial<HousekeepingLabel>, place: LabelPlace) {
  const { options = {}, role, activeSettingGroups = [] } = label
  const isNew = !label.activeRoutines
  const settings = settingsByCase(label)
  const roomTypes = place.roomTypes.filter(({ ID }) => includesId(activeSettingGroups, ID))
  const defaultKind: RoomKind = place.flavour === 'ppm' ? 'assets' : 'rooms'
  // In existing labels, a missing time was left out on purpose.
  const defaultTimes: Partial<typeof timesOfNewLabel> = isNew ? timesOfNewLabel : {}
  return {
    name: label.name ?? '',
    color: label.color ?? '#ff7777',
    rooms: { kind: roomTypes.at(-1)?.kind ?? defaultKind, types: roomTypes.map(({ ID }) => ID) },
    cases: isNew ? defaultCases(label, place) : (Object.keys(settings) as LabelCase[]),
    settings,
    checklist: label.checklist as Checklist | undefined,
    defaultCredits: Number(label.defaultCredits ?? 0) as number | null,
    priority: Number(label.priority ?? 0) || null,

    repeats: Boolean(options.repeatType || options.repeatStep) || (isNew && role === 'linenChange'),
    repeatStep: Number(options.repeatStep ?? 1),
    repeatType: options.repeatType ?? (role === 'linenChange' ? 'stayDays' : 'daily'),
    repeatNextDate: options.repeatNextDate ?? null,

    refreshAfter: Number(options.refreshAfter ?? 3),
    etaStart: minutesToTime(options.etaStart ?? defaultTimes.etaStart),
    etaEnd: minutesToTime(options.etaEnd ?? defaultTimes.etaEnd),
    etdStart: minutesToTime(options.etdStart ?? defaultTimes.etdStart),
    etdEnd: minutesToTime(options.etdEnd ?? defaultTimes.etdEnd),
    criticalTimeDiff: options.criticalTimeDiff ?? defaultTimes.criticalTimeDiff ?? null,

    mayActivate: hasValue(options.allowActivationForWorkUnit) || (isNew && role === 'rush'),
    activators: groupItems(options.allowedGroupsToActivate),
    activateButtonText: options.activateButtonText ?? '',
    mayDeactivate: hasValue(options.allowDeactivationForWorkUnit) || (isNew && role === 'rush'),
    deactivators: groupItems(options.allowedGroupsToDeactivate),
    deactivateButtonText: options.deactivateButtonText ?? '',

    intervalApplyType: options.intervalApplyType ?? 'cleanEvery',
    cleaningStep: Number(options.cleaningStep ?? 2),
    skipWeekDays: toDayFlags(options.skipWeekDays),
    cleaningDays: toDayFlags(options.cleaningDays),
    skipDays: Boolean(options.skipCleaningStep),
    skipCleaningStep: Number(options.skipCleaningStep ?? 2),
    isGreenOption: hasValue(options.isGreenOption),
    activePMSLabels: (options.activePMSLabels ?? []).map(Number),
    cleaningDayLabels: (options.cleaningDayLabels ?? []).map(Number),
    allowedLabels: (options.allowedLabels ?? []).map(Number),
    activateChecklistOnSkippedDay: hasValue(options.activateChecklistOnSkippedDay),
  }
}

export type LabelValues = ReturnType<typeof labelValues>

/** Minutes after midnight, and the maximum of minutes between two guests. */
const timesOfNewLabel = {
  etaStart: 7 * 60,
  etaEnd: 11 * 60,
  etdStart: 12 * 60,
  etdEnd: 20 * 60,
  criticalTimeDiff: 120,
}

/** Returns the credits and checklists that a label has in each of its cases. */
function settingsByCase({ activeRoutines = {} }: Partial<HousekeepingLabel>) {
  const settings: Partial<Record<LabelCase, ConditionSetting>> = {}
  for (const [routineID, settingsByCondition] of Object.entries(activeRoutines)) {
    for (const [condition, setting] of Object.entries(settingsByCondition)) {
      settings[caseKey(routineID, condition as Condition)] = setting
    }
  }
  return settings
}

/**
 * Returns the cases to which a new label applies by default. Intervals apply to all workflows, other labels only to the
 * first one.
 */
function defaultCases({ role }: Partial<HousekeepingLabel>, { quorlID, routines, flavour }: LabelPlace): LabelCase[] {
  const activeRoutines = routines.filter(({ enabled }) => enabled === '1')
  const selectedRoutines = role === 'interval' ? activeRoutines : activeRoutines.slice(0, 1)
  const conditions: Condition[] = flavour === 'ppm' ? ['commonArea'] : [...defaultCasesOf(quorlID, role), 'commonArea']
  return selectedRoutines.flatMap(({ ID }) => conditions.map(condition => caseKey(ID, condition)))
}

/** Converts minutes after midnight to a value for a time input. It expects a full date, so use an arbitrary day. */
const minutesToTime = (minutes?: number) => (minutes === undefined ? null : toSeconds(dayToDate(365, Number(minutes))))
export function timeToMinutes(time: number | null): number | undefined {
  const date = toDate(time)
  return date && date.getHours() * 60 + date.getMinutes()
}

/** Returns a flag for each weekday, beginning with Sunday. `names` contains "monday", for example. */
const toDayFlags = (names: string[] = []): boolean[] => weekdays.map(name => names.includes(name))
const toDayNames = (flags: boolean[]): string[] => weekdays.filter((_, day) => flags[day])

const isPublicGroup = (ID: Id) => Number(quorls.getGroup(ID)?.isPublic) === 1
const groupItems = (IDs: Id[] = []): TagInputItem[] =>
  IDs.filter(isPublicGroup).map((ID): SelectedEntry => ({ type: 'group', ID, name: quorls.getGroup(ID)!.name }))

/** Groups of form fields that belong together. If two users edit the same label, each group is merged as a whole. */
export const labelTopics: Topic[] = [
  { leads: ['repeats', 'repeatStep', 'repeatType', 'repeatNextDate'] },
  { leads: ['intervalApplyType', 'cleaningStep', 'skipWeekDays', 'cleaningDays', 'skipDays', 'skipCleaningStep'] },
  { leads: ['etaStart', 'etaEnd'] },
  { leads: ['etdStart', 'etdEnd'] },
]

/** Returns the options of a label with the values of the form. Options that its role doesn't use stay unchanged. */
export const labelOptions = (values: LabelValues, label: Partial<HousekeepingLabel>): LabelOptions => ({
  ...label.options,
  ...optionsOfRole(values, label),
})

function optionsOfRole(
  values: LabelValues,
  { role, createrType, options = {} }: Partial<HousekeepingLabel>,
): LabelOptions {
  if (!role) {
    // The reservation system decides when its labels apply.
    const isFromPms = createrType === 'apiCustomer'
    if (isFromPms) return manualOptions(values, options)
    return { ...repeatOptions(values), ...manualOptions(values, options) }
  }
  switch (role) {
    case 'refresh':
      return { refreshAfter: values.refreshAfter }
    case 'earlyCheckin':
      return { etaStart: timeToMinutes(values.etaStart), etaEnd: timeToMinutes(values.etaEnd) }
    case 'lateCheckout':
      return { etdStart: timeToMinutes(values.etdStart), etdEnd: timeToMinutes(values.etdEnd) }
    case 'critical':
      return { criticalTimeDiff: values.criticalTimeDiff ?? 0 }
    case 'linenChange':
      return repeatOptions(values)
    case 'rush':
      return manualOptions(values, options)
    case 'interval':
      return intervalOptions(values)
    default:
      return {}
  }
}

/** The options for activating a label periodically. Undefined removes an option. */
function repeatOptions({ repeats, repeatStep, repeatType, repeatNextDate }: LabelValues): LabelOptions {
  if (!repeats) return { repeatStep: undefined, repeatType: undefined, repeatNextDate: undefined }
  const firstDay = toDate(repeatNextDate)
  return {
    repeatStep,
    repeatType,
    // Send noon of that day: the date is then the same in every hotel's time zone.
    repeatNextDate: firstDay ? toSeconds(dayToDate(dateToDay(firstDay), 12 * 60)) : undefined,
  }
}

/** The options for adding a label to a room by hand, and for removing it. */
function manualOptions(values: LabelValues, previousOptions: LabelOptions): LabelOptions {
  const { mayActivate, mayDeactivate } = values
  const { allowedGroupsToActivate, allowedGroupsToDeactivate } = previousOptions
  return {
    allowActivationForWorkUnit: mayActivate || undefined,
    allowedGroupsToActivate: mayActivate ? groupIDs(values.activators, allowedGroupsToActivate) : undefined,
    activateButtonText: mayActivate ? values.activateButtonText : undefined,
    allowDeactivationForWorkUnit: mayDeactivate || undefined,
    allowedGroupsToDeactivate: mayDeactivate ? groupIDs(values.deactivators, allowedGroupsToDeactivate) : undefined,
    deactivateButtonText: mayDeactivate ? values.deactivateButtonText : undefined,
  }
}

/** Returns the IDs of the selected groups. Groups that the picker can't show stay selected. */
function groupIDs(selectedItems: TagInputItem[], previousIDs: Id[] = []): Id[] {
  const hiddenIDs = previousIDs.filter(ID => !isPublicGroup(ID))
  return [...selectedItems.map(({ ID }) => ID!), ...hiddenIDs]
}

/** The options for the days of a stay on which a room is cleaned: every few days, or on certain weekdays. */
function intervalOptions(values: LabelValues): LabelOptions {
  const { intervalApplyType, isGreenOption } = values
  const isEveryFewDays = intervalApplyType === 'cleanEvery'
  return {
    intervalApplyType,
    isGreenOption,
    cleaningStep: isEveryFewDays ? values.cleaningStep : undefined,
    skipWeekDays: isEveryFewDays ? omitIfEmpty(toDayNames(values.skipWeekDays)) : undefined,
    cleaningDays: isEveryFewDays ? undefined : omitIfEmpty(toDayNames(values.cleaningDays)),
    skipCleaningStep: !isEveryFewDays && values.skipDays ? values.skipCleaningStep : undefined,
    activePMSLabels: omitIfEmpty(values.activePMSLabels),
    cleaningDayLabels: omitIfEmpty(values.cleaningDayLabels),
    allowedLabels: omitIfEmpty(values.allowedLabels),
    activateChecklistOnSkippedDay: values.activateChecklistOnSkippedDay || undefined,
  }
}

const omitIfEmpty = <Item>(list: Item[]) => (list.length ? list : undefined)

export const creditBounds = { min: 0, max: 10_000 }

const casesByKind: Record<RoomKind, Condition[]> = {
  rooms: ['checkin', 'stay', 'checkout'],
  commonAreas: ['commonArea'],
  assets: ['commonArea'],
}

/** Returns the selected conditions that exist for this kind of room. */
export const selectedCases = ({ rooms, cases }: Pick<LabelValues, 'rooms' | 'cases'>, routineID: Id): Condition[] =>
  casesByKind[rooms.kind].filter(condition => cases.includes(caseKey(routineID, condition)))

/**
 * Whether all selected room types of the label were deleted. The user then has to select others: without any, the label
 * would apply to all rooms.
 */
export function lacksRoomTypes(
  { activeSettingGroups = [] }: Partial<HousekeepingLabel>,
  { roomTypes }: LabelPlace,
): boolean {
  if (!activeSettingGroups.length) return false
  return !roomTypes.some(({ ID }) => includesId(activeSettingGroups, ID))
}

export function saveRequest(
  values: LabelValues,
  label: Partial<HousekeepingLabel>,
  place: LabelPlace,
  checklistID: Id | undefined,
): LabelSaveRequest {
  const { name, color, defaultCredits, priority, rooms } = values
  const { ID, version, role, createrType, createrID } = label
  const selectedTypes = place.roomTypes.filter(roomType => rooms.types.includes(roomType.ID))
  const groupIDsOfTypes = selectedTypes.flatMap(({ groups }) => groups).map(group => group.ID)
  return {
    ID,
    version,
    name: name.trim(),
    color,
    defaultCredits: defaultCredits ?? 0,
    priority,
    role,
    createrType,
    createrID,
    options: labelOptions(values, label),
    quorlID: place.quorlID,
    basicSettingsType: place.flavour,
    activeSettingGroups: groupIDsOfTypes.length ? groupIDsOfTypes : 'all',
    activeRoutines: settingsByRoutine(values, place.routines),
    checklistID,
  }
}

/** Returns the settings of the selected cases. Workflows without any are left out. */
function settingsByRoutine(values: LabelValues, routines: Routine[]): LabelSaveRequest['activeRoutines'] {
  const activeRoutines: LabelSaveRequest['activeRoutines'] = {}
  for (const routine of routines) {
    const conditions = selectedCases(values, routine.ID)
    if (!conditions.length) continue
    const entries = conditions.map(condition => {
      const { credits = null, checklistID = '0' } = values.settings[caseKey(routine.ID, condition)] ?? {}
      return [condition, { settingCondition: condition, credits, checklistID }]
    })
    activeRoutines[String(routine.ID)] = Object.fromEntries(entries)
  }
  return activeRoutines
}
