import { hour } from '../../core/time/time.ts'
import type { Job, Kind, PastWork } from './jobs.ts'

/** A time that somebody was somewhere. */
interface Visit {
  unitID: number
  kind?: Kind
  start: number
  /** None while she is there. */
  end?: number
  /** She only said that she was through. */
  isUntimed?: boolean
}

/** Whoever comes to the next room later than this had something else to do. */
const longestWay = 2 * hour

/** Where each person was, one after the other. */
export function visitsOf(all: { work: PastWork; kind?: Kind; jobs: Job[] }[]): Map<number, Visit[]> {
  const visits = new Map<number, Visit[]>()
  function add(userID: number | null, visit: Visit) {
    if (!userID) return
    if (!visits.has(userID)) visits.set(userID, [])
    visits.get(userID)!.push(visit)
  }
  for (const { work, kind, jobs } of all) {
    for (const { bouts, done } of jobs) {
      const place = { unitID: work.unitID, kind }
      for (const { userID, start, end } of bouts) add(userID, { ...place, start, end })
      if (done && !bouts.length) add(done.userID, { ...place, start: done.time, end: done.time, isUntimed: true })
    }
  }
  for (const own of visits.values()) own.sort((a, b) => a.start - b.start)
  return visits
}

/** How long somebody took from one room to the next that she cleaned, or inspected. */
export function waysBetween(own: Visit[], seconds: (start: number, end: number) => number) {
  return own.flatMap((next, at) => {
    const last = own[at - 1]
    // Whoever did something else in between didn't come straight from there.
    if (!next.kind || next.isUntimed || !last?.end || last.kind !== next.kind || last.unitID === next.unitID) return []
    const way = Math.max(0, seconds(last.end, next.start))
    return way > longestWay ? [] : [{ kind: next.kind, seconds: way }]
  })
}
