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
function findLastDeparture(stays: PlannedStay[], day: Day): PlannedStay | undefined {
  const departures = stays.filter(({ departure }) => departure === day)
  const overnightGuests = departures.filter(({ arrival }) => arrival !== day)
  const candidates = overnightGuests.length ? overnightGuests : departures
  return candidates.sort((a, b) => (b.etd ?? 0) - (a.etd ?? 0))[0]
}

const guestsOn = ({ stays }: PlannedRoom, day: Day): Guests => ({
  stay: stays.find(({ arrival, departure }) => arrival < day && departure > day),
  checkout: findLastDeparture(stays, day),
  checkin: stays.find(({ arrival, departure }) => arrival === day && departure > day),
})

/** Returns the reasons to clean a room. Guests who stay or leave come before those who arrive. */
function conditionsOf(
  { roomType, isDirty, isRequested }: PlannedRoom,
  { stay, checkout, checkin }: Guests,
): Condition[] {
  if (roomType === 'commonArea') return ['commonArea']
  const conditions: Condition[] = []
  // A guest arrived today in a room that was ready, and a user wants it to be cleaned again.
  if (stay || (isRequested && !isDirty && !checkout)) conditions.push('stay')
  // A room that is still dirty after a guest has to be cleaned, too.
  if (checkout || (isDirty && !stay)) conditions.push('checkout')
  if (checkin) conditions.push('checkin')
  return conditions
}

/** What a routine does in a room on one day depends on these data. */
interface RoutineInRoom {
  routineID: number
  day: Day
  room: PlannedRoom
  guests: Guests
  rules: Rule[]
  labels: PlannedLabel[]
}

/** One condition in a room, such as a departure, with its rule and the labels that may apply. */
interface ConditionCase {
  routineID: number
  rule: Rule
  room: RoomDay
  labels: PlannedLabel[]
}

function createCase(
  condition: Condition,
  { routineID, day, room, guests, rules, labels }: RoutineInRoom,
): ConditionCase {
  // A label can require a visit even if the routine has no rule for this condition.
  const emptyRule: Rule = { condition, settingID: null, priority: null, credits: 0, checklistID: null }
  return {
    routineID,
    rule: rules.find(rule => rule.condition === condition) ?? emptyRule,
    room: {
      day,
      eta: guests.checkin?.eta ?? undefined,
      etd: guests.checkout?.etd ?? undefined,
      since: guests.stay?.arrival,
      lastUse: room.lastUse,
      pmsLabelIDs: guests[condition]?.pmsLabelIDs ?? [],
    },
    labels: labels.filter(label => settingOf(label, routineID, condition)),
  }
}

/** Returns the setting of a label for a routine. Undefined if the label doesn't apply under this condition. */
const settingOf = ({ activeRoutines }: PlannedLabel, routineID: number, condition: Condition) =>
  activeRoutines[routineID]?.[condition]

/** Returns the checklist and the credits that a label adds. Those of its setting override its defaults. */
function toWantedLabel(label: PlannedLabel, { routineID, rule }: ConditionCase): WantedLabel {
  const setting = settingOf(label, routineID, rule.condition)
  return {
    labelID: label.ID,
    checklistID: Number(setting?.checklistID ?? 0) || label.checklistID,
    credits: setting?.credits ?? label.defaultCredits,
  }
}

const regularEntry = (conditionCase: ConditionCase, labels: PlannedLabel[]): WantedEntry => ({
  ...conditionCase.rule,
  labels: labels.map(label => toWantedLabel(label, conditionCase)),
})

/** Returns an entry for a room that is only visited because of these labels. Undefined if there are none. */
function labelsOnlyEntry(conditionCase: ConditionCase, labels: PlannedLabel[]): WantedEntry | undefined {
  if (!labels.length) return undefined
  return { ...regularEntry(conditionCase, labels), credits: 0, checklistID: null, isExtra: true }
}

const automaticLabels = ({ rule, room, labels }: ConditionCase) =>
  labels.filter(label => appliesAutomatically(label, room, rule.condition))

const includesLabel = (labelIDs: Id[], { ID }: PlannedLabel) => labelIDs.some(labelID => Number(labelID) === ID)

/**
 * Returns the work in a room during a guest's stay, if any: some rooms aren't cleaned every day. An interval that the
 * guest has chosen overrides the hotel's general interval.
 */
function entryOfStay(stay: ConditionCase, isRequested = false): WantedEntry | undefined {
  const stayLabels = automaticLabels(stay)
  const intervals = stay.labels
    .filter(({ role }) => role === 'interval')
    .map(label => ({ label, isCleaned: isCleaningDay(label, stay.room) }))
    .filter(({ isCleaned }) => isCleaned !== undefined)
  const chosenByGuest = intervals.find(({ label }) => label.options.isGreenOption)
  const interval = chosenByGuest ?? intervals[0]
  if (!interval || isRequested) return regularEntry(stay, stayLabels)

  const { cleaningDayLabels = [], allowedLabels = [], activateChecklistOnSkippedDay } = interval.label.options
  if (interval.isCleaned) {
    const addedLabels = stay.labels.filter(label => includesLabel(cleaningDayLabels, label))
    return regularEntry(stay, [...new Set([...stayLabels, interval.label, ...addedLabels])])
  }

  // The cleaning is skipped. Somebody only comes for the labels that are allowed then, or for the interval's checklist.
  const remainingLabels = stayLabels.filter(label => includesLabel(allowedLabels, label))
  if (activateChecklistOnSkippedDay && toWantedLabel(interval.label, stay).checklistID) {
    remainingLabels.push(interval.label)
  }
  return labelsOnlyEntry(stay, remainingLabels)
}

/** Returns the work that an arrival, a departure, or the daily use of a common area causes. */
function entryWithoutStay(conditionCase: ConditionCase): WantedEntry | undefined {
  const labels = automaticLabels(conditionCase)
  const hasRule = conditionCase.rule.settingID !== null
  return hasRule ? regularEntry(conditionCase, labels) : labelsOnlyEntry(conditionCase, labels)
}

/** Returns the refresh of a room that has been empty for a long time. Undefined if it needs none on this day. */
function refreshEntry(routineInRoom: RoutineInRoom): WantedEntry | undefined {
  // The hotel can set up the refresh under either condition.
  for (const condition of ['checkin', 'checkout'] as const) {
    const conditionCase = createCase(condition, routineInRoom)
    const refreshLabels = automaticLabels(conditionCase).filter(({ role }) => role === 'refresh')
    if (refreshLabels.length) return labelsOnlyEntry(conditionCase, refreshLabels)
  }
  return undefined
}

/** Whether an entry requires a cleaning. An arrival alone doesn't, unless its rule has credits or a checklist. */
function isCleaning({ isExtra, condition, checklistID, credits }: WantedEntry): boolean {
  if (isExtra) return false
  return condition !== 'checkin' || Boolean(checklistID || credits)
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
  const activeLabels = labels.filter(({ roomTypes }) => !roomTypes || roomTypes.includes(roomTypeID))
  const routineInRoom: RoutineInRoom = { routineID, day, room, guests, rules, labels: activeLabels }

  const conditions = conditionsOf(room, guests)
  // If no guest arrives, stays or leaves, the room can only need a refresh.
  const isRefresh = !conditions.length
  const possibleEntries = isRefresh
    ? [refreshEntry(routineInRoom)]
    : conditions.map(condition => {
        const conditionCase = createCase(condition, routineInRoom)
        return condition === 'stay' ? entryOfStay(conditionCase, room.isRequested) : entryWithoutStay(conditionCase)
      })
  const entries = possibleEntries.filter(entry => entry !== undefined)

  const isCleaned = entries.some(isCleaning)
  const hasLabels = entries.some(entry => entry.labels.length)
  const hasArrivalNotes = guests.checkin?.traces && entries.some(({ condition }) => condition === 'checkin')
  if (!isCleaned && !hasLabels && !hasArrivalNotes) return undefined

  const flags: WorkFlag[] = []
  if (!isCleaned) flags.push(isRefresh ? 'isRefresh' : 'miniWork')
  if (guests.checkin) flags.push('hasArrival')
  if (guests.checkout) flags.push('hasDeparture')
  return { flags, eta: guests.checkin?.eta ?? null, etd: guests.checkout?.etd ?? null, entries }
}
