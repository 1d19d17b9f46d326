import type { Day } from '../../../api/time/days.ts'
import { runNextStep } from '../../core/concurrency/backgroundLoop.ts'
import type { Database } from '../../core/data/database.ts'
import { defaultLanguage } from '../../../api/texts/catalogIDs.ts'
import { toUnixTime } from '../../core/time/localTime.ts'
import { secondsPerMinute } from '../../core/time/time.ts'
import { recordArrival, moveDueGuests } from '../../operations/pms/guests.ts'
import { pmsConnections } from '../../operations/pms/pmsConnectors.ts'
import { invalidatePlans, todayIn } from '../../operations/works/days.ts'
import { createRandom, type Random } from '../random.ts'
import { generateStays, type DemoStay } from './generateStays.ts'
import { english, german, type RoomWords } from './roomTexts.ts'

const daysAhead = 15

const houseOf = (db: Database, quorlID: number) =>
  db.get<{ language: string; timezone: string }>('SELECT language, timezone FROM quorls WHERE ID = ?', quorlID)!

/** Adds the stays of the next days. The first call also checks in the guests who have already arrived. */
export function bookStays(db: Database, quorlID: number, today: Day) {
  const { language, timezone } = houseOf(db, quorlID)
  const words = language === defaultLanguage ? english : german
  const rooms = db.all<{ ID: number; name: string; last: Day | null }>(
    `SELECT ID, name, (SELECT max(departure) FROM stays WHERE unitID = workUnits.ID) AS last FROM workUnits
     WHERE quorlID = ? AND type = 'location' AND roomType = 'room' AND housekeepingStatus != 'out_of_order'`,
    quorlID,
  )
  for (const { ID: unitID, name, last: lastDeparture } of rooms) {
    const isFirstCall = lastDeparture === null
    // These guests are mentioned in the entries of the demo.
    const storyStays = isFirstCall ? storyStaysIn(words, name, today) : []
    const firstFreeDay = storyStays.at(-1)?.departure ?? lastDeparture ?? -Infinity
    const generatedStays = generateStays(Number(name), today, today + daysAhead)
    const possibleStays = generatedStays.filter(({ arrival }) => arrival >= firstFreeDay)
    for (const stay of [...storyStays, ...possibleStays]) {
      const random = createRandom(unitID * 7 + stay.arrival)
      const request = randomRequest(words, stay, random)
      const ID = db.insert('stays', {
        unitID,
        ...stay,
        traces: random.once(11) ? random.pick(words.traces) : '',
        guestNotes: random.once(9) ? random.pick(words.guestNotes) : '',
        fields: JSON.stringify(request ? { [words.pms.request]: request } : {}),
      })
      if (isFirstCall && stay.arrival < today) {
        const time = toUnixTime({ day: stay.arrival, seconds: stay.eta * secondsPerMinute }, timezone)
        recordArrival(db, { ID, unitID }, time)
      }
    }
    if (!isFirstCall) continue
    db.run(
      `UPDATE workUnits SET lastUse = ?2 - 2, housekeepingStatus = iif(frontOfficeStatus = 'occupied', 'dirty', 'inspected'),
         frontOfficeStatus = iif(frontOfficeStatus = 'occupied', 'occupied', 'vacant') WHERE ID = ?1`,
      unitID,
      today,
    )
  }
  invalidatePlans(db, quorlID)
}

const storyStaysIn = (words: RoomWords, room: string, today: Day): DemoStay[] =>
  (words.story.guests[room] ?? []).map(stay => ({
    ...stay,
    arrival: today + stay.arrival,
    departure: today + stay.departure,
  }))

/** Returns what the guests want, by the name of the label. The first label is for guests with a baby. */
function randomRequest(words: RoomWords, stay: DemoStay, random: Random): string | undefined {
  if (stay.babies) return words.labels[0]!.name
  if (!random.once(9)) return undefined
  return random.pick(words.labels.filter(label => label.isPms)).name
}

/** Simulates new reservations, as soon as the last days ahead have none. */
function bookAhead(db: Database, quorlID: number) {
  const today = todayIn(db, quorlID)
  const isBooked = db.get(
    'SELECT 1 FROM stays CROSS JOIN workUnits ON workUnits.ID = unitID WHERE arrival >= ? AND quorlID = ?',
    today + daysAhead - 4,
    quorlID,
  )
  if (!isBooked) bookStays(db, quorlID, today)
}

/** Replaces the reservation systems by a simulated one, whose guests arrive and depart while the demo is running. */
export function connectReservations() {
  function importChanges(db: Database): boolean {
    const hotels = db.all<{ quorlID: number }>('SELECT DISTINCT quorlID FROM apiCustomers')
    return runNextStep(hotels, ({ quorlID }) =>
      db.transaction(() => {
        bookAhead(db, quorlID)
        return moveDueGuests(db, quorlID)
      }),
    )
  }
  pmsConnections.systems = [{ importChanges }]
}
