import { weekdayOf, type Day } from '../../../api/time/days.ts'
import type { RoomCount } from '../../analytics/rooms/countDay.ts'
import type { WorkSum } from '../../analytics/rooms/schema.ts'
import type { Database } from '../../core/data/database.ts'
import { todayIn } from '../../operations/works/days.ts'
import { insertAll, type Row } from '../bulk.ts'
import { createRandom } from '../random.ts'
import { countOf, zeroSums, workDay, type Counts, type Team } from './pastWork.ts'

/** The share of occupied rooms, and of guests who leave the next morning, for each weekday from Monday on. */
const occupancy = [0.78, 0.88, 0.93, 0.92, 0.82, 0.9, 0.72]
const departures = [0.25, 0.27, 0.3, 0.34, 0.48, 0.3, 0.5]

/**
 * The housekeeping team of a demo hotel. In the week that begins with `worstMonday`, some of its members are ill, and
 * the others have to clean their rooms.
 */
interface Hotel extends Team {
  quorlID: number
  roomCount: number
  worstMonday: Day
}

function teamOf(db: Database, quorlID: number): Omit<Team, 'pace'> {
  const people = db.all<{ userID: number; position: string }>(
    `SELECT userID, position FROM groups JOIN groupMembers ON groupID = groups.ID JOIN users ON users.ID = userID
     WHERE quorlID = ?1 AND homequorlID = ?1 AND groups.name IN ('Housekeeping', 'Etage') ORDER BY userID`,
    quorlID,
  )
  const inspectors = people.filter(({ position }) => /supervisor|Hausdame/.test(position)).slice(0, 2)
  const cleaners = people.filter(person => !inspectors.includes(person) && !/Public/.test(person.position))
  return { inspectors: inspectors.map(({ userID }) => userID), cleaners: cleaners.map(({ userID }) => userID) }
}

/**
 * Adds daily totals for the days before the existing ones, or before today. Single work items for so many days would
 * fill the disk.
 */
export function fillPastDays(db: Database, days: number) {
  const hotels = db.all<{ quorlID: number; rooms: number }>(
    `SELECT quorls.ID AS quorlID, count(*) AS rooms FROM quorls JOIN treeNodes ON quorlID = quorls.ID
     WHERE products LIKE '%"housekeeping"%' AND tree = 'locations' AND treeNodes.name GLOB '[0-9][0-9][0-9]'
     GROUP BY quorls.ID`,
  )
  for (const { quorlID, rooms: roomCount } of hotels) {
    const { firstDay } = db.get<{ firstDay: Day | null }>(
      'SELECT min(day) AS firstDay FROM quorlDays WHERE quorlID = ?',
      quorlID,
    )!
    const endDay = firstDay ?? todayIn(db, quorlID)
    const lastMonday = endDay - weekdayOf(endDay) + 1 - 7
    const pace = 0.8 + createRandom(quorlID * 977).below(45) / 100
    // In the first hotel, the worst week was last week, so that its analytics have something to show.
    const worstMonday = lastMonday - 7 * ((quorlID - 1) % 9)
    const hotel = { quorlID, roomCount, pace, worstMonday, ...teamOf(db, quorlID) }
    addDays(db, hotel, endDay - days, endDay - 1)
  }
}

/** Simulates the days from `firstDay` to `lastDay`, and adds their totals. */
function addDays(db: Database, hotel: Hotel, firstDay: Day, lastDay: Day) {
  const { quorlID, roomCount, worstMonday } = hotel
  const random = createRandom(quorlID)
  const quorlDays: Row[] = []
  const workSums: Row[] = []
  const labelSums: Row[] = []
  const labels = db.all<{ ID: number; defaultCredits: number }>(
    'SELECT ID, defaultCredits FROM workLabels WHERE quorlID = ? AND defaultCredits > 0 ORDER BY ID',
    quorlID,
  )
  let occupiedRooms = Math.round(roomCount * occupancy[0]!)
  /** Departures that nobody has cleaned yet. */
  let remainingRooms = 0
  for (let day = firstDay; day <= lastDay; day++) {
    const weekday = weekdayOf(day) - 1
    const isWorstWeek = day >= worstMonday && day < worstMonday + 7
    const checkouts = Math.round((occupiedRooms * departures[weekday]! * (90 + random.below(21))) / 100)
    const stayovers = occupiedRooms - checkouts
    const season = 1 + 0.08 * Math.sin((2 * Math.PI * day) / 365)
    const bookedRooms = Math.round((roomCount * occupancy[weekday]! * season * (95 + random.below(9))) / 100)
    occupiedRooms = Math.max(stayovers, Math.min(roomCount, bookedRooms))
    const toClean: Counts = { Checkout: checkouts, Stay: stayovers, Previous: remainingRooms }

    const sumsByUser = workDay(hotel, day, isWorstWeek, toClean, random)
    const total = { ...zeroSums }
    for (const userSums of sumsByUser.values()) {
      for (const name in userSums) total[name as WorkSum] += userSums[name as WorkSum]
    }
    remainingRooms = checkouts + remainingRooms - total.cleanDoneCheckout - total.cleanDonePrevious
    quorlDays.push({
      quorlID,
      day,
      rooms: roomCount,
      checkins: occupiedRooms - stayovers,
      stayovers,
      checkouts,
      cleanRooms: countOf(total, 'cleanDone'),
      inspectedRooms: countOf(total, 'inspectDone'),
      checkoutsToClean: toClean.Checkout,
      stayoversToClean: toClean.Stay,
      previousToClean: toClean.Previous,
      checkoutsToInspect: toClean.Checkout,
      stayoversToInspect: toClean.Stay,
      previousToInspect: toClean.Previous,
    } satisfies Record<RoomCount | 'quorlID' | 'day', number>)
    // User 0 stands for the whole team.
    for (const [userID, userSums] of sumsByUser) {
      if (userID) workSums.push({ quorlID, userID, day, ...userSums })
    }
    workSums.push({ quorlID, userID: 0, day, ...total })
    for (const { ID: labelID, defaultCredits } of labels) {
      const credits = defaultCredits * (1 + random.below(4))
      const userID = random.pick([...sumsByUser.keys()].filter(Boolean))
      labelSums.push({ quorlID, userID: 0, day, labelID, credits })
      labelSums.push({ quorlID, userID, day, labelID, credits })
    }
  }
  insertAll(db, 'quorlDays', quorlDays)
  // Insert the rows in the order of the table's primary key.
  for (const rows of Map.groupBy(workSums, ({ userID }) => userID!).values()) insertAll(db, 'workSums', rows)
  insertAll(db, 'labelSums', labelSums)
}
