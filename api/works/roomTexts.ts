import { conditionPhrase, type Phrase, type Wordings } from './statusTexts.ts'

export const housekeepingStatuses = [
  'dirty',
  'pickup',
  'clean',
  'inspected',
  'out_of_service',
  'out_of_order',
  'qv_state_unknown',
] as const
export type HousekeepingStatus = (typeof housekeepingStatuses)[number]

export type FrontOfficeStatus = 'vacant' | 'occupied' | 'out_of_service' | 'out_of_order' | 'fo_state_unknown'

export interface RoomStates {
  housekeepingStatus: HousekeepingStatus
  frontOfficeStatus: FrontOfficeStatus
  /** Words of the reservation system, with commas between them: "dnd", "occupied", "is_shared" ... */
  roomStatus: string
}

/** Those that somebody can give a room. */
export const givenStatuses = (inspects: boolean): HousekeepingStatus[] => [
  'dirty',
  'pickup',
  'clean',
  ...(inspects ? ['inspected' as const] : []),
  'out_of_service',
]

const words: Record<string, string> = {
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

interface House {
  wording?: Wordings
  inspects: boolean
}

const translated = (text: string): Phrase => ({ text, isFixed: false })

/** What one word of a room's state is called. */
export function roomWordPhrase(word: string, { wording, inspects }: House): Phrase | undefined {
  if (Object.hasOwn(conditions, word)) return conditionPhrase(conditions[word as keyof typeof conditions], wording)
  const known = word === 'inspected' && !inspects ? 'clean' : word
  return Object.hasOwn(words, known) ? translated(words[known]!) : undefined
}

/** Rooms where nobody sleeps tonight. */
export const closedState = (unit: Partial<RoomStates>) =>
  (['out_of_service', 'out_of_order'] as const).find(
    state => unit.housekeepingStatus === state || unit.frontOfficeStatus === state,
  )

/** What a room's state is called, in one or several phrases. */
export function roomStatusPhrases(unit: Partial<RoomStates>, house: House): Phrase[] {
  const { housekeepingStatus, frontOfficeStatus, roomStatus = '' } = unit
  if (!housekeepingStatus && !frontOfficeStatus) {
    return roomStatus.split(',').flatMap(word => roomWordPhrase(word.trim(), house) ?? [])
  }
  const closed = closedState(unit)
  if (closed) return [translated(words[closed]!)]
  const cleaning = housekeepingStatus === 'inspected' && !house.inspects ? 'clean' : housekeepingStatus
  const guest = frontOfficeStatus === 'vacant' ? 'Vacant' : frontOfficeStatus === 'occupied' ? 'Occupied' : undefined
  if (guest && cleaning === 'inspected') return [translated(`${guest}, clean & inspected`)]
  if (guest && (cleaning === 'dirty' || cleaning === 'pickup' || cleaning === 'clean')) {
    return [translated(`${guest} & ${cleaning}`)]
  }
  return [cleaning, frontOfficeStatus].flatMap(word => (word && roomWordPhrase(word, house)) || [])
}

/** Every text that comes out of this file, for whoever translates them. */
export const roomPhrases = [
  ...Object.values(words),
  ...['Vacant', 'Occupied'].flatMap(guest => [
    `${guest} & dirty`,
    `${guest} & pickup`,
    `${guest} & clean`,
    `${guest}, clean & inspected`,
  ]),
]
