import type { Id } from '../../../api/common.ts'
import type { Day } from '../../../api/time/days.ts'
import type { HousekeepingLabel } from '../../../api/operations/works/labels.ts'
import type { WorkFlag } from '../../../api/operations/works/records.ts'
import type { Condition } from '../../../api/operations/works/rooms.ts'
import { appliesAutomatically, isCleaningDay, type LabelRule, type RoomDay } from './labelRules.ts'

export interface PlannedStay {
  arrival: Day
  departure: Day
  eta: number | null
  etd: number | null
  pmsLabelIDs: number[]
  /** Notes of the front desk on how to prepare the room. */
  traces?: string
}

export interface PlannedRoom {
  ID: number
  roomType: 'room' | 'commonArea'
  /** The room hasn't been cleaned since it was last used. */
  isDirty: boolean
  /** Whether a user has requested a cleaning for this day, regardless of the rules. */
  isRequested?: boolean
  lastUse?: Day
  stays: PlannedStay[]
}

/** How a workflow handles one condition, such as an arrival, in rooms of one type. */
export interface Rule {
  settingID: number | null
  condition: Condition
  priority: number | null
  credits: number
  checklistID: number | null
}

export interface PlannedLabel extends LabelRule {
  defaultCredits: number
  checklistID: number | null
  activeRoutines: HousekeepingLabel['activeRoutines']
  /** IDs of the room types to which the label applies. Null means all. */
  roomTypes: number[] | null
}

export interface WantedLabel {
  labelID: number
  checklistID: number | null
  credits: number
}

export interface WantedEntry extends Rule {
  labels: WantedLabel[]
  /** Whether the room is neither cleaned nor inspected, and somebody only comes because of the labels. */
  isExtra?: true
}

export interface WantedWork {
  flags: WorkFlag[]
  eta: number | null
  etd: number | null
  entries: WantedEntry[]
}

/** The guest who arrives, stays or leaves, by condition. */
type Guests = Partial<Record<Condition, PlannedStay>>

/**
 * Returns the stay of the last guest to leave a shared room on a day. A guest who only comes for some hours of this day
 * doesn't count, unless there is no other.
 */
const lastDeparture = (stays: PlannedStay[], day: Day) =>
  stays
    .filter(({ departure }) => departure === day)
    .sort((a, b) => Number(a.arrival === day) - Number(b.arrival === day) || (b.etd ?? 0) - (a.etd ?? 0))[0]

const guestsOn = ({ stays }: PlannedRoom, day: Day): Guests => ({
  stay: stays.find(({ arrival, departure }) => arrival < day && departure > day),
  checkout: lastDeparture(stays, day),
  checkin: stays.find(({ arrival, departure }) => arrival === day && departure > day),
})

/** Returns the reasons to clean a room. Guests who stay or leave come before those who arrive. */
function conditionsOf(
  { roomType, isDirty, isRequested }: PlannedRoom,
  { stay, checkout, checkin }: Guests,
): Condition[] {
  if (roomType === 'commonArea') return ['commonArea']
  const cases: Condition[] = []
  // A guest arrived today in a room that was ready, and a user wants it to be cleaned again.
  if (stay || (isRequested && !isDirty && !checkout)) cases.push('stay')
  // A room that is still dirty after a guest has to be cleaned, too.
  if (checkout || (isDirty && !stay)) cases.push('checkout')
  if (checkin) cases.push('checkin')
  return cases
}

/** One condition of a workflow in a room, such as a departure, with its rule and the labels that may apply. */
interface ConditionCase {
  rule: Rule
  room: RoomDay
  labels: PlannedLabel[]
  toWantedLabel: (label: PlannedLabel) => WantedLabel
}

const regularEntry = ({ rule, toWantedLabel }: ConditionCase, labels: PlannedLabel[]): WantedEntry => ({
  ...rule,
  labels: labels.map(toWantedLabel),
})

const labelsOnlyEntry = ({ rule, toWantedLabel }: ConditionCase, labels: PlannedLabel[]): WantedEntry[] =>
  labels.length ? [{ ...rule, credits: 0, checklistID: null, labels: labels.map(toWantedLabel), isExtra: true }] : []

const automaticLabels = ({ rule, room, labels }: ConditionCase) =>
  labels.filter(label => appliesAutomatically(label, room, rule.condition))

/**
 * Returns the work in a room during a guest's stay, if any: some rooms aren't cleaned every day. An interval that the
 * guest has chosen overrides the hotel's general interval.
 */
function entryOfStay(stay: ConditionCase, isRequested = false): WantedEntry[] {
  const stayLabels = automaticLabels(stay)
  const intervals = stay.labels
    .filter(({ role }) => role === 'interval')
    .map(label => ({ label, isCleaned: isCleaningDay(label, stay.room) }))
    .filter(({ isCleaned }) => isCleaned !== undefined)
  const interval = intervals.find(({ label }) => label.options.isGreenOption) ?? intervals[0]
  if (!interval || isRequested) return [regularEntry(stay, stayLabels)]

  const { cleaningDayLabels, allowedLabels, activateChecklistOnSkippedDay } = interval.label.options
  const isAmong =
    (IDs: Id[] = []) =>
    ({ ID }: PlannedLabel) =>
      IDs.some(labelID => Number(labelID) === ID)
  if (interval.isCleaned) {
    const more = stay.labels.filter(isAmong(cleaningDayLabels))
    return [regularEntry(stay, [...new Set([...stayLabels, interval.label, ...more])])]
  }
  const keepsList = activateChecklistOnSkippedDay && stay.toWantedLabel(interval.label).checklistID
  return labelsOnlyEntry(stay, [...stayLabels.filter(isAmong(allowedLabels)), ...(keepsList ? [interval.label] : [])])
}

/**
 * Returns what a routine, such as cleaning, has to do in a room on a day. Undefined if there is nothing to do.
 *
 * The guests decide on the conditions (`conditionsOf()`). Each condition has a rule with credits and a checklist:
 *
 * | On this day                                               | Conditions            |
 * | --------------------------------------------------------- | --------------------- |
 * | A guest stays                                             | "stay"                |
 * | A guest leaves, or the room is still dirty after one      | "checkout"            |
 * | One guest leaves, and another arrives                     | "checkout", "checkin" |
 * | A guest arrives in a clean room                           | "checkin"             |
 * | The room is clean and vacant                              | none                  |
 *
 * Labels can add tasks, and an interval label can skip the cleaning of a stay. If no cleaning is left:
 * - Labels and notes for the arriving guest are an additional task ("miniWork"), such as bringing a baby cot.
 * - A room that was empty for long may need a refresh ("isRefresh").
 * - Otherwise there is nothing to do. An arrival alone is no reason to go there, unless its rule has credits or a
 *   checklist.
 */
export function wantedWork(
  room: PlannedRoom,
  day: Day,
  { routineID, roomTypeID }: { routineID: number; roomTypeID: number },
  rules: Rule[],
  labels: PlannedLabel[],
): WantedWork | undefined {
  if (!rules.length) return undefined
  const guests = guestsOn(room, day)
  const eta = guests.checkin?.eta ?? null
  const etd = guests.checkout?.etd ?? null
  const activeLabels = labels.filter(({ roomTypes }) => !roomTypes || roomTypes.includes(roomTypeID))

  function caseOf(condition: Condition): ConditionCase {
    const settingOf = ({ activeRoutines }: PlannedLabel) => activeRoutines[routineID]?.[condition]
    return {
      // A label can require a visit even if the workflow has no rule for this condition.
      rule: rules.find(rule => rule.condition === condition) ?? {
        condition,
        settingID: null,
        priority: null,
        credits: 0,
        checklistID: null,
      },
      room: {
        day,
        eta: eta ?? undefined,
        etd: etd ?? undefined,
        since: guests.stay?.arrival,
        lastUse: room.lastUse,
        pmsLabelIDs: guests[condition]?.pmsLabelIDs ?? [],
      },
      labels: activeLabels.filter(settingOf),
      toWantedLabel: label => ({
        labelID: label.ID,
        checklistID: Number(settingOf(label)?.checklistID ?? 0) || label.checklistID,
        credits: settingOf(label)?.credits ?? label.defaultCredits,
      }),
    }
  }

  const cases = conditionsOf(room, guests)
  const entries = cases.flatMap(condition => {
    const conditionCase = caseOf(condition)
    if (condition === 'stay') return entryOfStay(conditionCase, room.isRequested)
    return conditionCase.rule.settingID === null
      ? labelsOnlyEntry(conditionCase, automaticLabels(conditionCase))
      : [regularEntry(conditionCase, automaticLabels(conditionCase))]
  })
  // No guest arrives, stays or leaves. The room only needs a refresh, since it has been empty for a long time.
  const isRefresh = !cases.length
  if (isRefresh) {
    const refreshEntries = (['checkin', 'checkout'] as const).map(condition => {
      const conditionCase = caseOf(condition)
      return labelsOnlyEntry(
        conditionCase,
        automaticLabels(conditionCase).filter(({ role }) => role === 'refresh'),
      )
    })
    entries.push(...(refreshEntries.find(({ length }) => length) ?? []))
  }

  // A room that is ready needs no work because of an arrival, unless there is something special to prepare.
  const isCleaned = entries.some(
    ({ isExtra, condition, checklistID, credits }) => !isExtra && (condition !== 'checkin' || checklistID || credits),
  )
  const isToPrepare = entries.some(
    entry => entry.labels.length || (entry.condition === 'checkin' && guests.checkin?.traces),
  )
  if (!isCleaned && !isToPrepare) return undefined
  const flags: WorkFlag[] = []
  if (!isCleaned) flags.push(isRefresh ? 'isRefresh' : 'miniWork')
  if (guests.checkin) flags.push('hasArrival')
  if (guests.checkout) flags.push('hasDeparture')
  return { flags, eta, etd, entries }
}
