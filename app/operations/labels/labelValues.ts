import { quorls } from '@/core/org/quorls.ts'
import type { SelectedEntry, TagInputItem } from '@/core/people/recipients.ts'
import { sameId } from '@/core/text.ts'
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

const chosenDays = (names: string[] = []) => weekdays.map(name => names.includes(name))
const namesOfDays = (chosen: boolean[]) => weekdays.filter((_, day) => chosen[day])

/** Converts minutes after midnight to a value for a time input. It expects a full date, so use an arbitrary day. */
const minutesToTime = (minutes?: number) => (minutes === undefined ? null : toSeconds(dayToDate(365, Number(minutes))))
export function timeToMinutes(time: number | null): number | undefined {
  const date = toDate(time)
  return date && date.getHours() * 60 + date.getMinutes()
}

/** ID of a workflow and one of its conditions, such as "3 stay". */
export type LabelCase = `${string} ${Condition}`
export const caseKey = (routineID: Id, condition: Condition): LabelCase => `${routineID} ${condition}`

const isPublicGroup = (ID: Id) => Number(quorls.getGroup(ID)?.isPublic) === 1
const groupItems = (IDs: Id[] = []): TagInputItem[] =>
  IDs.filter(isPublicGroup).map((ID): SelectedEntry => ({ type: 'group', ID, name: quorls.getGroup(ID)!.name }))
/** Returns the IDs of the selected groups. Groups that the picker can't show stay selected. */
const groupIDs = (items: TagInputItem[], before: Id[] = []): Id[] => [
  ...items.map(({ ID }) => ID!),
  ...before.filter(ID => !isPublicGroup(ID)),
]

export interface LabelPlace {
  quorlID: Id
  flavour: Flavour
  /** The hotel's workflows. Cleaning comes first. */
  routines: Routine[]
  roomTypes: RoomType[]
}

const roomKindOf = ({ activeSettingGroups = [] }: Partial<HousekeepingLabel>, { flavour, roomTypes }: LabelPlace) =>
  roomTypes.findLast(({ ID }) => activeSettingGroups.some(one => sameId(one, ID)))?.kind ??
  (flavour === 'ppm' ? 'assets' : 'rooms')

/**
 * Returns the cases to which a new label applies by default. Intervals apply to all workflows, other labels only to the
 * first one.
 */
function defaultCases({ role }: Partial<HousekeepingLabel>, { quorlID, routines, flavour }: LabelPlace): LabelCase[] {
  const active = routines.filter(({ enabled }) => enabled === '1')
  const [main] = active
  const cases: Condition[] = flavour === 'ppm' ? ['commonArea'] : [...defaultCasesOf(quorlID, role), 'commonArea']
  return (role === 'interval' ? active : main ? [main] : []).flatMap(({ ID }) => cases.map(one => caseKey(ID, one)))
}

/** Returns the form values of a label, with defaults for missing ones. */
export function labelValues(label: Partial<HousekeepingLabel>, place: LabelPlace) {
  const { options = {}, role } = label
  const settings = Object.entries(label.activeRoutines ?? {}).flatMap(([ID, cases]) =>
    Object.entries(cases).map(([one, setting]) => [caseKey(ID, one as Condition), setting] as const),
  )
  const isNew = !label.activeRoutines
  const knownTypes = place.roomTypes.filter(({ ID }) => label.activeSettingGroups?.some(one => sameId(one, ID)))
  return {
    name: label.name ?? '',
    color: label.color ?? '#ff7777',
    rooms: { kind: roomKindOf(label, place) as RoomKind, types: knownTypes.map(({ ID }) => ID) },
    cases: isNew ? defaultCases(label, place) : settings.map(([one]) => one),
    settings: Object.fromEntries(settings) as Partial<Record<LabelCase, ConditionSetting>>,
    checklist: label.checklist as Checklist | undefined,
    defaultCredits: Number(label.defaultCredits ?? 0) as number | null,
    priority: Number(label.priority ?? 0) || null,

    repeats: Boolean(options.repeatType || options.repeatStep) || (isNew && role === 'linenChange'),
    repeatStep: Number(options.repeatStep ?? 1),
    repeatType: options.repeatType ?? (role === 'linenChange' ? 'stayDays' : 'daily'),
    repeatNextDate: options.repeatNextDate ?? null,

    refreshAfter: Number(options.refreshAfter ?? 3),
    etaStart: minutesToTime(options.etaStart ?? (isNew ? 7 * 60 : undefined)),
    etaEnd: minutesToTime(options.etaEnd ?? (isNew ? 11 * 60 : undefined)),
    etdStart: minutesToTime(options.etdStart ?? (isNew ? 12 * 60 : undefined)),
    etdEnd: minutesToTime(options.etdEnd ?? (isNew ? 20 * 60 : undefined)),
    criticalTimeDiff: (options.criticalTimeDiff ?? (isNew ? 120 : null)) as number | null,

    mayActivate: hasValue(options.allowActivationForWorkUnit) || (isNew && role === 'rush'),
    activators: groupItems(options.allowedGroupsToActivate),
    activateButtonText: options.activateButtonText ?? '',
    mayDeactivate: hasValue(options.allowDeactivationForWorkUnit) || (isNew && role === 'rush'),
    deactivators: groupItems(options.allowedGroupsToDeactivate),
    deactivateButtonText: options.deactivateButtonText ?? '',

    intervalApplyType: options.intervalApplyType ?? 'cleanEvery',
    cleaningStep: Number(options.cleaningStep ?? 2),
    skipWeekDays: chosenDays(options.skipWeekDays),
    cleaningDays: chosenDays(options.cleaningDays),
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

/** Groups of form fields that belong together. If two users edit the same label, each group is merged as a whole. */
export const labelTopics: Topic[] = [
  { leads: ['repeats', 'repeatStep', 'repeatType', 'repeatNextDate'] },
  { leads: ['intervalApplyType', 'cleaningStep', 'skipWeekDays', 'cleaningDays', 'skipDays', 'skipCleaningStep'] },
  { leads: ['etaStart', 'etaEnd'] },
  { leads: ['etdStart', 'etdEnd'] },
]

const omitIfEmpty = <One>(list: One[]) => (list.length ? list : undefined)

/** Returns the options of a label with the values of the form. Options that its role doesn't use stay unchanged. */
export function labelOptions(
  values: LabelValues,
  { role, createrType, options = {} }: Partial<HousekeepingLabel>,
): LabelOptions {
  const next: LabelOptions = { ...options }
  if (role === 'refresh') next.refreshAfter = values.refreshAfter
  if (role === 'earlyCheckin')
    Object.assign(next, { etaStart: timeToMinutes(values.etaStart), etaEnd: timeToMinutes(values.etaEnd) })
  if (role === 'lateCheckout')
    Object.assign(next, { etdStart: timeToMinutes(values.etdStart), etdEnd: timeToMinutes(values.etdEnd) })
  if (role === 'critical') next.criticalTimeDiff = Math.round(values.criticalTimeDiff ?? 0)
  if (role === 'linenChange' || (!role && createrType !== 'apiCustomer')) {
    const { repeats, repeatStep, repeatType, repeatNextDate } = values
    const first = repeats && toDate(repeatNextDate)
    Object.assign(next, {
      repeatStep: repeats ? repeatStep : undefined,
      repeatType: repeats ? repeatType : undefined,
      // Send noon of that day: the date is then the same in every hotel's time zone.
      repeatNextDate: first ? toSeconds(dayToDate(dateToDay(first), 12 * 60)) : undefined,
    })
  }
  if (!role || role === 'rush') {
    const { mayActivate, mayDeactivate } = values
    Object.assign(next, {
      allowActivationForWorkUnit: mayActivate || undefined,
      allowedGroupsToActivate: mayActivate ? groupIDs(values.activators, options.allowedGroupsToActivate) : undefined,
      activateButtonText: mayActivate ? values.activateButtonText : undefined,
      allowDeactivationForWorkUnit: mayDeactivate || undefined,
      allowedGroupsToDeactivate: mayDeactivate
        ? groupIDs(values.deactivators, options.allowedGroupsToDeactivate)
        : undefined,
      deactivateButtonText: mayDeactivate ? values.deactivateButtonText : undefined,
    })
  }
  if (role === 'interval') {
    const { intervalApplyType, isGreenOption } = values
    const isStep = intervalApplyType === 'cleanEvery'
    Object.assign(next, {
      intervalApplyType,
      isGreenOption,
      cleaningStep: isStep ? values.cleaningStep : undefined,
      skipWeekDays: isStep ? omitIfEmpty(namesOfDays(values.skipWeekDays)) : undefined,
      cleaningDays: isStep ? undefined : omitIfEmpty(namesOfDays(values.cleaningDays)),
      skipCleaningStep: !isStep && values.skipDays ? values.skipCleaningStep : undefined,
      activePMSLabels: omitIfEmpty(values.activePMSLabels),
      cleaningDayLabels: omitIfEmpty(values.cleaningDayLabels),
      allowedLabels: omitIfEmpty(values.allowedLabels),
      activateChecklistOnSkippedDay: values.activateChecklistOnSkippedDay || undefined,
    })
  }
  return next
}

export const creditBounds = { min: 0, max: 10_000 }

const casesByKind: Record<RoomKind, Condition[]> = {
  rooms: ['checkin', 'stay', 'checkout'],
  commonAreas: ['commonArea'],
  assets: ['commonArea'],
}

/** Returns the selected conditions that exist for this kind of room. */
export const selectedCases = ({ rooms, cases }: Pick<LabelValues, 'rooms' | 'cases'>, routineID: Id): Condition[] =>
  casesByKind[rooms.kind].filter(one => cases.includes(caseKey(routineID, one)))

/**
 * Whether all selected room types of the label were deleted. The user then has to select others: without any, the label
 * would apply to all rooms.
 */
export const lacksRoomTypes = ({ activeSettingGroups = [] }: Partial<HousekeepingLabel>, { roomTypes }: LabelPlace) =>
  activeSettingGroups.length > 0 && !roomTypes.some(({ ID }) => activeSettingGroups.some(one => sameId(one, ID)))

export function saveRequest(
  values: LabelValues,
  label: Partial<HousekeepingLabel>,
  place: LabelPlace,
  checklistID: Id | undefined,
): LabelSaveRequest {
  const { name, color, defaultCredits, priority, rooms, settings } = values
  const { ID, version, role, createrType, createrID } = label
  const groups = place.roomTypes.filter(one => rooms.types.includes(one.ID)).flatMap(one => one.groups)
  const routines = place.routines.flatMap((routine): [string, LabelSaveRequest['activeRoutines'][string]][] => {
    const cases = selectedCases(values, routine.ID).map(condition => {
      const { credits = null, checklistID: own = '0' } = settings[caseKey(routine.ID, condition)] ?? {}
      return [condition, { settingCondition: condition, credits, checklistID: own }]
    })
    return cases.length ? [[String(routine.ID), Object.fromEntries(cases)]] : []
  })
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
    activeSettingGroups: groups.length ? groups.map(group => group.ID) : 'all',
    activeRoutines: Object.fromEntries(routines),
    checklistID,
  }
}
