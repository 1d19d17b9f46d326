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
 * Returns the columns by their names in all languages. The reservation system, or the author of the list, may use
 * another language than the hotel.
 */
function readColumnNames(): Map<string, Column> {
  const namesByLanguage = inEachLanguage(({ t }): [string, Column][] => [
    [t('Room', 'housekeeping'), 'room'],
    [t('Arrival', 'housekeeping'), 'arrival'],
    [t('Departure', 'housekeeping'), 'departure'],
    [t('Guests', 'housekeeping'), 'guests'],
    [t('Arrival time', 'housekeeping'), 'eta'],
    [t('Departure time', 'housekeeping'), 'etd'],
  ])
  const otherNames: [string, Column][] = [
    ['Arrives at', 'eta'],
    ['Leaves at', 'etd'],
  ]
  return new Map([...namesByLanguage.flat(), ...otherNames].map(([name, column]) => [columnKey(name), column]))
}
let cachedNames: ReturnType<typeof readColumnNames> | undefined

/**
 * Converts a name in the list of stays for comparison. Case and spaces are ignored, since they differ from list to
 * list.
 */
export const nameKey = (cell: ReadCell) => String(cell).toLowerCase().replace(/\s+/g, '')

/** The largest number of days that a date cell can contain: the year 9999. */
const maxDays = 9999 * 366

/** Reads a date cell, which contains the days since `firstDay`, or a date that was typed as text. */
function readDate(cell: ReadCell, firstDay: Day, order: DateOrder): Day | undefined {
  if (typeof cell === 'number' && cell < maxDays) return Math.floor(cell) + firstDay
  return parseTypedDate(String(cell), order)
}

const minutesOfDay = 24 * 60

/** Default times, in minutes after midnight. A guest who only comes for the day stays until its end. */
const defaultTimes = { eta: 15 * 60, etd: 11 * 60, endOfDay: minutesOfDay - 1 }

/**
 * Reads "15:00", "3 pm" and "15 Uhr". Returns undefined if it can't be read, and null if it is empty or midnight, which
 * systems write when no time is known.
 */
function readTime(cell: ReadCell): number | null | undefined {
  // The decimals of a date cell are its time: 0.5 is noon.
  if (typeof cell === 'number' && cell % 1) return Math.round((cell % 1) * minutesOfDay) || null
  const text = String(cell).trim()
  if (!text) return null
  const match = /^(?:.*\s)?(\d{1,2})(?:[:.h]?(\d\d))?(?::\d\d)?\s*(am|pm|uhr|h)?$/i.exec(text)
  if (!match) return undefined

  const [, hours, minutes = 0, suffix = ''] = match
  let hour = Number(hours)
  // "12 am" is midnight, and "12 pm" is noon.
  if (/^[ap]m$/i.test(suffix)) hour %= 12
  if (/^pm$/i.test(suffix)) hour += 12
  const time = hour * 60 + Number(minutes)
  return time < minutesOfDay ? time || null : undefined
}

/**
 * Key of a stay. Some lists have one row for each guest in a room, which belong to the same stay. A guest who stays
 * only for some hours has a separate stay from the one who comes for the night.
 */
const keyOf = ({ unitID, arrival, departure }: Pick<ListedStay, 'unitID' | 'arrival' | 'departure'>) =>
  `${unitID} ${arrival} ${departure > arrival}`

/**
 * Combines two rows of the same stay: each guest in a room can have their own. The room is in use from the first
 * arrival until the last guest leaves.
 */
function combineRows(first: ListedStay, second: ListedStay): ListedStay {
  const departureMinute = ({ departure, etd }: ListedStay) => departure * minutesOfDay + etd
  const lastToLeave = departureMinute(first) > departureMinute(second) ? first : second
  return {
    ...second,
    eta: Math.min(first.eta, second.eta),
    departure: lastToLeave.departure,
    etd: lastToLeave.etd,
    adults: first.adults + second.adults,
  }
}

function withDefaultTimes(stay: ListedStay): ListedStay {
  const staysOverNight = stay.departure > stay.arrival
  // Guests who leave on the day of arrival come earlier than the others, so they have an earlier default time.
  const defaultEta = staysOverNight || !stay.etd ? defaultTimes.eta : Math.min(defaultTimes.etd, stay.etd)
  const defaultEtd = staysOverNight ? defaultTimes.etd : defaultTimes.endOfDay
  return { ...stay, eta: stay.eta === Infinity ? defaultEta : stay.eta, etd: stay.etd || defaultEtd }
}

/** Finds the row with the names of the required columns. Returns its index, and the columns in their order. */
function findHead(rows: ReadRow[]): { headIndex: number; columns: (Column | undefined)[] } | undefined {
  const columnNames = (cachedNames ??= readColumnNames())
  for (const [headIndex, { cells }] of rows.entries()) {
    const columns = cells.map(cell => columnNames.get(columnKey(cell)))
    const hasRequired = (['room', 'arrival', 'departure'] as const).every(column => columns.includes(column))
    if (hasRequired) return { headIndex, columns }
  }
  return undefined
}

/**
 * Reads from the list the stays that haven't ended. Returns undefined if no row contains the names of the required
 * columns. All other columns are ignored.
 */
export function readStays(
  { rows, firstDay }: ReadTable,
  { rooms, order, today }: { rooms: Map<string, number>; order: DateOrder; today: Day },
): StayList | undefined {
  const head = findHead(rows)
  if (!head) return undefined
  const { headIndex, columns } = head
  /**
   * The stays in the list, by key. An unknown arrival time (`eta`) is infinite and an unknown departure time (`etd`) is
   * 0 until `withDefaultTimes()` fills in the defaults.
   */
  const staysByKey = new Map<string, ListedStay>()
  const invalidRows: StayListState['rows'] = []
  const unclearRooms = new Set<number>()
  const unclearArrivals = new Set<Day | undefined>()

  for (const { line, cells, dates = [] } of rows.slice(headIndex + 1)) {
    const cellOf = (column: Column) => cells[columns.indexOf(column)] ?? ''
    const addProblem = (problem: StayProblem) => invalidRows.push({ line, problem })
    const roomName = nameKey(cellOf('room'))
    // Spreadsheet programs turn some room names, such as "1-2", into dates.
    const isRoomDate = dates.includes(columns.indexOf('room'))
    const unitID = isRoomDate ? undefined : rooms.get(roomName)
    const arrival = readDate(cellOf('arrival'), firstDay, order)
    const departure = readDate(cellOf('departure'), firstDay, order)

    if (unitID === undefined) {
      const isNote = arrival === undefined && departure === undefined
      const hasNoRoomYet = !roomName && arrival !== undefined && arrival >= today
      if (isNote || hasNoRoomYet) continue
      unclearArrivals.add(arrival)
      addProblem('room')
      continue
    }
    if (arrival === undefined || departure === undefined || departure < arrival) {
      unclearRooms.add(unitID)
      addProblem('dates')
      continue
    }

    const eta = readTime(cellOf('eta'))
    const etd = readTime(cellOf('etd'))
    if (eta === undefined || etd === undefined) addProblem('time')
    const adults = Number(/\d+/.exec(String(cellOf('guests')))?.[0] ?? 0)
    const stay = { unitID, arrival, departure, eta: eta ?? Infinity, etd: etd ?? 0, adults }
    const key = keyOf(stay)
    const previousRow = staysByKey.get(key)
    staysByKey.set(key, previousRow ? combineRows(previousRow, stay) : stay)
  }

  const stays = [...staysByKey.values()].map(withDefaultTimes)
  return {
    stays: stays.filter(({ unitID, departure }) => !unclearRooms.has(unitID) && departure >= today),
    isUnclear: ({ unitID, arrival }) =>
      unclearRooms.has(unitID) || unclearArrivals.has(arrival) || unclearArrivals.has(undefined),
    hasArrivalTime: stay => staysByKey.get(keyOf(stay))!.eta < Infinity,
    rows: invalidRows,
  }
}
