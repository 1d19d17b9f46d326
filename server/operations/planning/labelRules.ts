import { dateOf, weekdayOf, type Day } from '../../../api/time/days.ts'
import { cleansNever, type LabelOptions, type LabelRole } from '../../../api/operations/works/labels.ts'
import type { Condition } from '../../../api/operations/works/rooms.ts'

/** Data about a room on one day, by which the rules add labels. */
export interface RoomDay {
  day: Day
  /** When the next guest arrives and the current one leaves, in minutes after midnight. */
  eta?: number
  etd?: number
  /** Arrival day of the guest who stays. */
  since?: Day
  /** The last day on which the room was used. */
  lastUse?: Day
  /** Labels that were set by the reservation system. */
  pmsLabelIDs: number[]
}

export interface LabelRule {
  ID: number
  role: LabelRole | null
  createrType: string | null
  options: LabelOptions
  /** The first day on which the label can apply. */
  firstDay?: Day
}

const weekdays = ['monday', 'tuesday', 'wednesday', 'thursday', 'friday', 'saturday', 'sunday']
const isOnWeekday = (days: string[] | undefined, day: Day) => Boolean(days?.includes(weekdays[weekdayOf(day) - 1]!))

const isWithin = (time: number | undefined, start = 0, end = 24 * 60) =>
  time !== undefined && time >= start && time <= end

/** Whether a label that is repeated every `step` months applies on this day. */
function isMonthly(day: Day, firstDay: Day, step: number): boolean {
  const date = dateOf(day)
  const firstDate = dateOf(firstDay)
  const months = (date.year - firstDate.year) * 12 + date.month - firstDate.month
  if (months % step !== 0) return false
  if (date.dayOfMonth === firstDate.dayOfMonth) return true
  // Shorter months use their last day instead of the 31st, for example.
  const isLastOfMonth = dateOf(day + 1).dayOfMonth === 1
  return isLastOfMonth && date.dayOfMonth < firstDate.dayOfMonth
}

function isRepeatDay({ options, firstDay = 0 }: LabelRule, { day, since }: RoomDay, condition: Condition): boolean {
  const step = Math.max(1, Number(options.repeatStep ?? 1))
  if (day < firstDay) return false
  switch (options.repeatType) {
    case 'stayDays':
      return condition === 'stay' && since !== undefined && (day - since) % step === 0
    case 'daily':
      return (day - firstDay) % step === 0
    case 'monthly':
      return isMonthly(day, firstDay, step)
    default:
      return false
  }
}

/** Whether the label is added to a room automatically on this day. */
export function appliesAutomatically(label: LabelRule, room: RoomDay, condition: Condition): boolean {
  const { ID, role, createrType, options } = label
  const { eta, etd } = room
  if (room.pmsLabelIDs.includes(ID)) return true
  if (createrType === 'apiCustomer') return false
  switch (role) {
    case 'earlyCheckin':
      return isWithin(eta, options.etaStart, options.etaEnd)
    case 'lateCheckout':
      return isWithin(etd, options.etdStart, options.etdEnd)
    case 'critical':
      // There is little time between the departure and the next arrival.
      return eta !== undefined && etd !== undefined && eta - etd <= Number(options.criticalTimeDiff ?? -Infinity)
    case 'refresh':
      return needsRefresh(options, room)
    case 'linenChange':
      return condition === 'checkout' || isRepeatDay(label, room, condition)
    // These labels are set by hand, or by `isCleaningDay()` below.
    case 'rush':
    case 'interval':
    case 'greenOption':
      return false
    case null:
      return isRepeatDay(label, room, condition)
  }
}

/** Whether the room is refreshed on this day: after each `refreshAfter` days without a guest. */
function needsRefresh({ refreshAfter }: LabelOptions, { day, lastUse }: RoomDay): boolean {
  if (!refreshAfter || lastUse === undefined) return false
  const vacantDays = day - lastUse
  return vacantDays > 0 && vacantDays % refreshAfter === 0
}

/**
 * Whether a stay is cleaned on this day, according to an interval label. Undefined if the label doesn't apply to the
 * stay.
 */
export function isCleaningDay({ options }: LabelRule, { day, since, pmsLabelIDs }: RoomDay): boolean | undefined {
  if (since === undefined || cleansNever(options)) return undefined
  if (options.isGreenOption && !options.activePMSLabels?.some(ID => pmsLabelIDs.includes(Number(ID)))) return undefined
  if (options.intervalApplyType !== 'cleaningDays') return isIntervalDay(options, since, day)
  const nights = day - since
  return isOnWeekday(options.cleaningDays, day) && nights > Number(options.skipCleaningStep ?? 0)
}

/**
 * Whether the room is cleaned on this day of a stay, if it is cleaned every `cleaningStep` days. A cleaning on a
 * weekday to skip moves to the next possible day, and the interval continues from there.
 */
function isIntervalDay({ cleaningStep = 2, skipWeekDays }: LabelOptions, since: Day, day: Day): boolean {
  let cleaningDay = since
  while (cleaningDay < day) {
    cleaningDay += Math.max(1, Number(cleaningStep))
    while (cleaningDay < day && isOnWeekday(skipWeekDays, cleaningDay)) cleaningDay++
  }
  return cleaningDay === day && !isOnWeekday(skipWeekDays, day)
}
