import { quorls } from '@/core/house/quorls.ts'
import type { ChosenEntry, TagInputItem } from '@/core/people/recipients.ts'
import { sameId } from '@/core/text.ts'
import { localDay, onDay } from '@/core/time/dates.ts'
import { toDate, toSeconds } from '@/core/time/dateTexts.ts'
import type { Topic } from '@/entries/conflicts/joining.ts'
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
import { usualCases } from './roles.ts'
import type { RoomKind, RoomType } from './roomTypes.ts'
import { weekdays } from './ruleTexts.ts'

const chosenDays = (names: string[] = []) => weekdays.map(name => names.includes(name))
const namesOfDays = (chosen: boolean[]) => weekdays.filter((_, day) => chosen[day])

/** Inputs hold a time of day as that of some day. */
const timeOf = (minutes?: number) => (minutes === undefined ? null : toSeconds(onDay(365, Number(minutes))))
export function minutesOf(time: number | null): number | undefined {
  const date = toDate(time)
  return date && date.getHours() * 60 + date.getMinutes()
}

/** Which cases of a workflow a label is for, such as "3 stay". */
export type Case = `${string} ${Condition}`
export const caseOf = (routineID: Id, condition: Condition): Case => `${routineID} ${condition}`

const isShown = (ID: Id) => Number(quorls.getGroup(ID)?.isPublic) === 1
const groupItems = (IDs: Id[] = []): TagInputItem[] =>
  IDs.filter(isShown).map((ID): ChosenEntry => ({ type: 'group', ID, name: quorls.getGroup(ID)!.name }))
/** Those that the picker can't show stay chosen. */
const groupIDs = (items: TagInputItem[], before: Id[] = []): Id[] => [
  ...items.map(({ ID }) => ID!),
  ...before.filter(ID => !isShown(ID)),
]

export interface LabelPlace {
  quorlID: Id
  flavour: Flavour
  /** Cleaning comes first. */
  routines: Routine[]
  roomTypes: RoomType[]
}

const kindFor = ({ activeSettingGroups = [] }: Partial<HousekeepingLabel>, { flavour, roomTypes }: LabelPlace) =>
  roomTypes.findLast(({ ID }) => activeSettingGroups.some(one => sameId(one, ID)))?.kind ??
  (flavour === 'ppm' ? 'assets' : 'rooms')

/** A new label is for the first workflow; an interval holds for all that is done in a room. */
function usualPlaces({ role }: Partial<HousekeepingLabel>, { quorlID, routines, flavour }: LabelPlace): Case[] {
  const active = routines.filter(({ enabled }) => enabled === '1')
  const [main] = active
  const cases: Condition[] = flavour === 'ppm' ? ['commonArea'] : [...usualCases(quorlID, role), 'commonArea']
  return (role === 'interval' ? active : main ? [main] : []).flatMap(({ ID }) => cases.map(one => caseOf(ID, one)))
}

/** What a form of a label holds; `label` is what is known of it. */
export function labelValues(label: Partial<HousekeepingLabel>, place: LabelPlace) {
  const { options = {}, role } = label
  const settings = Object.entries(label.activeRoutines ?? {}).flatMap(([ID, cases]) =>
    Object.entries(cases).map(([one, setting]) => [caseOf(ID, one as Condition), setting] as const),
  )
  const isNew = !label.activeRoutines
  const known = place.roomTypes.filter(({ ID }) => label.activeSettingGroups?.some(one => sameId(one, ID)))
  return {
    name: label.name ?? '',
    color: label.color ?? '#ff7777',
    rooms: { kind: kindFor(label, place) as RoomKind, types: known.map(({ ID }) => ID) },
    cases: isNew ? usualPlaces(label, place) : settings.map(([one]) => one),
    settings: Object.fromEntries(settings) as Partial<Record<Case, ConditionSetting>>,
    checklist: label.checklist as Checklist | undefined,
    defaultCredits: Number(label.defaultCredits ?? 0) as number | null,
    priority: Number(label.priority ?? 0) || null,

    repeats: Boolean(options.repeatType || options.repeatStep) || (isNew && role === 'linenChange'),
    repeatStep: Number(options.repeatStep ?? 1),
    repeatType: options.repeatType ?? (role === 'linenChange' ? 'stayDays' : 'daily'),
    repeatNextDate: options.repeatNextDate ?? null,

    refreshAfter: Number(options.refreshAfter ?? 3),
    etaStart: timeOf(options.etaStart ?? (isNew ? 7 * 60 : undefined)),
    etaEnd: timeOf(options.etaEnd ?? (isNew ? 11 * 60 : undefined)),
    etdStart: timeOf(options.etdStart ?? (isNew ? 12 * 60 : undefined)),
    etdEnd: timeOf(options.etdEnd ?? (isNew ? 20 * 60 : undefined)),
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

/** What is decided as one where two people change a label. */
export const labelTopics: Topic[] = [
  { leads: ['repeats', 'repeatStep', 'repeatType', 'repeatNextDate'] },
  { leads: ['intervalApplyType', 'cleaningStep', 'skipWeekDays', 'cleaningDays', 'skipDays', 'skipCleaningStep'] },
  { leads: ['etaStart', 'etaEnd'] },
  { leads: ['etdStart', 'etdEnd'] },
]

const listOrNothing = <One>(list: One[]) => (list.length ? list : undefined)

/** Only what the label's role asks for; all else stays as it was. */
export function optionsOf(
  values: LabelValues,
  { role, createrType, options = {} }: Partial<HousekeepingLabel>,
): LabelOptions {
  const next: LabelOptions = { ...options }
  if (role === 'refresh') next.refreshAfter = values.refreshAfter
  if (role === 'earlyCheckin')
    Object.assign(next, { etaStart: minutesOf(values.etaStart), etaEnd: minutesOf(values.etaEnd) })
  if (role === 'lateCheckout')
    Object.assign(next, { etdStart: minutesOf(values.etdStart), etdEnd: minutesOf(values.etdEnd) })
  if (role === 'critical') next.criticalTimeDiff = Math.round(values.criticalTimeDiff ?? 0)
  if (role === 'linenChange' || (!role && createrType !== 'apiCustomer')) {
    const { repeats, repeatStep, repeatType, repeatNextDate } = values
    const first = repeats && toDate(repeatNextDate)
    Object.assign(next, {
      repeatStep: repeats ? repeatStep : undefined,
      repeatType: repeats ? repeatType : undefined,
      // At noon it is the same day wherever the hotel is.
      repeatNextDate: first ? toSeconds(onDay(localDay(first), 12 * 60)) : undefined,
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
      skipWeekDays: isStep ? listOrNothing(namesOfDays(values.skipWeekDays)) : undefined,
      cleaningDays: isStep ? undefined : listOrNothing(namesOfDays(values.cleaningDays)),
      skipCleaningStep: !isStep && values.skipDays ? values.skipCleaningStep : undefined,
      activePMSLabels: listOrNothing(values.activePMSLabels),
      cleaningDayLabels: listOrNothing(values.cleaningDayLabels),
      allowedLabels: listOrNothing(values.allowedLabels),
      activateChecklistOnSkippedDay: values.activateChecklistOnSkippedDay || undefined,
    })
  }
  return next
}

export const creditBounds = { min: 0, max: 10_000 }

const admitted: Record<RoomKind, Condition[]> = {
  rooms: ['checkin', 'stay', 'checkout'],
  commonAreas: ['commonArea'],
  assets: ['commonArea'],
}

/** The chosen cases that the kind of rooms admits. */
export const casesIn = ({ rooms, cases }: Pick<LabelValues, 'rooms' | 'cases'>, routineID: Id): Condition[] =>
  admitted[rooms.kind].filter(one => cases.includes(caseOf(routineID, one)))

/** Its room types are all gone by now: what it is for has to be said anew, since none would mean all. */
export const hasLostRooms = ({ activeSettingGroups = [] }: Partial<HousekeepingLabel>, { roomTypes }: LabelPlace) =>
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
    const cases = casesIn(values, routine.ID).map(condition => {
      const { credits = null, checklistID: own = '0' } = settings[caseOf(routine.ID, condition)] ?? {}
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
    options: optionsOf(values, label),
    quorlID: place.quorlID,
    basicSettingsType: place.flavour,
    activeSettingGroups: groups.length ? groups.map(group => group.ID) : 'all',
    activeRoutines: Object.fromEntries(routines),
    checklistID,
  }
}
