import { longestBout, workedSeconds, type Break } from '../../operations/times/breaks.ts'
import { jobsOf, kindOf, personOf, type Job, type Kind, type PastWork } from './jobs.ts'
import { accuracies } from './schema.ts'
import { createTally } from './tally.ts'
import { visitsOf, waysBetween } from './visits.ts'

export interface PastDay {
  works: PastWork[]
  /** When guests left, by room. */
  departures: Map<number, { createTime: number }[]>
  breaks: Break[]
  /** What inspectors found each time that they were through, by work. */
  results: Map<number, { done: number; problem: number; createTime: number }[]>
  /** What labels added, by work. */
  labels: Map<number, { labelID: number; credits: number }[]>
}

/** What the works of a day came to for each person, and for all of the hotel. */
export function sumWorks({ works, departures, breaks, results, labels }: PastDay) {
  const tally = createTally()
  const { add, addPerson } = tally
  const all = works.map(work => {
    const jobs = jobsOf(work)
    // Nobody works in a closed room.
    return { work, kind: kindOf(work), jobs: jobs.filter(({ done }) => done || work.status !== 'inactive') }
  })
  const visits = visitsOf(all)
  const worked = workedSeconds(breaks)

  /** Nothing where somebody never said that she began. */
  function secondsOf({ bouts, done }: Job): number | undefined {
    if (!done || !bouts.length) return undefined
    const each = bouts.map(({ userID, start, end = done.time }) => worked(userID, start, end))
    return each.some(seconds => seconds > longestBout) ? undefined : each.reduce((sum, seconds) => sum + seconds, 0)
  }

  function countJob(kind: Kind, work: PastWork, job: Job) {
    const { reason, bouts, done } = job
    const userID = personOf(work, job)
    const begin = bouts[0]?.start
    add(userID, `${kind}ToDo`)
    if (userID) {
      add(userID, `${kind}Had${reason}`)
      addPerson(userID, `${kind}Holders`)
      if (done || begin) addPerson(userID, `${kind}Workers`)
    }
    if (done) add(userID, `${kind}Done${reason}`)
    if (job.isSentBack) add(userID, `${kind}SentBack`)

    const left = departures.get(work.unitID)?.findLast(({ createTime }) => createTime <= (begin ?? 0))?.createTime
    const open = kind === 'inspect' ? job.open : reason === 'Checkout' ? left : undefined
    if (begin && open) {
      add(userID, `${kind}Waits`)
      add(userID, `${kind}WaitSeconds`, begin - open)
    }

    const seconds = secondsOf(job)
    if (seconds === undefined) return
    // Where somebody else was at it, too, it doesn't tell how long she takes.
    const alone = bouts.every(bout => bout.userID === userID) ? userID : null
    add(alone, `${kind}Timed${reason}`)
    add(alone, `${kind}Seconds${reason}`, seconds)
    if (kind !== 'clean' || !userID) return
    const had = work.holders.findLast(one => one.userID === userID && one.createTime <= done!.time)
    add(userID, 'turns')
    add(userID, 'turnSeconds', done!.time - Math.max(had?.createTime ?? 0, visits.get(userID)?.[0]?.start ?? 0))
  }

  /** As the room was found: when it is looked at again, its faults have been mended. */
  function countAccuracy({ ID }: PastWork, jobs: Job[]) {
    jobs.forEach(({ done }, at) => {
      const since = jobs[at - 1]?.done?.time ?? 0
      const first = results.get(ID)?.find(({ createTime }) => createTime > since)
      const judged = first ? first.done + first.problem : 0
      if (!judged || first!.createTime > (done?.time ?? Infinity)) return
      add(null, `accuracy${accuracies[Math.floor((10 * first!.done) / judged)]!}`)
    })
  }

  function countCredits(work: PastWork, job: Job) {
    const userID = personOf(work, job)
    if (!userID) return
    const { ID, credits, conditions } = work
    add(userID, 'creditsHad', credits)
    if (job.done) add(userID, 'creditsDone', credits)
    if (conditions.includes('checkout')) add(userID, 'creditsCheckout', credits)
    else if (conditions.includes('stay')) add(userID, 'creditsStay', credits)
    if (work.status === 'delay') add(userID, 'creditsLeftAlone', credits)
    for (const label of labels.get(ID) ?? []) tally.addLabel(userID, label.labelID, label.credits)
  }

  for (const { work, kind, jobs } of all) {
    const current = jobs.at(-1)
    if (!current) continue
    countCredits(work, current)
    if (!kind) continue
    for (const job of jobs) countJob(kind, work, job)
    if (kind === 'inspect') countAccuracy(work, jobs)
    if (work.status === 'delay') add(personOf(work, current), `${kind}LeftAlone`)
  }
  for (const [userID, own] of visits) {
    for (const { kind, seconds } of waysBetween(own, (start, end) => worked(userID, start, end))) {
      add(userID, `${kind}Gaps`)
      add(userID, `${kind}GapSeconds`, seconds)
    }
  }
  return { people: tally.people, labels: tally.labels }
}
