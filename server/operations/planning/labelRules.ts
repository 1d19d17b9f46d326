import { dateOf, weekdayOf, type Day } from '../../../api/time/days.ts'
import { cleansNever, type LabelOptions, type LabelRole } from '../../../api/operations/works/labels.ts'
import type { Condition } from '../../../api/operations/works/rooms.ts'

/** What is known of a room on one day. */
export interface RoomDay {
  day: Day
  /** When the next guest comes and the present one leaves, in minutes after midnight. */
  eta?: number
  etd?: number
  /** The day on which the guest who stays came. */
  since?: Day
  /** The day on which somebody was here last. */
  lastUse?: Day
  /** The labels that stand for what the reservation system says. */
  pmsLabelIDs: number[]
}

export interface LabelRule {
  ID: number
  role: LabelRole | null
  createrType: string | null
  options: LabelOptions
  /** From when on it repeats. */
  begins?: Day
}

const weekdays = ['monday', 'tuesday', 'wednesday', 'thursday', 'friday', 'saturday', 'sunday']
const isIn = (days: string[] | undefined, day: Day) => Boolean(days?.includes(weekdays[weekdayOf(day) - 1]!))

const isWithin = (time: number | undefined, start = 0, end = 24 * 60) =>
  time !== undefined && time >= start && time <= end

function isMonthly(day: Day, first: Day, step: number): boolean {
  const [now, then] = [dateOf(day), dateOf(first)]
  const months = (now.year - then.year) * 12 + now.month - then.month
  const isLastOfMonth = dateOf(day + 1).dayOfMonth === 1
  const isThatDay = now.dayOfMonth === then.dayOfMonth || (isLastOfMonth && now.dayOfMonth < then.dayOfMonth)
  return isThatDay && months % step === 0
}

function repeats({ options, begins = 0 }: LabelRule, { day, since }: RoomDay, condition: Condition): boolean {
  const step = Math.max(1, Number(options.repeatStep ?? 1))
  if (day < begins) return false
  switch (options.repeatType) {
    case 'stayDays':
      return condition === 'stay' && since !== undefined && (day - since) % step === 0
    case 'daily':
      return (day - begins) % step === 0
    case 'monthly':
      return isMonthly(day, begins, step)
    default:
      return false
  }
}

/** Whether a label comes to a room by itself on this day. */
export function comesByItself(label: LabelRule, room: RoomDay, condition: Condition): boolean {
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
      return eta !== undefined && etd !== undefined && eta - etd <= Number(options.criticalTimeDiff ?? -Infinity)
    case 'refresh':
      return isLongEmpty(options, room)
    case 'linenChange':
      return condition === 'checkout' || repeats(label, room, condition)
    // By hand, or with the rule of its own below.
    case 'rush':
    case 'interval':
    case 'greenOption':
      return false
    case null:
      return repeats(label, room, condition)
  }
}

/** A room that nobody used for some time is looked after, and again after as long. */
function isLongEmpty({ refreshAfter }: LabelOptions, { day, lastUse }: RoomDay): boolean {
  if (!refreshAfter || lastUse === undefined) return false
  const empty = day - lastUse
  return empty > 0 && empty % refreshAfter === 0
}

/** Whether a stay is cleaned for which an interval holds. Nothing where this label doesn't concern it. */
export function isCleaningDay({ options }: LabelRule, { day, since, pmsLabelIDs }: RoomDay): boolean | undefined {
  if (since === undefined || cleansNever(options)) return undefined
  if (options.isGreenOption && !options.activePMSLabels?.some(ID => pmsLabelIDs.includes(Number(ID)))) return undefined
  const nights = day - since
  return options.intervalApplyType === 'cleaningDays'
    ? isIn(options.cleaningDays, day) && nights > Number(options.skipCleaningStep ?? 0)
    : isTurn(options, since, day)
}

/** A turn that falls on a day without cleaning comes on the next one with it, and the next turn counts from there. */
function isTurn({ cleaningStep = 2, skipWeekDays }: LabelOptions, since: Day, day: Day): boolean {
  let turn = since
  while (turn < day) {
    turn += Math.max(1, Number(cleaningStep))
    while (turn < day && isIn(skipWeekDays, turn)) turn++
  }
  return turn === day && !isIn(skipWeekDays, day)
}
