/*
 * Turns the status of a room into short texts that are ready for translation. A room with a
 * housekeeping or front office status gets one closed, combined or separate wording from those
 * two; otherwise the comma-separated words of `roomStatus` are looked up one by one. Arrivals,
 * departures and stays go through `conditionPhrase`, so that the hotel's own wording applies to
 * them. The combined texts are built at run time, so `roomPhrases` has to spell out the same
 * combinations for the catalogs.
 */
import { closedReason, type RoomStates } from '../../roomStates.ts'
import type { Wordings } from './settings.ts'
import { conditionPhrase, type Phrase } from './statusTexts.ts'

const statusTexts: Record<string, string> = {
  clean: 'Clean',
  dirty: 'Dirty',
  pickup: 'Pickup',
  inspected: 'Inspected',
  out_of_service: 'Out of service',
  out_of_order: 'Out of order',
  vacant: 'Vacant',
  occupied: 'Occupied',
  has_dayuse: 'Day use',
  is_shared: 'Shared',
}
const conditions = { has_arrival: 'checkin', has_departure: 'checkout', has_stayover: 'stay' } as const

interface WordingOptions {
  wording?: Wordings
  inspects: boolean
}

const translated = (text: string): Phrase => ({ text, isFixed: false })

/** Returns the text for one flag of a room's status. */
export function roomWordPhrase(word: string, { wording, inspects }: WordingOptions): Phrase | undefined {
  // `Object.hasOwn` keeps inherited names such as "constructor" from counting as a known word.
  if (Object.hasOwn(conditions, word)) return conditionPhrase(conditions[word as keyof typeof conditions], wording)
  // If the hotel doesn't inspect rooms, "inspected" only means that the room is clean.
  const status = word === 'inspected' && !inspects ? 'clean' : word
  return Object.hasOwn(statusTexts, status) ? translated(statusTexts[status]!) : undefined
}

/** Returns the texts for a room's status. */
export function roomStatusPhrases(unit: Partial<RoomStates>, config: WordingOptions): Phrase[] {
  const { housekeepingStatus, frontOfficeStatus, roomStatus = '' } = unit
  if (!housekeepingStatus && !frontOfficeStatus) {
    // Words without a text are dropped: "occupied,dnd,is_shared" gives "Occupied" and "Shared". An
    // empty `roomStatus` gives an empty list.
    const phrases = roomStatus.split(',').map(word => roomWordPhrase(word.trim(), config))
    return phrases.filter(phrase => phrase !== undefined)
  }
  const closed = closedReason(unit)
  // A closed room shows only the reason, whatever its cleaning status is.
  if (closed) return [translated(statusTexts[closed]!)]

  const cleaning = housekeepingStatus === 'inspected' && !config.inspects ? 'clean' : housekeepingStatus
  if (frontOfficeStatus === 'vacant' || frontOfficeStatus === 'occupied') {
    const occupancy = frontOfficeStatus === 'vacant' ? 'Vacant' : 'Occupied'
    if (cleaning === 'inspected') return [translated(`${occupancy}, clean & inspected`)]
    if (cleaning === 'dirty' || cleaning === 'pickup' || cleaning === 'clean') {
      // Gives "Vacant & clean", for example. A new combination also needs an entry in
      // `roomPhrases`.
      return [translated(`${occupancy} & ${cleaning}`)]
    }
  }
  // Reached if one status is missing or the pair has no combined text; "dirty" alone gives
  // "Dirty".
  return [cleaning, frontOfficeStatus]
    .map(word => (word ? roomWordPhrase(word, config) : undefined))
    .filter(phrase => phrase !== undefined)
}

/** All texts of this file, for the translation catalogs. */
export const roomPhrases = [
  ...Object.values(statusTexts),
  ...['Vacant', 'Occupied'].flatMap(guest => [
    `${guest} & dirty`,
    `${guest} & pickup`,
    `${guest} & clean`,
    `${guest}, clean & inspected`,
  ]),
]
