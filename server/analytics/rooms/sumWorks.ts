import { longestBout, workedSeconds, type Break } from '../../operations/times/breaks.ts'
import { splitIntoJobs, kindOf, userOfJob, type Job, type Kind, type PastWork } from './jobs.ts'
import { accuracies } from './schema.ts'
import { createTally } from './tally.ts'
import { visitsOf, gapsBetween } from './visits.ts'

export interface PastDay {
  works: PastWork[]
  /** When guests left, by room ID. */
  departures: Map<number, { createTime: number }[]>
  breaks: Break[]
  /** The result of each inspection, by work ID. */
  results: Map<number, { done: number; problem: number; createTime: number }[]>
  /** Credits that were added by labels, by work ID. */
  labels: Map<number, { labelID: number; credits: number }[]>
}

/** Adds up the work of a day for each user and for the hotel. */
export function sumWorks({ works, departures, breaks, results, labels }: PastDay) {
  const tally = createTally()
  const { add, addPerson } = tally
  const all = works.map(work => {
    const jobs = splitIntoJobs(work)
    // Closed rooms don't have to be cleaned.
    return { work, kind: kindOf(work), jobs: jobs.filter(({ done }) => done || work.status !== 'inactive') }
  })
  const visits = visitsOf(all)
  const secondsWithoutBreaks = workedSeconds(breaks)

  /** Returns undefined if nobody marked the work as started, or if the duration is implausible. */
  function secondsOf({ periods, done }: Job): number | undefined {
    if (!done || !periods.length) return undefined
    const each = periods.map(({ userID, start, end = done.time }) => secondsWithoutBreaks(userID, start, end))
    return each.some(seconds => seconds > longestBout) ? undefined : each.reduce((sum, seconds) => sum + seconds, 0)
  }

  function countJob(kind: Kind, work: PastWork, job: Job) {
    const { reason, periods, done } = job
    const userID = userOfJob(work, job)
    const begin = periods[0]?.start
    add(userID, `${kind}ToDo`)
    if (userID) {
      add(userID, `${kind}Had${reason}`)
      addPerson(userID, `${kind}Holders`)
      if (done || begin) addPerson(userID, `${kind}Workers`)
    }
    if (done) add(userID, `${kind}Done${reason}`)
    if (job.neededRework) add(userID, `${kind}SentBack`)

    const departureTime = departures
      .get(work.unitID)
      ?.findLast(({ createTime }) => createTime <= (begin ?? 0))?.createTime
    const readyTime = kind === 'inspect' ? job.readyTime : reason === 'Checkout' ? departureTime : undefined
    if (begin && readyTime) {
      add(userID, `${kind}Waits`)
      add(userID, `${kind}WaitSeconds`, begin - readyTime)
    }

    const seconds = secondsOf(job)
    if (seconds === undefined) return
    // If several users worked on it, the duration counts for none of them, only for the hotel.
    const onlyUserID = periods.every(bout => bout.userID === userID) ? userID : null
    add(onlyUserID, `${kind}Timed${reason}`)
    add(onlyUserID, `${kind}Seconds${reason}`, seconds)
    if (kind !== 'clean' || !userID) return
    const assignment = work.assignments.findLast(
      assignment => assignment.userID === userID && assignment.createTime <= done!.time,
    )
    add(userID, 'turns')
    add(userID, 'turnSeconds', done!.time - Math.max(assignment?.createTime ?? 0, visits.get(userID)?.[0]?.start ?? 0))
  }

  /** Only the first result of each job counts, since problems are fixed before the next one. */
  function countAccuracy({ ID }: PastWork, jobs: Job[]) {
    jobs.forEach(({ done }, at) => {
      const since = jobs[at - 1]?.done?.time ?? 0
      const first = results.get(ID)?.find(({ createTime }) => createTime > since)
      const checkedCount = first ? first.done + first.problem : 0
      if (!checkedCount || first!.createTime > (done?.time ?? Infinity)) return
      add(null, `accuracy${accuracies[Math.floor((10 * first!.done) / checkedCount)]!}`)
    })
  }

  function countCredits(work: PastWork, job: Job) {
    const userID = userOfJob(work, job)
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
    if (work.status === 'delay') add(userOfJob(work, current), `${kind}LeftAlone`)
  }
  for (const [userID, own] of visits) {
    for (const { kind, seconds } of gapsBetween(own, (start, end) => secondsWithoutBreaks(userID, start, end))) {
      add(userID, `${kind}Gaps`)
      add(userID, `${kind}GapSeconds`, seconds)
    }
  }
  return { people: tally.people, labels: tally.labels }
}
