import type { WorkFlag } from '../../../api/operations/works/records.ts'
import { isAdditional } from '../../../api/operations/works/statusTexts.ts'
import { isFinished, type WorkStatus } from '../../../api/operations/works/steps.ts'
import type { kinds, reasons } from './schema.ts'

export type Kind = (typeof kinds)[number]
export type Reason = (typeof reasons)[number]

/** A work item of a past day, with all data from which its metrics are calculated. */
export interface PastWork {
  ID: number
  unitID: number
  routineType: string
  status: WorkStatus
  conditions: string
  flags: string
  credits: number
  changes: { newStatus: WorkStatus | 'abort'; userID: number | null; conditions: string | null; createTime: number }[]
  /** The assignees in chronological order; null if it was unassigned. */
  assignments: { userID: number | null; createTime: number }[]
}

interface WorkPeriod {
  userID: number | null
  start: number
  /** Unix seconds. Undefined while the work is in progress. */
  end?: number
}

/**
 * The work in a room for one reason, including interruptions and rework. If a room is cleaned for a guest who stays,
 * and again because the guest then left, these are two jobs.
 */
export interface Job {
  reason: Reason
  periods: WorkPeriod[]
  /** When the work could have been started. */
  readyTime?: number
  done?: { userID: number | null; time: number }
  neededRework: boolean
}

/**
 * Returns whether a work is the cleaning or the inspection of a room. Undefined for public areas, and for additional
 * work such as bringing a cot.
 */
export function kindOf({ routineType, conditions, flags }: PastWork): Kind | undefined {
  if (conditions === 'commonArea' || isAdditional({ flags: flags.split(',') as WorkFlag[] })) return undefined
  if (routineType === 'housekeeping') return 'clean'
  return routineType === 'inspection' ? 'inspect' : undefined
}

/** Returns why a room is cleaned. "Previous" means that the guest left on an earlier day. */
function reasonOf(conditions: string, flags: string): Reason {
  if (conditions.includes('checkout')) return flags.includes('hasDeparture') ? 'Checkout' : 'Previous'
  return conditions.includes('stay') ? 'Stay' : 'Arrival'
}

const isDone = (status: PastWork['changes'][number]['newStatus']) => status !== 'abort' && isFinished(status)

/**
 * Splits the history of a work item into jobs. A finished job that is reopened continues if the reason is the same
 * (rework). If the reason has changed (the guest has left), a new job begins.
 */
export function splitIntoJobs({ conditions, flags, changes }: PastWork): Job[] {
  const createJob = (reason: Reason): Job => ({ reason, periods: [], neededRework: false })
  const currentReason = reasonOf(conditions, flags)
  let job = createJob(currentReason)
  const jobs = [job]
  for (const { newStatus, userID, createTime: time, conditions: conditionsThen } of changes) {
    const reason = reasonOf(conditionsThen ?? conditions, flags)
    // Any change ends the period in which somebody was working.
    const lastPeriod = job.periods.at(-1)
    if (lastPeriod) lastPeriod.end ??= time
    if (isDone(newStatus)) {
      // Approving a finished job doesn't finish it again.
      if (job.done) continue
      job.reason = reason
      job.done = { userID, time }
      continue
    }

    if (job.done && reason !== job.reason) {
      job = createJob(reason)
      jobs.push(job)
    }
    job.done = undefined
    if (newStatus === 'in_progress') job.periods.push({ userID, start: time })
    if (newStatus === 'open' && !job.periods.length) job.readyTime = time
    if (newStatus === 'rework') job.neededRework = true
  }
  // An unfinished job gets the current reason, since the guest may have left in the meantime.
  if (!job.done) job.reason = currentReason
  return jobs
}

/** Returns the rooms where everything that was finished has been reopened. */
export function reopenedRooms(works: PastWork[], kind: Kind): number[] {
  const reopenedWorks = works.filter(work => {
    const wasDone = kindOf(work) === kind && work.changes.some(({ newStatus }) => isDone(newStatus))
    return wasDone && !splitIntoJobs(work).some(({ done }) => done)
  })
  return reopenedWorks.map(({ unitID }) => unitID)
}

/**
 * Returns the user for whom a job counts, or null for the hotel alone. The first rule that applies wins:
 *
 * 1. Unfinished: the last assignee, even if the work was unassigned later.
 * 2. Finished by a user who had also started it: this user.
 * 3. Finished by anybody else, such as a supervisor: the assignee at that time.
 *
 * `sumWorks()` has a table of examples.
 */
export function userOfJob({ assignments }: PastWork, { periods, done }: Job): number | null {
  if (!done) return assignments.findLast(({ userID }) => userID)?.userID ?? null
  if (done.userID && periods.some(({ userID }) => userID === done.userID)) return done.userID
  return assignments.findLast(({ createTime }) => createTime <= done.time)?.userID ?? null
}
