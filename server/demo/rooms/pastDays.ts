import { weekdayOf, type Day } from '../../../api/days.ts'
import type { RoomCount } from '../../analytics/rooms/countDay.ts'
import { accuracies, sums, type WorkSum } from '../../analytics/rooms/schema.ts'
import type { Database } from '../../core/data/database.ts'
import { hour, minute } from '../../core/time/time.ts'
import { usualCredits } from '../../hotel/roomKinds.ts'
import { todayIn } from '../../operations/planning/planDay.ts'
import { insertAll, type Row } from '../bulk.ts'
import { createRandom, type Random } from '../random.ts'

type Sums = Record<WorkSum, number>
type Counts = Record<'Checkout' | 'Stay' | 'Previous', number>
/** In the order in which they are urgent. */
const kindsOfRoom = ['Previous', 'Checkout', 'Stay'] as const

const noughts = (names: RegExp) =>
  Object.fromEntries(sums.filter(name => names.test(name)).map(name => [name, 0])) as Sums
const nothing = noughts(/./)
/** What the others are is nought anyway, and there are many such rows. */
const [noCleaning, noInspection] = [noughts(/^(clean|turn|credits)/), noughts(/^(inspect|accuracy|credits)/)]

/** How many of the rooms are slept in, and how many of their guests leave the next morning, from Monday on. */
const slept = [0.78, 0.88, 0.93, 0.92, 0.82, 0.9, 0.72]
const leaving = [0.25, 0.27, 0.3, 0.34, 0.48, 0.3, 0.5]
const minutes = { Checkout: 32, Stay: 17, Previous: 33 }
/** So many rooms somebody usually cleans in a day, and so many she can. */
const [usual, most] = [13, 16]

interface Team {
  cleaners: number[]
  inspectors: number[]
}

/** How a hotel works: its rooms take longer than elsewhere, or less long, and in one week some are ill. */
interface House extends Team {
  quorlID: number
  rooms: number
  pace: number
  worst: Day
}

function teamOf(db: Database, quorlID: number): Team {
  const people = db.all<{ userID: number; position: string }>(
    `SELECT userID, position FROM groups JOIN groupMembers ON groupID = groups.ID JOIN users ON users.ID = userID
     WHERE quorlID = ?1 AND homequorlID = ?1 AND groups.name IN ('Housekeeping', 'Etage') ORDER BY userID`,
    quorlID,
  )
  const inspectors = people.filter(({ position }) => /supervisor|Hausdame/.test(position)).slice(0, 2)
  const cleaners = people.filter(one => !inspectors.includes(one) && !/Public/.test(one.position))
  return { inspectors: inspectors.map(({ userID }) => userID), cleaners: cleaners.map(({ userID }) => userID) }
}

/** What hotels came to on the days before today. Single works of so many days would fill the disk of a demo. */
export function fillPastDays(db: Database, days: number) {
  const houses = db.all<{ quorlID: number; rooms: number }>(
    `SELECT quorls.ID AS quorlID, count(*) AS rooms FROM quorls JOIN treeNodes ON quorlID = quorls.ID
     WHERE products LIKE '%"housekeeping"%' AND tree = 'locations' AND treeNodes.name GLOB '[0-9][0-9][0-9]'
     GROUP BY quorls.ID`,
  )
  for (const { quorlID, rooms } of houses) {
    const today = todayIn(db, quorlID)
    const lastMonday = today - weekdayOf(today) + 1 - 7
    const pace = 0.8 + createRandom(quorlID * 977).below(45) / 100
    // In the first hotel one can ask what went wrong last week.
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
  let guests = Math.round(rooms * slept[0]!)
  let undone = 0
  for (let day = first; day <= last; day++) {
    const weekday = weekdayOf(day) - 1
    const isBad = day >= worst && day < worst + 7
    const checkouts = Math.round((guests * leaving[weekday]! * (90 + random.below(21))) / 100)
    const stayovers = guests - checkouts
    const season = 1 + 0.08 * Math.sin((2 * Math.PI * day) / 365)
    const tonight = Math.round((rooms * slept[weekday]! * season * (95 + random.below(9))) / 100)
    guests = Math.max(stayovers, Math.min(rooms, tonight))
    const toClean: Counts = { Checkout: checkouts, Stay: stayovers, Previous: undone }

    const people = workDay(house, day, isBad, toClean, random)
    const total = { ...nothing }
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
  // One person after the other, as they lie.
  for (const rows of Map.groupBy(workSums, ({ userID }) => userID!).values()) insertAll(db, 'workSums', rows)
  insertAll(db, 'labelSums', labelSums)
}

const countOf = (own: Sums, what: 'cleanDone' | 'inspectDone') =>
  kindsOfRoom.reduce((sum, kind) => sum + own[`${what}${kind}`], 0)

interface Circumstances {
  random: Random
  pace: number
  isBad: boolean
}

/** So many percent of them; a part of one is one now and then. */
const some = (random: Random, count: number, percent: number) => Math.floor((count * percent + random.below(100)) / 100)
const roughly = (random: Random, value: number) => Math.round((value * (92 + random.below(17))) / 100)

/** What everybody did; under 0 is what nobody had. */
function workDay({ cleaners, inspectors, pace }: House, day: Day, isBad: boolean, toDo: Counts, random: Random) {
  const people = new Map<number, Sums>()
  const needed = ((toDo.Checkout + toDo.Stay + toDo.Previous) / usual) * (isBad ? 0.75 : 1)
  // In turn they have a day off.
  const turn = (2 * day) % cleaners.length
  const here = cleaners.slice(turn).concat(cleaners.slice(0, turn)).slice(0, Math.ceil(needed))
  const left = { ...toDo }
  here.forEach((userID, at) => {
    const own = { ...left }
    let free = most
    for (const kind of kindsOfRoom) {
      own[kind] = Math.min(free, Math.ceil(left[kind] / (here.length - at)))
      free -= own[kind]
      left[kind] -= own[kind]
    }
    people.set(userID, cleanDay(own, { random, isBad, pace: pace * (0.9 + (userID % 7) / 30) }))
  })

  const cleaned = { ...toDo }
  for (const kind of kindsOfRoom) {
    cleaned[kind] = [...people.values()].reduce((sum, own) => sum + own[`cleanDone${kind}`], 0)
  }
  inspectors.forEach((userID, at) => {
    const share = (counts: Counts): Counts => {
      const own = { ...counts }
      for (const kind of kindsOfRoom) own[kind] = Math.floor((counts[kind] + at) / inspectors.length)
      return own
    }
    people.set(userID, inspectDay(share(toDo), share(cleaned), { random, isBad, pace }))
  })
  people.set(0, { ...nothing, cleanToDo: left.Checkout + left.Stay + left.Previous })
  return people
}

function cleanDay(had: Counts, { random, pace, isBad }: Circumstances): Sums {
  const own = { ...noCleaning, cleanHolders: 1, cleanWorkers: 1 }
  own.cleanLeftAlone = some(random, had.Stay, 4)
  for (const kind of kindsOfRoom) {
    const possible = had[kind] - (kind === 'Stay' ? own.cleanLeftAlone : 0)
    const done = possible - some(random, possible, isBad ? 9 : 1)
    const timed = done - some(random, done, 4)
    own.cleanToDo += had[kind]
    own[`cleanHad${kind}`] = had[kind]
    own[`cleanDone${kind}`] = done
    own[`cleanTimed${kind}`] = timed
    own[`cleanSeconds${kind}`] = roughly(random, timed * minutes[kind] * minute * pace * (isBad ? 1.18 : 1))
    own.turns += timed
    const credits = kind === 'Stay' ? usualCredits.stay : usualCredits.checkout
    own.creditsHad += credits * had[kind]
    own.creditsDone += credits * done
    own[kind === 'Stay' ? 'creditsStay' : 'creditsCheckout'] += credits * had[kind]
  }
  const done = countOf(own, 'cleanDone')
  own.creditsLeftAlone = usualCredits.stay * own.cleanLeftAlone
  own.cleanSentBack = some(random, done, isBad ? 9 : 2)
  own.cleanGaps = Math.max(0, done - 1)
  own.cleanGapSeconds = roughly(random, own.cleanGaps * (isBad ? 9 : 6) * minute)
  own.cleanWaits = own.cleanTimedCheckout
  own.cleanWaitSeconds = roughly(random, own.cleanWaits * (isBad ? 105 : 70) * minute)
  own.turnSeconds = roughly(random, own.turns * 3 * hour * pace)
  return own
}

function inspectDay(had: Counts, cleaned: Counts, { random, pace, isBad }: Circumstances): Sums {
  const own = { ...noInspection, inspectHolders: 1, inspectWorkers: 1 }
  for (const kind of kindsOfRoom) {
    const done = cleaned[kind] - some(random, cleaned[kind], isBad ? 25 : 8)
    own.inspectToDo += had[kind]
    own[`inspectHad${kind}`] = had[kind]
    own[`inspectDone${kind}`] = done
    own[`inspectTimed${kind}`] = done
    own[`inspectSeconds${kind}`] = roughly(random, done * 4 * minute * pace)
    own.creditsHad += usualCredits.inspection * had[kind]
    own.creditsDone += usualCredits.inspection * done
    own[kind === 'Stay' ? 'creditsStay' : 'creditsCheckout'] += usualCredits.inspection * had[kind]
  }
  const done = countOf(own, 'inspectDone')
  own.inspectGaps = Math.max(0, done - 1)
  own.inspectGapSeconds = roughly(random, own.inspectGaps * 3 * minute)
  own.inspectWaits = done
  own.inspectWaitSeconds = roughly(random, done * (isBad ? 50 : 25) * minute)
  // Only where a guest has left is there a list to go through.
  for (let room = 0; room < own.inspectDoneCheckout; room++) {
    const faults = random.once(isBad ? 2 : 6) ? 1 + random.below(isBad ? 4 : 2) : 0
    own[`accuracy${accuracies[10 - faults]!}`]++
  }
  return own
}
