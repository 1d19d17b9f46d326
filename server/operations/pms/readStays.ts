import type { Day } from '../../../api/time/days.ts'
import type { StayListState, StayProblem } from '../../../api/operations/works/pmsFields.ts'
import { foldWords } from '../../../api/texts/words.ts'
import type { ReadCell, ReadRow, ReadTable } from '../../core/documents/readSheet.ts'
import { inEachLanguage } from '../../core/texts.ts'
import { parseTypedDate, type DateOrder } from '../../core/time/parseTypedDate.ts'

/** A stay in the imported list. Room and arrival day identify it. */
export interface ListedStay {
  unitID: number
  arrival: Day
  departure: Day
  /** Expected arrival, in minutes after midnight. */
  eta: number
  etd: number
  /** Number of adults, or 0 if the list doesn't contain it. */
  adults: number
}

export interface StayList {
  stays: ListedStay[]
  /** Whether a row that can't be read may belong to this stay. If so, it is unknown whether the stay has ended. */
  isUnclear: (stay: Pick<ListedStay, 'unitID' | 'arrival'>) => boolean
  /** Whether the list contains the guest's arrival time. */
  hasArrivalTime: (stay: ListedStay) => boolean
  rows: StayListState['rows']
}

type Column = 'room' | 'arrival' | 'departure' | 'guests' | 'eta' | 'etd'

const columnKey = (cell: ReadCell) => foldWords(String(cell)).join('')

/**
 * Returns the column names in all languages. The reservation system, or the author of the list, may use another
 * language than the hotel.
 */
const readNames = () =>
  new Map(
    [
      ...inEachLanguage(({ t }): [string, Column][] => [
        [t('Room', 'housekeeping'), 'room'],
        [t('Arrival', 'housekeeping'), 'arrival'],
        [t('Departure', 'housekeeping'), 'departure'],
        [t('Guests', 'housekeeping'), 'guests'],
        [t('Arrival time', 'housekeeping'), 'eta'],
        [t('Departure time', 'housekeeping'), 'etd'],
      ]).flat(),
      ['Arrives at', 'eta'] as const,
      ['Leaves at', 'etd'] as const,
    ].map(([name, column]) => [columnKey(name), column]),
  )
let cachedNames: ReturnType<typeof readNames> | undefined

/**
 * Converts a name in the list of stays for comparison. Case and spaces are ignored, since they differ from list to
 * list.
 */
export const nameKey = (cell: ReadCell) => String(cell).toLowerCase().replace(/\s+/g, '')

const latestYear = 9999 * 366

const readDate = (cell: ReadCell, firstDay: Day, order: DateOrder) =>
  typeof cell === 'number' && cell < latestYear ? Math.floor(cell) + firstDay : parseTypedDate(String(cell), order)

const minutesOfDay = 24 * 60

/** Default times, in minutes after midnight. A guest who only comes for the day stays until its end. */
const defaultTimes = { eta: 15 * 60, etd: 11 * 60, endOfDay: minutesOfDay - 1 }

/**
 * Reads "15:00", "3 pm" and "15 Uhr". Returns undefined if it can't be read, and null if it is empty or midnight, which
 * systems write when no time is known.
 */
function readTime(cell: ReadCell): number | null | undefined {
  if (typeof cell === 'number' && cell % 1) return Math.round((cell % 1) * minutesOfDay) || null
  const text = String(cell).trim()
  if (!text) return null
  const found = /^(?:.*\s)?(\d{1,2})(?:[:.h]?(\d\d))?(?::\d\d)?\s*(am|pm|uhr|h)?$/i.exec(text)
  if (!found) return undefined
  const [, hours, minutes = 0, half = ''] = found
  const isHalf = /m$/i.test(half)
  const time = ((isHalf ? Number(hours) % 12 : Number(hours)) + (/^p/i.test(half) ? 12 : 0)) * 60 + Number(minutes)
  return time < minutesOfDay ? time || null : undefined
}

/**
 * Key of a stay. Some lists have one row for each guest in a room, which belong to the same stay. A guest who stays
 * only for some hours has a separate stay from the one who comes for the night.
 */
const keyOf = ({ unitID, arrival, departure }: Pick<ListedStay, 'unitID' | 'arrival' | 'departure'>) =>
  `${unitID} ${arrival} ${departure > arrival}`

const minuteOf = ({ departure, etd }: Pick<ListedStay, 'departure' | 'etd'>) => departure * minutesOfDay + etd

function withDefaultTimes(stay: ListedStay): ListedStay {
  const staysOverNight = stay.departure > stay.arrival
  // Guests who leave on the day of arrival come earlier than the others, so they have an earlier default time.
  const eta = staysOverNight || !stay.etd ? defaultTimes.eta : Math.min(defaultTimes.etd, stay.etd)
  const etd = staysOverNight ? defaultTimes.etd : defaultTimes.endOfDay
  return { ...stay, eta: stay.eta === Infinity ? eta : stay.eta, etd: stay.etd || etd }
}

/**
 * Reads from the list the stays that haven't ended. Returns undefined if no row contains the names of the required
 * columns. All other columns are ignored.
 */
export function readStays(
  { rows, firstDay }: ReadTable,
  { rooms, order, today }: { rooms: Map<string, number>; order: DateOrder; today: Day },
): StayList | undefined {
  const columnNames = (cachedNames ??= readNames())
  const headsOf = ({ cells }: ReadRow) => cells.map(cell => columnNames.get(columnKey(cell)))
  const at = rows.findIndex(row => {
    const heads = headsOf(row)
    return (['room', 'arrival', 'departure'] as const).every(column => heads.includes(column))
  })
  if (at < 0) return undefined
  const heads = headsOf(rows[at]!)
  /**
   * The stays in the list, by key. An unknown arrival time (`eta`) is infinite and an unknown departure time (`etd`) is
   * 0 until `withDefaultTimes()` fills in the defaults.
   */
  const staysByKey = new Map<string, ListedStay>()
  const invalidRows: StayListState['rows'] = []
  const unclearRooms = new Set<number>()
  const unclearArrivals = new Set<Day | undefined>()

  function readRow({ line, cells, dates = [] }: ReadRow) {
    const cell = (column: Column) => cells[heads.indexOf(column)] ?? ''
    const addProblem = (problem: StayProblem) => void invalidRows.push({ line, problem })
    const name = nameKey(cell('room'))
    const unitID = dates.includes(heads.indexOf('room')) ? undefined : rooms.get(name)
    const arrival = readDate(cell('arrival'), firstDay, order)
    const departure = readDate(cell('departure'), firstDay, order)
    if (unitID === undefined) {
      const isNote = arrival === undefined && departure === undefined
      const hasNoRoomYet = !name && arrival !== undefined && arrival >= today
      if (isNote || hasNoRoomYet) return
      unclearArrivals.add(arrival)
      return addProblem('room')
    }
    if (arrival === undefined || departure === undefined || departure < arrival) {
      unclearRooms.add(unitID)
      return addProblem('dates')
    }
    const [eta, etd] = [readTime(cell('eta')), readTime(cell('etd'))]
    if (eta === undefined || etd === undefined) addProblem('time')
    const adults = Number(/\d+/.exec(String(cell('guests')))?.[0] ?? 0)
    const key = keyOf({ unitID, arrival, departure })
    const previous = staysByKey.get(key)
    const rowDeparture = { departure, etd: etd ?? 0 }
    staysByKey.set(key, {
      unitID,
      arrival,
      eta: Math.min(eta ?? Infinity, previous?.eta ?? Infinity),
      // Several rows may belong to the same stay. The room is in use until the last guest leaves.
      ...(previous && minuteOf(previous) > minuteOf(rowDeparture)
        ? { departure: previous.departure, etd: previous.etd }
        : rowDeparture),
      adults: adults + (previous?.adults ?? 0),
    })
  }

  for (const row of rows.slice(at + 1)) readRow(row)
  return {
    stays: [...staysByKey.values()]
      .map(withDefaultTimes)
      .filter(({ unitID, departure }) => !unclearRooms.has(unitID) && departure >= today),
    isUnclear: ({ unitID, arrival }) =>
      unclearRooms.has(unitID) || unclearArrivals.has(arrival) || unclearArrivals.has(undefined),
    hasArrivalTime: stay => staysByKey.get(keyOf(stay))!.eta < Infinity,
    rows: invalidRows,
  }
}
