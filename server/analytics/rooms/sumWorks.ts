import { maxSessionSeconds, workedSeconds, type Break } from '../../operations/times/breaks.ts'
import { splitIntoJobs, kindOf, userOfJob, type Job, type Kind, type PastWork } from './jobs.ts'
import { accuracies } from './schema.ts'
import { createTally, type Tally } from './tally.ts'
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
  const worksWithJobs = works.map(work => ({ work, kind: kindOf(work), jobs: countedJobs(work) }))
  const visits = visitsOf(worksWithJobs)
  const secondsWithoutBreaks = workedSeconds(breaks)

  for (const { work, kind, jobs } of worksWithJobs) {
    const lastJob = jobs.at(-1)
    if (!lastJob) continue
    countCredits(tally, work, lastJob, labels.get(work.ID) ?? [])
    // Additional work, such as bringing a cot, only has credits.
    if (!kind) continue
    for (const job of jobs) {
      const userID = userOfJob(work, job)
      countJob(tally, kind, userID, job)
      countWait(tally, kind, userID, job, departures.get(work.unitID) ?? [])
      const seconds = durationOf(job, secondsWithoutBreaks)
      if (seconds === undefined) continue
      countDuration(tally, kind, userID, job, seconds)
      if (kind === 'clean' && userID) countTurn(tally, userID, work, job, visits.get(userID) ?? [])
    }
    if (kind === 'inspect') countAccuracy(tally, jobs, results.get(work.ID) ?? [])
    if (work.status === 'delay') tally.add(userOfJob(work, lastJob), `${kind}LeftAlone`)
  }
  for (const [userID, userVisits] of visits) {
    const gaps = gapsBetween(userVisits, (start, end) => secondsWithoutBreaks(userID, start, end))
    for (const { kind, seconds } of gaps) {
      tally.add(userID, `${kind}Gaps`)
      tally.add(userID, `${kind}GapSeconds`, seconds)
    }
  }
  return { people: tally.people, labels: tally.labels }
}

/** Returns the jobs of a work that count. Closed rooms don't have to be cleaned. */
const countedJobs = (work: PastWork): Job[] =>
  splitIntoJobs(work).filter(({ done }) => done || work.status !== 'inactive')

/** Adds the credits of a work, for the user of its last job. */
function countCredits(tally: Tally, work: PastWork, lastJob: Job, labels: { labelID: number; credits: number }[]) {
  const userID = userOfJob(work, lastJob)
  if (!userID) return
  const { credits, conditions } = work
  tally.add(userID, 'creditsHad', credits)
  if (lastJob.done) tally.add(userID, 'creditsDone', credits)
  if (conditions.includes('checkout')) tally.add(userID, 'creditsCheckout', credits)
  else if (conditions.includes('stay')) tally.add(userID, 'creditsStay', credits)
  if (work.status === 'delay') tally.add(userID, 'creditsLeftAlone', credits)
  for (const label of labels) tally.addLabel(userID, label.labelID, label.credits)
}

/** Counts a job, whether it was finished or not. */
function countJob(tally: Tally, kind: Kind, userID: number | null, { reason, periods, done, neededRework }: Job) {
  tally.add(userID, `${kind}ToDo`)
  if (userID) {
    tally.add(userID, `${kind}Had${reason}`)
    tally.addPerson(userID, `${kind}Holders`)
    if (done || periods.length) tally.addPerson(userID, `${kind}Workers`)
  }
  if (done) tally.add(userID, `${kind}Done${reason}`)
  if (neededRework) tally.add(userID, `${kind}SentBack`)
}

/**
 * Counts how long a room waited: for its inspection since it was cleaned, or for its cleaning since the guest left on
 * this day.
 */
function countWait(
  tally: Tally,
  kind: Kind,
  userID: number | null,
  { reason, periods, readyTime: cleanTime }: Job,
  departures: { createTime: number }[],
) {
  const startTime = periods[0]?.start
  if (!startTime) return
  let readyTime: number | undefined
  if (kind === 'inspect') readyTime = cleanTime
  else if (reason === 'Checkout') {
    readyTime = departures.findLast(({ createTime }) => createTime <= startTime)?.createTime
  }
  if (!readyTime) return
  tally.add(userID, `${kind}Waits`)
  tally.add(userID, `${kind}WaitSeconds`, startTime - readyTime)
}

/**
 * Returns the duration of a job without breaks, in seconds. Undefined if nobody marked it as started, or if the
 * duration is implausible.
 */
function durationOf({ periods, done }: Job, secondsWithoutBreaks: ReturnType<typeof workedSeconds>) {
  if (!done || !periods.length) return undefined
  const durations = periods.map(({ userID, start, end = done.time }) => secondsWithoutBreaks(userID, start, end))
  if (durations.some(seconds => seconds > maxSessionSeconds)) return undefined
  return durations.reduce((sum, seconds) => sum + seconds, 0)
}

function countDuration(tally: Tally, kind: Kind, userID: number | null, { reason, periods }: Job, seconds: number) {
  // If several users worked on the job, the duration counts for none of them, only for the hotel.
  const workedAlone = periods.every(period => period.userID === userID)
  const onlyUserID = workedAlone ? userID : null
  tally.add(onlyUserID, `${kind}Timed${reason}`)
  tally.add(onlyUserID, `${kind}Seconds${reason}`, seconds)
}

/** Counts the time from when the user had a cleaning, or from when they began to work on this day, until it was done. */
function countTurn(
  tally: Tally,
  userID: number,
  { assignments }: PastWork,
  { done }: Job,
  userVisits: { start: number }[],
) {
  const doneTime = done!.time
  const assignment = assignments.findLast(
    ({ userID: assigneeID, createTime }) => assigneeID === userID && createTime <= doneTime,
  )
  const startTime = Math.max(assignment?.createTime ?? 0, userVisits[0]?.start ?? 0)
  tally.add(userID, 'turns')
  tally.add(userID, 'turnSeconds', doneTime - startTime)
}

/**
 * Counts the accuracy of each cleaning, from the results of its inspection. Only the first result counts, since
 * problems are fixed before the next one.
 */
function countAccuracy(tally: Tally, jobs: Job[], results: { done: number; problem: number; createTime: number }[]) {
  for (const [index, { done }] of jobs.entries()) {
    const previousDoneTime = jobs[index - 1]?.done?.time ?? 0
    const firstResult = results.find(({ createTime }) => createTime > previousDoneTime)
    // The result may belong to the next job.
    if (!firstResult || firstResult.createTime > (done?.time ?? Infinity)) continue
    const checkedCount = firstResult.done + firstResult.problem
    if (!checkedCount) continue
    const tenths = Math.floor((10 * firstResult.done) / checkedCount)
    tally.add(null, `accuracy${accuracies[tenths]!}`)
  }
}
