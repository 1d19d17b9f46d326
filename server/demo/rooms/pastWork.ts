import type { Day } from '../../../api/time/days.ts'
import { accuracies, sums, type WorkSum } from '../../analytics/rooms/schema.ts'
import { secondsPerHour, secondsPerMinute } from '../../core/time/time.ts'
import { defaultRoomCredits } from '../../hotel/roomTypes.ts'
import type { Random } from '../random.ts'

type Sums = Record<WorkSum, number>
export type Counts = Record<'Checkout' | 'Stay' | 'Previous', number>
/** The kinds of rooms to clean, the most urgent first. */
const kindsOfRoom = ['Previous', 'Checkout', 'Stay'] as const

/** Returns the metrics whose names match, all 0. */
const zeros = (pattern: RegExp) =>
  Object.fromEntries(sums.filter(name => pattern.test(name)).map(name => [name, 0])) as Sums
export const zeroSums = zeros(/./)
/**
 * Zeros for the metrics of cleaners and of inspectors. Other columns are left out: they are 0 by default, and there are
 * many such rows.
 */
const noCleaning = zeros(/^(clean|turn|credits)/)
const noInspection = zeros(/^(inspect|accuracy|credits)/)

const minutesPerRoom = { Checkout: 32, Stay: 17, Previous: 33 }
/** How many rooms one person cleans in a day, on average and at most. */
const averageRooms = 13
const maxRooms = 16

export interface Team {
  cleaners: number[]
  inspectors: number[]
  /** Factor for the duration of a cleaning. Above 1, it takes longer than in other hotels. */
  pace: number
}

/** Returns the number of rooms that were cleaned or inspected. */
export const countOf = (metrics: Sums, metric: 'cleanDone' | 'inspectDone'): number =>
  metrics[`${metric}Previous`] + metrics[`${metric}Checkout`] + metrics[`${metric}Stay`]

interface Circumstances {
  random: Random
  pace: number
  /** Whether many colleagues are ill. */
  isBad: boolean
}

/** Returns a percentage of `count`, with fractions rounded up or down at random. */
const percentOf = (random: Random, count: number, percent: number) =>
  Math.floor((count * percent + random.below(100)) / 100)
const roughly = (random: Random, value: number) => Math.round((value * (92 + random.below(17))) / 100)

/** Simulates a day of cleaning, and returns the metrics of each user. User ID 0 stands for unassigned work. */
export function workDay({ cleaners, inspectors, pace }: Team, day: Day, isBad: boolean, toDo: Counts, random: Random) {
  const sumsByUser = new Map<number, Sums>()
  const neededCleaners = (toDo.Checkout + toDo.Stay + toDo.Previous) / averageRooms
  const presentCount = Math.ceil(neededCleaners * (isBad ? 0.75 : 1))
  // Choose other cleaners each day, since their days off rotate.
  const firstIndex = (2 * day) % cleaners.length
  const rotation = [...cleaners.slice(firstIndex), ...cleaners.slice(0, firstIndex)]
  const presentCleaners = rotation.slice(0, presentCount)

  const remaining = { ...toDo }
  const cleaned: Counts = { Checkout: 0, Stay: 0, Previous: 0 }
  for (const [index, userID] of presentCleaners.entries()) {
    const assigned = takeShare(remaining, presentCleaners.length - index)
    const cleanerPace = pace * (0.9 + (userID % 7) / 30)
    const metrics = cleanDay(assigned, { random, isBad, pace: cleanerPace })
    sumsByUser.set(userID, metrics)
    for (const kind of kindsOfRoom) cleaned[kind] += metrics[`cleanDone${kind}`]
  }
  for (const [index, userID] of inspectors.entries()) {
    const assigned = shareOf(toDo, index, inspectors.length)
    const cleanedRooms = shareOf(cleaned, index, inspectors.length)
    sumsByUser.set(userID, inspectDay(assigned, cleanedRooms, { random, isBad, pace }))
  }
  sumsByUser.set(0, { ...zeroSums, cleanToDo: remaining.Checkout + remaining.Stay + remaining.Previous })
  return sumsByUser
}

/** Takes the rooms of one cleaner out of the remaining ones. `cleanerCount` cleaners have to share these. */
function takeShare(remaining: Counts, cleanerCount: number): Counts {
  const share: Counts = { Checkout: 0, Stay: 0, Previous: 0 }
  let capacity = maxRooms
  for (const kind of kindsOfRoom) {
    share[kind] = Math.min(capacity, Math.ceil(remaining[kind] / cleanerCount))
    capacity -= share[kind]
    remaining[kind] -= share[kind]
  }
  return share
}

/** Returns the rooms of the inspector with this index, if `inspectorCount` inspectors share them. */
function shareOf(counts: Counts, index: number, inspectorCount: number): Counts {
  const share: Counts = { Checkout: 0, Stay: 0, Previous: 0 }
  for (const kind of kindsOfRoom) share[kind] = Math.floor((counts[kind] + index) / inspectorCount)
  return share
}

/** Returns the metrics of a cleaner. `assigned` contains the number of their rooms. */
function cleanDay(assigned: Counts, { random, pace, isBad }: Circumstances): Sums {
  const metrics = { ...noCleaning, cleanHolders: 1, cleanWorkers: 1 }
  metrics.cleanLeftAlone = percentOf(random, assigned.Stay, 4)
  for (const kind of kindsOfRoom) {
    const possible = assigned[kind] - (kind === 'Stay' ? metrics.cleanLeftAlone : 0)
    const done = possible - percentOf(random, possible, isBad ? 9 : 1)
    const timed = done - percentOf(random, done, 4)
    metrics.cleanToDo += assigned[kind]
    metrics[`cleanHad${kind}`] = assigned[kind]
    metrics[`cleanDone${kind}`] = done
    metrics[`cleanTimed${kind}`] = timed
    metrics[`cleanSeconds${kind}`] = roughly(
      random,
      timed * minutesPerRoom[kind] * secondsPerMinute * pace * (isBad ? 1.18 : 1),
    )
    metrics.turns += timed
    const credits = kind === 'Stay' ? defaultRoomCredits.stay : defaultRoomCredits.checkout
    metrics.creditsHad += credits * assigned[kind]
    metrics.creditsDone += credits * done
    metrics[kind === 'Stay' ? 'creditsStay' : 'creditsCheckout'] += credits * assigned[kind]
  }
  const done = countOf(metrics, 'cleanDone')
  metrics.creditsLeftAlone = defaultRoomCredits.stay * metrics.cleanLeftAlone
  metrics.cleanSentBack = percentOf(random, done, isBad ? 9 : 2)
  metrics.cleanGaps = Math.max(0, done - 1)
  metrics.cleanGapSeconds = roughly(random, metrics.cleanGaps * (isBad ? 9 : 6) * secondsPerMinute)
  metrics.cleanWaits = metrics.cleanTimedCheckout
  metrics.cleanWaitSeconds = roughly(random, metrics.cleanWaits * (isBad ? 105 : 70) * secondsPerMinute)
  metrics.turnSeconds = roughly(random, metrics.turns * 3 * secondsPerHour * pace)
  return metrics
}

/** Returns the metrics of an inspector, who inspects most of the rooms that are clean. */
function inspectDay(assigned: Counts, cleaned: Counts, { random, pace, isBad }: Circumstances): Sums {
  const metrics = { ...noInspection, inspectHolders: 1, inspectWorkers: 1 }
  for (const kind of kindsOfRoom) {
    const done = cleaned[kind] - percentOf(random, cleaned[kind], isBad ? 25 : 8)
    metrics.inspectToDo += assigned[kind]
    metrics[`inspectHad${kind}`] = assigned[kind]
    metrics[`inspectDone${kind}`] = done
    metrics[`inspectTimed${kind}`] = done
    metrics[`inspectSeconds${kind}`] = roughly(random, done * 4 * secondsPerMinute * pace)
    metrics.creditsHad += defaultRoomCredits.inspection * assigned[kind]
    metrics.creditsDone += defaultRoomCredits.inspection * done
    metrics[kind === 'Stay' ? 'creditsStay' : 'creditsCheckout'] += defaultRoomCredits.inspection * assigned[kind]
  }
  const done = countOf(metrics, 'inspectDone')
  metrics.inspectGaps = Math.max(0, done - 1)
  metrics.inspectGapSeconds = roughly(random, metrics.inspectGaps * 3 * secondsPerMinute)
  metrics.inspectWaits = done
  metrics.inspectWaitSeconds = roughly(random, done * (isBad ? 50 : 25) * secondsPerMinute)
  // Only rooms of departed guests have a checklist for the inspection.
  for (let room = 0; room < metrics.inspectDoneCheckout; room++) {
    const faults = random.once(isBad ? 2 : 6) ? 1 + random.below(isBad ? 4 : 2) : 0
    metrics[`accuracy${accuracies[10 - faults]!}`]++
  }
  return metrics
}
