import { dateOf, weekdayOf, type Day } from '../../../api/days.ts'
import type { LabelOptions, LabelRole } from '../../../api/works/labels.ts'
import type { Condition } from '../../../api/works/records.ts'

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
}

const weekdays = ['monday', 'tuesday', 'wednesday', 'thursday', 'friday', 'saturday', 'sunday']
const isIn = (days: string[] | undefined, day: Day) => Boolean(days?.includes(weekdays[weekdayOf(day) - 1]!))
const secondsOfDay = 86_400

const isWithin = (time: number | undefined, start = 0, end = 24 * 60) =>
  time !== undefined && time >= start && time <= end

function repeats({ repeatType, repeatStep = 1, repeatNextDate }: LabelOptions, { day, since }: RoomDay): boolean {
  const step = Math.max(1, Number(repeatStep))
  const first = Math.floor((repeatNextDate ?? 0) / secondsOfDay)
  if (repeatType === 'stayDays') return since !== undefined && day > since && (day - since) % step === 0
  if (day < first) return false
  if (repeatType === 'daily') return (day - first) % step === 0
  if (repeatType !== 'monthly') return false
  const [now, then] = [dateOf(day), dateOf(first)]
  const months = (now.year - then.year) * 12 + now.month - then.month
  const lastOfMonth = dateOf(day + 1).dayOfMonth === 1
  const isThatDay = now.dayOfMonth === then.dayOfMonth || (lastOfMonth && now.dayOfMonth < then.dayOfMonth)
  return isThatDay && months % step === 0
}

/** Whether a label comes to a room by itself on this day. */
export function comesByItself({ ID, role, createrType, options }: LabelRule, room: RoomDay, condition: Condition) {
  if (createrType === 'apiCustomer') return room.pmsLabelIDs.includes(ID)
  switch (role) {
    case 'earlyCheckin':
      return isWithin(room.eta, options.etaStart, options.etaEnd)
    case 'lateCheckout':
      return isWithin(room.etd, options.etdStart, options.etdEnd)
    case 'critical':
      return (
        room.eta !== undefined &&
        room.etd !== undefined &&
        options.criticalTimeDiff !== undefined &&
        room.eta - room.etd <= options.criticalTimeDiff
      )
    case 'refresh':
      return isLongEmpty(options, room)
    // Who leaves doesn't get fresh linen once more.
    case 'linenChange':
      return condition === 'stay' && repeats(options, room)
    case 'rush':
    case 'interval':
    case 'greenOption':
      return false
    case null:
      return repeats(options, room)
  }
}

/** A room that nobody used for some time is looked after, and again after as long. */
export function isLongEmpty({ refreshAfter }: LabelOptions, { day, lastUse }: RoomDay): boolean {
  if (!refreshAfter || lastUse === undefined) return false
  const empty = day - lastUse
  return empty > 0 && empty % refreshAfter === 0
}

export interface Interval {
  isCleaned: boolean
  /** Whether the label's own checklist is done all the same. */
  keepsChecklist: boolean
}

/** How a stay is cleaned for which an interval holds. Nothing where this label doesn't concern it. */
export function intervalOn({ options }: LabelRule, room: RoomDay): Interval | undefined {
  const { day, since, pmsLabelIDs } = room
  const { isGreenOption, activePMSLabels = [], activateChecklistOnSkippedDay } = options
  if (since === undefined || day <= since) return undefined
  if (isGreenOption && !activePMSLabels.some(ID => pmsLabelIDs.includes(Number(ID)))) return undefined
  const nights = day - since
  const isCleaned =
    options.intervalApplyType === 'cleaningDays'
      ? isIn(options.cleaningDays, day) && nights >= Number(options.skipCleaningStep ?? 0)
      : nights % Math.max(1, Number(options.cleaningStep ?? 2)) === 0 && !isIn(options.skipWeekDays, day)
  return { isCleaned, keepsChecklist: Boolean(activateChecklistOnSkippedDay) }
}
