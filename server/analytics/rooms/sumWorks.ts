import { maxSessionSeconds, workedSeconds, type Break } from '../../operations/times/breaks.ts'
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

/**
 * Adds up the work of a day for each user and for the hotel. Whatever counts for a user also counts for the hotel. Here
 * is what follows from `splitIntoJobs()` and `userOfJob()` for a room that is assigned to Ben at first:
 *
 *     Case                                                Room for          Duration for   Credits for
 *     Ben cleans, with interruptions                      Ben               Ben            Ben
 *     Ben starts, Cem takes over and finishes             Cem               hotel only     Cem
 *     Ben starts, a supervisor marks the room as done     Ben               Ben            Ben
 *     nobody starts, a supervisor marks it as done        Ben               nobody         Ben
 *     Ben cleans, and also does the rework                Ben, once         Ben            Ben
 *     Ben cleans, Cem does the rework                     Cem, once         hotel only     Cem
 *     Ben cleans, the guest leaves, Cem cleans again      Ben and Cem       Ben and Cem    Cem
 *     Ben starts, Cem is assigned, nobody finishes        Cem, unfinished   nobody         Cem, unfinished
 *     the room is never assigned, and nobody starts       hotel only        nobody         nobody
 *
 * - A duration counts for a user only if nobody else worked on the job. Breaks are subtracted.
 * - It doesn't count at all if the start is unknown, or if a user worked for more than four hours at a time.
 * - Credits belong to the work item, so they count only once: for the user of its last job.
 */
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

  /**
   * Returns the duration of a job without breaks. Undefined if nobody marked it as started, or if the duration is
   * implausible.
   */
  function secondsOf({ periods, done }: Job): number | undefined {
    if (!done || !periods.length) return undefined
    const secondsOfPeriods = periods.map(({ userID, start, end = done.time }) =>
      secondsWithoutBreaks(userID, start, end),
    )
    return secondsOfPeriods.some(seconds => seconds > maxSessionSeconds)
      ? undefined
      : secondsOfPeriods.reduce((sum, seconds) => sum + seconds, 0)
  }

  function countJob(kind: Kind, work: PastWork, job: Job) {
    const { reason, periods, done } = job
    const userID = userOfJob(work, job)
    const startTime = periods[0]?.start
    add(userID, `${kind}ToDo`)
    if (userID) {
      add(userID, `${kind}Had${reason}`)
      addPerson(userID, `${kind}Holders`)
      if (done || startTime) addPerson(userID, `${kind}Workers`)
    }
    if (done) add(userID, `${kind}Done${reason}`)
    if (job.neededRework) add(userID, `${kind}SentBack`)

    const departureTime = departures
      .get(work.unitID)
      ?.findLast(({ createTime }) => createTime <= (startTime ?? 0))?.createTime
    const readyTime = kind === 'inspect' ? job.readyTime : reason === 'Checkout' ? departureTime : undefined
    if (startTime && readyTime) {
      add(userID, `${kind}Waits`)
      add(userID, `${kind}WaitSeconds`, startTime - readyTime)
    }

    const seconds = secondsOf(job)
    if (seconds === undefined) return
    // If several users worked on the job, the duration counts for none of them, only for the hotel.
    const onlyUserID = periods.every(period => period.userID === userID) ? userID : null
    add(onlyUserID, `${kind}Timed${reason}`)
    add(onlyUserID, `${kind}Seconds${reason}`, seconds)
    if (kind !== 'clean' || !userID) return
    const assignment = work.assignments.findLast(
      assignment => assignment.userID === userID && assignment.createTime <= done!.time,
    )
    add(userID, 'turns')
    add(userID, 'turnSeconds', done!.time - Math.max(assignment?.createTime ?? 0, visits.get(userID)?.[0]?.start ?? 0))
  }

  /**
   * Counts the accuracy of each cleaning, from the results of its inspection. Only the first result counts, since
   * problems are fixed before the next one.
   */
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
