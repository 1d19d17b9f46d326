import type { Day } from '../../../api/time/days.ts'
import type { StayListState, StayProblem } from '../../../api/operations/works/pmsFields.ts'
import { foldWords } from '../../../api/texts/words.ts'
import type { ReadCell, ReadRow, ReadTable } from '../../core/paper/readSheet.ts'
import { inEachLanguage } from '../../core/texts.ts'
import { dayOf, type DateOrder } from '../../core/time/dayOf.ts'

/** Room and day of arrival tell one stay from the others. */
export interface ListedStay {
  unitID: number
  arrival: Day
  departure: Day
  /** In minutes after midnight. */
  eta: number
  etd: number
  /** 0 where nobody counts them. */
  adults: number
}

export interface StayList {
  stays: ListedStay[]
  /** Stays that may stand in a row that can't be read: nobody knows whether they have ended. */
  isUnclear: (stay: Pick<ListedStay, 'unitID' | 'arrival'>) => boolean
  /** Whether somebody has said when this guest comes. */
  isTimed: (stay: ListedStay) => boolean
  rows: StayListState['rows']
}

type Column = 'room' | 'arrival' | 'departure' | 'guests' | 'eta' | 'etd'

const headKey = (cell: ReadCell) => foldWords(String(cell)).join('')

/** A reservation system may speak another language than the hotel, and whoever writes the list another one again. */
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
    ].map(([name, column]) => [headKey(name), column]),
  )
let names: ReturnType<typeof readNames> | undefined

/** How people write the same thing. */
export const nameKey = (cell: ReadCell) => String(cell).toLowerCase().replace(/\s+/g, '')

const latestYear = 9999 * 366

const readDate = (cell: ReadCell, firstDay: Day, order: DateOrder) =>
  typeof cell === 'number' && cell < latestYear ? Math.floor(cell) + firstDay : dayOf(String(cell), order)

const minutesOfDay = 24 * 60

/** When guests come and leave who haven't said it. Who comes for a day stays until its end. */
const usual = { eta: 15 * 60, etd: 11 * 60, endOfDay: minutesOfDay - 1 }

/** "15:00", "3 pm", "15 Uhr". Midnight stands where nobody has said anything. */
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

/** Some lists have a row for each guest. Whoever comes for some hours may make room for somebody else on that day. */
const keyOf = ({ unitID, arrival, departure }: Pick<ListedStay, 'unitID' | 'arrival' | 'departure'>) =>
  `${unitID} ${arrival} ${departure > arrival}`

const minuteOf = ({ departure, etd }: Pick<ListedStay, 'departure' | 'etd'>) => departure * minutesOfDay + etd

function withUsualTimes(stay: ListedStay): ListedStay {
  const staysOverNight = stay.departure > stay.arrival
  // Whoever leaves at some hour of the day on which she comes is there before other guests are.
  const eta = staysOverNight || !stay.etd ? usual.eta : Math.min(usual.etd, stay.etd)
  const etd = staysOverNight ? usual.etd : usual.endOfDay
  return { ...stay, eta: stay.eta === Infinity ? eta : stay.eta, etd: stay.etd || etd }
}

/** Who sleeps in the hotel, comes or leaves. Of all columns only these are read. Nothing where no row names them. */
export function readStays(
  { rows, firstDay }: ReadTable,
  { rooms, order, today }: { rooms: Map<string, number>; order: DateOrder; today: Day },
): StayList | undefined {
  const known = (names ??= readNames())
  const headsOf = ({ cells }: ReadRow) => cells.map(cell => known.get(headKey(cell)))
  const at = rows.findIndex(row => {
    const heads = headsOf(row)
    return (['room', 'arrival', 'departure'] as const).every(column => heads.includes(column))
  })
  if (at < 0) return undefined
  const heads = headsOf(rows[at]!)
  /** Where nobody has said an hour, `eta` is infinite and `etd` 0. */
  const told = new Map<string, ListedStay>()
  const wrong: StayListState['rows'] = []
  const unclearRooms = new Set<number>()
  const unclearArrivals = new Set<Day | undefined>()

  function readRow({ line, cells, dates = [] }: ReadRow) {
    const cell = (column: Column) => cells[heads.indexOf(column)] ?? ''
    const isWrong = (problem: StayProblem) => void wrong.push({ line, problem })
    const name = nameKey(cell('room'))
    const unitID = dates.includes(heads.indexOf('room')) ? undefined : rooms.get(name)
    const arrival = readDate(cell('arrival'), firstDay, order)
    const departure = readDate(cell('departure'), firstDay, order)
    if (unitID === undefined) {
      const isNote = arrival === undefined && departure === undefined
      const hasNoRoomYet = !name && arrival !== undefined && arrival >= today
      if (isNote || hasNoRoomYet) return
      unclearArrivals.add(arrival)
      return isWrong('room')
    }
    if (arrival === undefined || departure === undefined || departure < arrival) {
      unclearRooms.add(unitID)
      return isWrong('dates')
    }
    const [eta, etd] = [readTime(cell('eta')), readTime(cell('etd'))]
    if (eta === undefined || etd === undefined) isWrong('time')
    const adults = Number(/\d+/.exec(String(cell('guests')))?.[0] ?? 0)
    const key = keyOf({ unitID, arrival, departure })
    const known = told.get(key)
    const own = { departure, etd: etd ?? 0 }
    told.set(key, {
      unitID,
      arrival,
      eta: Math.min(eta ?? Infinity, known?.eta ?? Infinity),
      // The room is theirs until the last one leaves.
      ...(known && minuteOf(known) > minuteOf(own) ? { departure: known.departure, etd: known.etd } : own),
      adults: adults + (known?.adults ?? 0),
    })
  }

  for (const row of rows.slice(at + 1)) readRow(row)
  return {
    stays: [...told.values()]
      .map(withUsualTimes)
      .filter(({ unitID, departure }) => !unclearRooms.has(unitID) && departure >= today),
    isUnclear: ({ unitID, arrival }) =>
      unclearRooms.has(unitID) || unclearArrivals.has(arrival) || unclearArrivals.has(undefined),
    isTimed: stay => told.get(keyOf(stay))!.eta < Infinity,
    rows: wrong,
  }
}
