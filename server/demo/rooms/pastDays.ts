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
 * The housekeeping team of a demo hotel. In the week that begins with `worst`, some of its members are ill, and the
 * others have to clean their rooms.
 */
interface House extends Team {
  quorlID: number
  rooms: number
  worst: Day
}

function teamOf(db: Database, quorlID: number): Omit<Team, 'pace'> {
  const people = db.all<{ userID: number; position: string }>(
    `SELECT userID, position FROM groups JOIN groupMembers ON groupID = groups.ID JOIN users ON users.ID = userID
     WHERE quorlID = ?1 AND homequorlID = ?1 AND groups.name IN ('Housekeeping', 'Etage') ORDER BY userID`,
    quorlID,
  )
  const inspectors = people.filter(({ position }) => /supervisor|Hausdame/.test(position)).slice(0, 2)
  const cleaners = people.filter(one => !inspectors.includes(one) && !/Public/.test(one.position))
  return { inspectors: inspectors.map(({ userID }) => userID), cleaners: cleaners.map(({ userID }) => userID) }
}

/**
 * Adds daily totals for the days before the existing ones, or before today. Single work items for so many days would
 * fill the disk.
 */
export function fillPastDays(db: Database, days: number) {
  const houses = db.all<{ quorlID: number; rooms: number }>(
    `SELECT quorls.ID AS quorlID, count(*) AS rooms FROM quorls JOIN treeNodes ON quorlID = quorls.ID
     WHERE products LIKE '%"housekeeping"%' AND tree = 'locations' AND treeNodes.name GLOB '[0-9][0-9][0-9]'
     GROUP BY quorls.ID`,
  )
  for (const { quorlID, rooms } of houses) {
    const { known } = db.get<{ known: Day | null }>(
      'SELECT min(day) AS known FROM quorlDays WHERE quorlID = ?',
      quorlID,
    )!
    const today = known ?? todayIn(db, quorlID)
    const lastMonday = today - weekdayOf(today) + 1 - 7
    const pace = 0.8 + createRandom(quorlID * 977).below(45) / 100
    // The week in which many colleagues are ill. In the first hotel it was last week, so that its analytics have
    // something to show.
    const worst = lastMonday - 7 * ((quorlID - 1) % 9)
    addPast(db, { quorlID, rooms, pace, worst, ...teamOf(db, quorlID) }, today - days, today - 1)
  }
}

function addPast(db: Database, house: House, first: Day, last: Day) {
  const { quorlID, rooms, worst } = house
  const random = createRandom(quorlID)
  const quorlDays: Row[] = []
  const workSums: Row[] = []
  const labelSums: Row[] = []
  const labels = db.all<{ ID: number; defaultCredits: number }>(
    'SELECT ID, defaultCredits FROM workLabels WHERE quorlID = ? AND defaultCredits > 0 ORDER BY ID',
    quorlID,
  )
  let guests = Math.round(rooms * occupancy[0]!)
  let undone = 0
  for (let day = first; day <= last; day++) {
    const weekday = weekdayOf(day) - 1
    const isBad = day >= worst && day < worst + 7
    const checkouts = Math.round((guests * departures[weekday]! * (90 + random.below(21))) / 100)
    const stayovers = guests - checkouts
    const season = 1 + 0.08 * Math.sin((2 * Math.PI * day) / 365)
    const tonight = Math.round((rooms * occupancy[weekday]! * season * (95 + random.below(9))) / 100)
    guests = Math.max(stayovers, Math.min(rooms, tonight))
    const toClean: Counts = { Checkout: checkouts, Stay: stayovers, Previous: undone }

    const people = workDay(house, day, isBad, toClean, random)
    const total = { ...zeroSums }
    for (const own of people.values()) for (const name in own) total[name as WorkSum] += own[name as WorkSum]
    undone = checkouts + undone - total.cleanDoneCheckout - total.cleanDonePrevious
    const cleaned = countOf(total, 'cleanDone')
    const inspected = countOf(total, 'inspectDone')
    quorlDays.push({
      quorlID,
      day,
      rooms,
      checkins: guests - stayovers,
      stayovers,
      checkouts,
      cleanRooms: cleaned,
      inspectedRooms: inspected,
      checkoutsToClean: toClean.Checkout,
      stayoversToClean: toClean.Stay,
      previousToClean: toClean.Previous,
      checkoutsToInspect: toClean.Checkout,
      stayoversToInspect: toClean.Stay,
      previousToInspect: toClean.Previous,
    } satisfies Record<RoomCount | 'quorlID' | 'day', number>)
    for (const [userID, own] of people) if (userID) workSums.push({ quorlID, userID, day, ...own })
    workSums.push({ quorlID, userID: 0, day, ...total })
    for (const { ID: labelID, defaultCredits } of labels) {
      const credits = defaultCredits * (1 + random.below(4))
      const userID = random.pick([...people.keys()].filter(Boolean))
      for (const one of [0, userID]) labelSums.push({ quorlID, userID: one, day, labelID, credits })
    }
  }
  insertAll(db, 'quorlDays', quorlDays)
  // Insert the rows in the order of the table's primary key.
  for (const rows of Map.groupBy(workSums, ({ userID }) => userID!).values()) insertAll(db, 'workSums', rows)
  insertAll(db, 'labelSums', labelSums)
}
