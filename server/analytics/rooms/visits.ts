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
export function visitsOf(all: { work: PastWork; kind?: Kind; jobs: Job[] }[]): Map<number, Visit[]> {
  const visits = new Map<number, Visit[]>()
  function add(userID: number | null, visit: Visit) {
    if (!userID) return
    if (!visits.has(userID)) visits.set(userID, [])
    visits.get(userID)!.push(visit)
  }
  for (const { work, kind, jobs } of all) {
    for (const { periods, done } of jobs) {
      const place = { unitID: work.unitID, kind }
      for (const { userID, start, end } of periods) add(userID, { ...place, start, end })
      if (done && !periods.length) add(done.userID, { ...place, start: done.time, end: done.time, isUntimed: true })
    }
  }
  for (const userVisits of visits.values()) userVisits.sort((a, b) => a.start - b.start)
  return visits
}

/** Returns how long a user took from one room that they cleaned or inspected to the next. */
export function gapsBetween(visits: Visit[], seconds: (start: number, end: number) => number) {
  return visits.flatMap((next, at) => {
    const last = visits[at - 1]
    // Skip gaps in which the user did something else.
    if (!next.kind || next.isUntimed || !last?.end || last.kind !== next.kind || last.unitID === next.unitID) return []
    const gap = Math.max(0, seconds(last.end, next.start))
    return gap > maxGapSeconds ? [] : [{ kind: next.kind, seconds: gap }]
  })
}
