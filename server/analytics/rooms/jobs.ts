import type { WorkFlag } from '../../../api/operations/works/records.ts'
import { isAdditional } from '../../../api/operations/works/statusTexts.ts'
import { isFinished, type WorkStatus } from '../../../api/operations/works/steps.ts'
import type { kinds, reasons } from './schema.ts'

export type Kind = (typeof kinds)[number]
export type Reason = (typeof reasons)[number]

/** A work with all that is known of its day. */
export interface PastWork {
  ID: number
  unitID: number
  routineType: string
  status: WorkStatus
  conditions: string
  flags: string
  credits: number
  changes: { newStatus: WorkStatus | 'abort'; userID: number | null; conditions: string | null; createTime: number }[]
  /** Who had it, one after the other; nobody where it was taken away. */
  holders: { userID: number | null; createTime: number }[]
}

interface Bout {
  userID: number | null
  start: number
  /** None while she is at it. */
  end?: number
}

/**
 * What was to be done in a room for one reason, however often somebody was interrupted or sent back. A room that was
 * cleaned for a guest who then left is cleaned again: that is another job.
 */
export interface Job {
  reason: Reason
  bouts: Bout[]
  /** When it could be begun. */
  open?: number
  done?: { userID: number | null; time: number }
  isSentBack: boolean
}

/** Only rooms are counted, not the lobby, and not when somebody only brings a cot. */
export function kindOf({ routineType, conditions, flags }: PastWork): Kind | undefined {
  if (conditions === 'commonArea' || isAdditional({ flags: flags.split(',') as WorkFlag[] })) return undefined
  return routineType === 'housekeeping' ? 'clean' : routineType === 'inspection' ? 'inspect' : undefined
}

function reasonOf(conditions: string, flags: string): Reason {
  if (conditions.includes('checkout')) return flags.includes('hasDeparture') ? 'Checkout' : 'Previous'
  return conditions.includes('stay') ? 'Stay' : 'Arrival'
}

const isDone = (status: PastWork['changes'][number]['newStatus']) => status !== 'abort' && isFinished(status)

export function jobsOf({ conditions, flags, changes }: PastWork): Job[] {
  const begin = (reason: Reason): Job => ({ reason, bouts: [], isSentBack: false })
  const now = reasonOf(conditions, flags)
  let job = begin(now)
  const jobs = [job]
  for (const { newStatus, userID, createTime: time, conditions: then } of changes) {
    const reason = reasonOf(then ?? conditions, flags)
    const last = job.bouts.at(-1)
    if (last) last.end ??= time
    if (isDone(newStatus)) {
      if (!job.done) Object.assign(job, { reason, done: { userID, time } })
      continue
    }
    if (job.done && reason !== job.reason) jobs.push((job = begin(reason)))
    job.done = undefined
    if (newStatus === 'in_progress') job.bouts.push({ userID, start: time })
    if (newStatus === 'open' && !job.bouts.length) job.open = time
    if (newStatus === 'rework') job.isSentBack = true
  }
  if (!job.done) job.reason = now
  return jobs
}

/** The rooms in which all that was finished has been taken back. */
export const reopened = (works: PastWork[], kind: Kind): number[] =>
  works
    .filter(work => kindOf(work) === kind && work.changes.some(({ newStatus }) => isDone(newStatus)))
    .filter(work => !jobsOf(work).some(({ done }) => done))
    .map(({ unitID }) => unitID)

/** Whose job it was: who finished it, or else who had it last. */
export function personOf({ holders }: PastWork, { bouts, done }: Job): number | null {
  if (!done) return holders.findLast(({ userID }) => userID)?.userID ?? null
  // A supervisor may say that a room is clean without having cleaned it.
  if (done.userID && bouts.some(({ userID }) => userID === done.userID)) return done.userID
  return holders.findLast(({ createTime }) => createTime <= done.time)?.userID ?? null
}
