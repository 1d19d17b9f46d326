import { hour } from '../../core/time/time.ts'
import { jobsOf, kindOf, personOf, type Job, type Kind, type PastWork } from './jobs.ts'
import { accuracies, sums, type WorkSum } from './schema.ts'

export type WorkSums = Record<WorkSum, number>

export interface PastDay {
  works: PastWork[]
  /** When guests left, by room. */
  departures: Map<number, number[]>
  /** By person. */
  breaks: Map<number, { startTime: number; endTime: number }[]>
  /** What inspectors found each time that they were through, by work. */
  results: Map<number, { done: number; problem: number; createTime: number }[]>
  /** What labels added, by work. */
  labels: Map<number, { labelID: number; credits: number }[]>
}

/** Nobody cleans a room for so long, or rests: she forgot to say that she was through. */
const longest = 4 * hour
/** Whoever comes to the next room later than this had something else to do. */
const longestWay = 2 * hour

const nothing = Object.fromEntries(sums.map(name => [name, 0])) as WorkSums

/** A time that somebody was somewhere. */
interface Visit {
  unitID: number
  kind?: Kind
  start: number
  end?: number
  /** She only said that she was through. */
  isUntimed?: boolean
}

/** What the works of a day came to for each person, and under 0 for all of the hotel. */
export function sumWorks({ works, departures, breaks, results, labels }: PastDay) {
  const people = new Map<number, WorkSums>([[0, { ...nothing }]])
  const labelSums = new Map<number, Map<number, number>>()
  const total = people.get(0)!

  function add(userID: number | null, what: WorkSum, value = 1) {
    total[what] += value
    if (!userID) return
    if (!people.has(userID)) people.set(userID, { ...nothing })
    people.get(userID)![what] += value
  }
  /** Each person counts once, whatever she did. */
  function addPerson(userID: number, what: WorkSum) {
    if (!people.get(userID)?.[what]) add(userID, what)
  }
  function addLabel(userID: number, labelID: number, credits: number) {
    if (!labelSums.has(userID)) labelSums.set(userID, new Map())
    const own = labelSums.get(userID)!
    own.set(labelID, (own.get(labelID) ?? 0) + credits)
  }

  /** Without breaks. */
  function secondsBetween(userID: number | null, start: number, end: number) {
    const rests = (breaks.get(userID ?? 0) ?? [])
      .filter(({ startTime, endTime }) => endTime - startTime < longest)
      .map(({ startTime, endTime }) => Math.max(0, Math.min(end, endTime) - Math.max(start, startTime)))
    return Math.max(0, end - start - rests.reduce((sum, one) => sum + one, 0))
  }
  function secondsOf({ bouts, done }: Job): number | undefined {
    if (!done || !bouts.length) return undefined
    const seconds = bouts.map(({ userID, start, end = done.time }) => secondsBetween(userID, start, end))
    return seconds.some(one => one > longest) ? undefined : seconds.reduce((sum, one) => sum + one, 0)
  }

  const all = works.map(work => ({ work, kind: kindOf(work), jobs: jobsOf(work) }))
  const visits = visitsOf(all)

  for (const { work, kind, jobs } of all) {
    const current = jobs.at(-1)!
    // Nobody works in a closed room.
    const counted = jobs.filter(({ done }) => done || work.status !== 'inactive')
    const isLeftAlone = work.status === 'delay'
    let before = 0
    for (const job of kind ? counted : []) {
      const { reason, bouts, done } = job
      const userID = personOf(work, job)
      const seconds = secondsOf(job)
      const [first] = bouts
      add(userID, `${kind!}ToDo`)
      if (userID) {
        add(userID, `${kind!}Had${reason}`)
        addPerson(userID, `${kind!}Holders`)
        if (done || first) addPerson(userID, `${kind!}Workers`)
      }
      if (done) add(userID, `${kind!}Done${reason}`)
      if (isLeftAlone && job === current) add(userID, `${kind!}LeftAlone`)
      if (job.isSentBack) add(userID, `${kind!}SentBack`)
      if (seconds !== undefined) {
        add(userID, `${kind!}Timed${reason}`)
        add(userID, `${kind!}Seconds${reason}`, seconds)
      }

      const left = departures.get(work.unitID)?.findLast(time => time <= (first?.start ?? 0))
      const open = kind === 'inspect' ? job.open : reason === 'Checkout' ? left : undefined
      if (first && open !== undefined) {
        add(userID, `${kind!}Waits`)
        add(userID, `${kind!}WaitSeconds`, first.start - open)
      }

      if (kind === 'clean' && userID && done && seconds !== undefined) {
        const had = work.holders.findLast(one => one.userID === userID && one.createTime <= done.time)
        const begin = visits.get(userID)?.[0]?.start ?? done.time
        add(userID, 'turns')
        add(userID, 'turnSeconds', done.time - Math.max(had?.createTime ?? 0, begin))
      }
      if (kind === 'inspect') {
        const found = results.get(work.ID)?.find(({ createTime }) => createTime > before)
        const isOfThis = found && (!done || found.createTime <= done.time)
        if (isOfThis && found.done + found.problem) add(userID, `accuracy${accuracyOf(found)}`)
        before = done?.time ?? before
      }
    }

    const userID = personOf(work, current)
    if (!userID || !counted.includes(current)) continue
    add(userID, 'creditsHad', work.credits)
    if (current.done) add(userID, 'creditsDone', work.credits)
    if (work.conditions.includes('checkout')) add(userID, 'creditsCheckout', work.credits)
    else if (work.conditions.includes('stay')) add(userID, 'creditsStay', work.credits)
    if (isLeftAlone) add(userID, 'creditsLeftAlone', work.credits)
    for (const { labelID, credits } of labels.get(work.ID) ?? []) {
      for (const one of [0, userID]) addLabel(one, labelID, credits)
    }
  }

  for (const [userID, own] of visits) {
    own.forEach((next, at) => {
      const last = own[at - 1]
      // A break, another kind of work or a room in between is no way from one to the next.
      if (!next.kind || next.isUntimed || last?.kind !== next.kind || last.unitID === next.unitID || !last.end) return
      const seconds = secondsBetween(userID, last.end, next.start)
      if (seconds > longestWay) return
      add(userID, `${next.kind}Gaps`)
      add(userID, `${next.kind}GapSeconds`, seconds)
    })
  }
  return { people, labels: labelSums }
}

/** In tens, rounded down. */
function accuracyOf({ done, problem }: { done: number; problem: number }) {
  return accuracies[Math.floor((10 * done) / (done + problem))]!
}

/** Where each person was, one after the other. */
function visitsOf(all: { work: PastWork; kind?: Kind; jobs: Job[] }[]): Map<number, Visit[]> {
  const visits = new Map<number, Visit[]>()
  function add(userID: number | null, visit: Visit) {
    if (userID) visits.set(userID, [...(visits.get(userID) ?? []), visit])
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
