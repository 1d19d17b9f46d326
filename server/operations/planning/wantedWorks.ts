import type { Id } from '../../../api/common.ts'
import type { Day } from '../../../api/time/days.ts'
import type { HousekeepingLabel } from '../../../api/operations/works/labels.ts'
import type { WorkFlag } from '../../../api/operations/works/records.ts'
import type { Condition } from '../../../api/operations/works/rooms.ts'
import { comesByItself, isCleaningDay, type LabelRule, type RoomDay } from './labelRules.ts'

export interface PlannedStay {
  arrival: Day
  departure: Day
  eta: number | null
  etd: number | null
  pmsLabelIDs: number[]
  /** What the front desk has left for whoever prepares the room. */
  traces?: string
}

export interface PlannedRoom {
  ID: number
  roomType: 'room' | 'commonArea'
  /** Nobody has cleaned it since it was used last. */
  isDirty: boolean
  /** Somebody wants it to be cleaned, whatever the rules say of the day. */
  isAskedFor?: boolean
  lastUse?: Day
  stays: PlannedStay[]
}

/** What a routine does in a room type in one case. */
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
  /** None for all. */
  roomTypes: number[] | null
}

export interface WantedLabel {
  labelID: number
  checklistID: number | null
  credits: number
}

export interface WantedEntry extends Rule {
  labels: WantedLabel[]
  /** Nobody cleans or inspects the room: somebody comes for the labels alone. */
  isExtra?: true
}

export interface WantedWork {
  flags: WorkFlag[]
  eta: number | null
  etd: number | null
  entries: WantedEntry[]
}

/** Who is concerned in each case. */
type Guests = Partial<Record<Condition, PlannedStay>>

/** Of those who share a room, whoever is there longest. Who only comes on that day has it after them. */
const lastToLeave = (stays: PlannedStay[], day: Day) =>
  stays
    .filter(({ departure }) => departure === day)
    .sort((a, b) => Number(a.arrival === day) - Number(b.arrival === day) || (b.etd ?? 0) - (a.etd ?? 0))[0]

const guestsOn = ({ stays }: PlannedRoom, day: Day): Guests => ({
  stay: stays.find(({ arrival, departure }) => arrival < day && departure > day),
  checkout: lastToLeave(stays, day),
  checkin: stays.find(({ arrival, departure }) => arrival === day && departure > day),
})

/** Who stays or leaves comes before who arrives. */
function casesOf({ roomType, isDirty, isAskedFor }: PlannedRoom, { stay, checkout, checkin }: Guests): Condition[] {
  if (roomType === 'commonArea') return ['commonArea']
  const cases: Condition[] = []
  // Who came today into a room that was ready is there when somebody wants it to be cleaned again.
  if (stay || (isAskedFor && !isDirty && !checkout)) cases.push('stay')
  // What was left undone after a guest is still to be done.
  if (checkout || (isDirty && !stay)) cases.push('checkout')
  if (checkin) cases.push('checkin')
  return cases
}

/** One case of a routine in a room: its rule, and the labels that may have a say in it. */
interface Case {
  rule: Rule
  room: RoomDay
  labels: PlannedLabel[]
  wanted: (label: PlannedLabel) => WantedLabel
}

const usual = ({ rule, wanted }: Case, labels: PlannedLabel[]): WantedEntry => ({ ...rule, labels: labels.map(wanted) })

const forLabelsAlone = ({ rule, wanted }: Case, labels: PlannedLabel[]): WantedEntry[] =>
  labels.length ? [{ ...rule, credits: 0, checklistID: null, labels: labels.map(wanted), isExtra: true }] : []

const comingTo = ({ rule, room, labels }: Case) => labels.filter(label => comesByItself(label, room, rule.condition))

/** Not every stay is cleaned every day. What guests have chosen for themselves holds over the rule for all. */
function entryOfStay(stay: Case, isAskedFor = false): WantedEntry[] {
  const own = comingTo(stay)
  const intervals = stay.labels
    .filter(({ role }) => role === 'interval')
    .map(label => ({ label, isCleaned: isCleaningDay(label, stay.room) }))
    .filter(({ isCleaned }) => isCleaned !== undefined)
  const interval = intervals.find(({ label }) => label.options.isGreenOption) ?? intervals[0]
  if (!interval || isAskedFor) return [usual(stay, own)]

  const { cleaningDayLabels, allowedLabels, activateChecklistOnSkippedDay } = interval.label.options
  const isAmong =
    (IDs: Id[] = []) =>
    ({ ID }: PlannedLabel) =>
      IDs.some(one => Number(one) === ID)
  if (interval.isCleaned) {
    const more = stay.labels.filter(isAmong(cleaningDayLabels))
    return [usual(stay, [...new Set([...own, interval.label, ...more])])]
  }
  const keepsList = activateChecklistOnSkippedDay && stay.wanted(interval.label).checklistID
  return forLabelsAlone(stay, [...own.filter(isAmong(allowedLabels)), ...(keepsList ? [interval.label] : [])])
}

/** What one routine has to do in a room on a day; nothing where it has nothing to do. */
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
  const here = labels.filter(({ roomTypes }) => !roomTypes || roomTypes.includes(roomTypeID))

  function caseOf(condition: Condition): Case {
    const settingOf = ({ activeRoutines }: PlannedLabel) => activeRoutines[routineID]?.[condition]
    return {
      // Labels may bring somebody where there is nothing else to do.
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
      labels: here.filter(settingOf),
      wanted: label => ({
        labelID: label.ID,
        checklistID: Number(settingOf(label)?.checklistID ?? 0) || label.checklistID,
        credits: settingOf(label)?.credits ?? label.defaultCredits,
      }),
    }
  }

  const cases = casesOf(room, guests)
  const entries = cases.flatMap(condition => {
    const one = caseOf(condition)
    if (condition === 'stay') return entryOfStay(one, room.isAskedFor)
    return one.rule.settingID === null ? forLabelsAlone(one, comingTo(one)) : [usual(one, comingTo(one))]
  })
  // Nobody was there for a long time, and nobody comes.
  const isRefresh = !cases.length
  if (isRefresh) {
    const looks = (['checkin', 'checkout'] as const).map(condition => {
      const one = caseOf(condition)
      return forLabelsAlone(
        one,
        comingTo(one).filter(({ role }) => role === 'refresh'),
      )
    })
    entries.push(...(looks.find(({ length }) => length) ?? []))
  }

  // A room that is ready needs nobody just because a guest comes, unless there is more to do for her.
  const isCleaned = entries.some(
    ({ isExtra, condition, checklistID, credits }) => !isExtra && (condition !== 'checkin' || checklistID || credits),
  )
  const isToPrepare = entries.some(one => one.labels.length || (one.condition === 'checkin' && guests.checkin?.traces))
  if (!isCleaned && !isToPrepare) return undefined
  const flags: WorkFlag[] = []
  if (!isCleaned) flags.push(isRefresh ? 'isRefresh' : 'miniWork')
  if (guests.checkin) flags.push('hasArrival')
  if (guests.checkout) flags.push('hasDeparture')
  return { flags, eta, etd, entries }
}
