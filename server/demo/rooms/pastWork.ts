import type { Day } from '../../../api/time/days.ts'
import { accuracies, sums, type WorkSum } from '../../analytics/rooms/schema.ts'
import { secondsPerHour, secondsPerMinute } from '../../core/time/time.ts'
import { defaultRoomCredits } from '../../hotel/roomTypes.ts'
import type { Random } from '../random.ts'

type Sums = Record<WorkSum, number>
export type Counts = Record<'Checkout' | 'Stay' | 'Previous', number>
/** The kinds of rooms to clean, the most urgent first. */
const kindsOfRoom = ['Previous', 'Checkout', 'Stay'] as const

const zeros = (names: RegExp) =>
  Object.fromEntries(sums.filter(name => names.test(name)).map(name => [name, 0])) as Sums
export const zeroSums = zeros(/./)
/**
 * Zeros for the metrics of cleaners and of inspectors. Other columns are left out: they are 0 by default, and there are
 * many such rows.
 */
const [noCleaning, noInspection] = [zeros(/^(clean|turn|credits)/), zeros(/^(inspect|accuracy|credits)/)]

const minutes = { Checkout: 32, Stay: 17, Previous: 33 }
/** How many rooms one person cleans in a day, on average and at most. */
const [usualRooms, maxRooms] = [13, 16]

export interface Team {
  cleaners: number[]
  inspectors: number[]
  /** Factor for the duration of a cleaning. Above 1, it takes longer than in other hotels. */
  pace: number
}

export const countOf = (own: Sums, what: 'cleanDone' | 'inspectDone') =>
  kindsOfRoom.reduce((sum, kind) => sum + own[`${what}${kind}`], 0)

interface Circumstances {
  random: Random
  pace: number
  isBad: boolean
}

/** Returns a percentage of `count`, with fractions rounded up or down at random. */
const percentOf = (random: Random, count: number, percent: number) =>
  Math.floor((count * percent + random.below(100)) / 100)
const roughly = (random: Random, value: number) => Math.round((value * (92 + random.below(17))) / 100)

/** Simulates a day of cleaning, and returns the metrics of each user. User ID 0 stands for unassigned work. */
export function workDay({ cleaners, inspectors, pace }: Team, day: Day, isBad: boolean, toDo: Counts, random: Random) {
  const people = new Map<number, Sums>()
  const needed = ((toDo.Checkout + toDo.Stay + toDo.Previous) / usualRooms) * (isBad ? 0.75 : 1)
  // Choose other cleaners each day, since their days off rotate.
  const turn = (2 * day) % cleaners.length
  const here = cleaners.slice(turn).concat(cleaners.slice(0, turn)).slice(0, Math.ceil(needed))
  const remaining = { ...toDo }
  here.forEach((userID, at) => {
    const own = { ...remaining }
    let capacity = maxRooms
    for (const kind of kindsOfRoom) {
      own[kind] = Math.min(capacity, Math.ceil(remaining[kind] / (here.length - at)))
      capacity -= own[kind]
      remaining[kind] -= own[kind]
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
  people.set(0, { ...zeroSums, cleanToDo: remaining.Checkout + remaining.Stay + remaining.Previous })
  return people
}

function cleanDay(had: Counts, { random, pace, isBad }: Circumstances): Sums {
  const own = { ...noCleaning, cleanHolders: 1, cleanWorkers: 1 }
  own.cleanLeftAlone = percentOf(random, had.Stay, 4)
  for (const kind of kindsOfRoom) {
    const possible = had[kind] - (kind === 'Stay' ? own.cleanLeftAlone : 0)
    const done = possible - percentOf(random, possible, isBad ? 9 : 1)
    const timed = done - percentOf(random, done, 4)
    own.cleanToDo += had[kind]
    own[`cleanHad${kind}`] = had[kind]
    own[`cleanDone${kind}`] = done
    own[`cleanTimed${kind}`] = timed
    own[`cleanSeconds${kind}`] = roughly(random, timed * minutes[kind] * secondsPerMinute * pace * (isBad ? 1.18 : 1))
    own.turns += timed
    const credits = kind === 'Stay' ? defaultRoomCredits.stay : defaultRoomCredits.checkout
    own.creditsHad += credits * had[kind]
    own.creditsDone += credits * done
    own[kind === 'Stay' ? 'creditsStay' : 'creditsCheckout'] += credits * had[kind]
  }
  const done = countOf(own, 'cleanDone')
  own.creditsLeftAlone = defaultRoomCredits.stay * own.cleanLeftAlone
  own.cleanSentBack = percentOf(random, done, isBad ? 9 : 2)
  own.cleanGaps = Math.max(0, done - 1)
  own.cleanGapSeconds = roughly(random, own.cleanGaps * (isBad ? 9 : 6) * secondsPerMinute)
  own.cleanWaits = own.cleanTimedCheckout
  own.cleanWaitSeconds = roughly(random, own.cleanWaits * (isBad ? 105 : 70) * secondsPerMinute)
  own.turnSeconds = roughly(random, own.turns * 3 * secondsPerHour * pace)
  return own
}

function inspectDay(had: Counts, cleaned: Counts, { random, pace, isBad }: Circumstances): Sums {
  const own = { ...noInspection, inspectHolders: 1, inspectWorkers: 1 }
  for (const kind of kindsOfRoom) {
    const done = cleaned[kind] - percentOf(random, cleaned[kind], isBad ? 25 : 8)
    own.inspectToDo += had[kind]
    own[`inspectHad${kind}`] = had[kind]
    own[`inspectDone${kind}`] = done
    own[`inspectTimed${kind}`] = done
    own[`inspectSeconds${kind}`] = roughly(random, done * 4 * secondsPerMinute * pace)
    own.creditsHad += defaultRoomCredits.inspection * had[kind]
    own.creditsDone += defaultRoomCredits.inspection * done
    own[kind === 'Stay' ? 'creditsStay' : 'creditsCheckout'] += defaultRoomCredits.inspection * had[kind]
  }
  const done = countOf(own, 'inspectDone')
  own.inspectGaps = Math.max(0, done - 1)
  own.inspectGapSeconds = roughly(random, own.inspectGaps * 3 * secondsPerMinute)
  own.inspectWaits = done
  own.inspectWaitSeconds = roughly(random, done * (isBad ? 50 : 25) * secondsPerMinute)
  // Only rooms of departed guests have a checklist for the inspection.
  for (let room = 0; room < own.inspectDoneCheckout; room++) {
    const faults = random.once(isBad ? 2 : 6) ? 1 + random.below(isBad ? 4 : 2) : 0
    own[`accuracy${accuracies[10 - faults]!}`]++
  }
  return own
}
