import { secondsPerHour } from '../../core/time/time.ts'
import type { Job, Kind, PastWork } from './jobs.ts'

/** The time that a user spent in a room. */
interface Visit {
  unitID: number
  kind?: Kind
  start: number
  /** Undefined while the user is in the room. */
  end?: number
  /** Whether the user marked the work as done without having started it. */
  isUntimed?: boolean
}

/**
 * Maximum time between two rooms that the metrics include. After a longer gap, the user must have done something else.
 */
const maxGapSeconds = 2 * secondsPerHour

/** Returns each user's visits to rooms, in chronological order. */
export function visitsOf(works: { work: PastWork; kind?: Kind; jobs: Job[] }[]): Map<number, Visit[]> {
  const visits = new Map<number, Visit[]>()
  function add(userID: number | null, visit: Visit) {
    if (!userID) return
    const userVisits = visits.get(userID) ?? []
    userVisits.push(visit)
    visits.set(userID, userVisits)
  }
  for (const { work, kind, jobs } of works) {
    const { unitID } = work
    for (const { periods, done } of jobs) {
      for (const { userID, start, end } of periods) add(userID, { unitID, kind, start, end })
      if (done && !periods.length) {
        add(done.userID, { unitID, kind, start: done.time, end: done.time, isUntimed: true })
      }
    }
  }
  for (const userVisits of visits.values()) userVisits.sort((a, b) => a.start - b.start)
  return visits
}

/** Returns how long a user took from one room that they cleaned or inspected to the next. */
export function gapsBetween(visits: Visit[], secondsBetween: (start: number, end: number) => number) {
  const gaps: { kind: Kind; seconds: number }[] = []
  for (const [index, visit] of visits.entries()) {
    const previousVisit = visits[index - 1]
    if (!visit.kind || visit.isUntimed || !previousVisit?.end) continue
    // Skip gaps in which the user did something else.
    if (previousVisit.kind !== visit.kind || previousVisit.unitID === visit.unitID) continue
    // Visits may overlap if the user started the next room before finishing the previous one.
    const seconds = Math.max(0, secondsBetween(previousVisit.end, visit.start))
    if (seconds <= maxGapSeconds) gaps.push({ kind: visit.kind, seconds })
  }
  return gaps
}
