/** Statuses of a work. The last two only occur in overviews. */
export const workStatuses = [
  'waiting',
  'delay',
  'open',
  'in_progress',
  'paused',
  'inspection_pending',
  'rework',
  'failed',
  'done',
  'inactive',
  'unassigned',
] as const
export type WorkStatus = (typeof workStatuses)[number]

/**
 * Actions that change the status of a work. "rework" belongs to an inspection: it reopens the cleaning that was
 * inspected.
 */
export const workSteps = ['in_progress', 'paused', 'abort', 'open', 'done', 'delay', 'remove_dnd', 'rework'] as const
export type WorkStep = (typeof workSteps)[number]

/** Whether the work is neither in progress nor finished. */
export const isToDo = (status: WorkStatus) => ['open', 'rework', 'failed', 'waiting', 'delay'].includes(status)
/** Whether the work is finished. An inspection may still follow. */
export const isFinished = (status: WorkStatus) => status === 'done' || status === 'inspection_pending'
/** Whether somebody has started or finished the work. */
export const isStarted = (status: WorkStatus) => status === 'in_progress' || status === 'paused' || isFinished(status)

/** Whether the assignee can do something today: the work is neither finished nor waiting for the previous one. */
export const isActionable = (status: WorkStatus, isFollowUp: boolean) =>
  !isFinished(status) && status !== 'inactive' && !(status === 'waiting' && isFollowUp)

export interface StepConditions {
  status: WorkStatus
  /** Whether the user may finish and reopen the work. */
  mayChange: boolean
  /** Whether the user may start and pause the work. */
  maySet: boolean
  /** The hotel has disabled the start button. */
  hidesStart?: boolean
  /** Status of the work before this one, such as the cleaning before an inspection. */
  previous?: WorkStatus
  isOccupied: boolean
  isDnd: boolean
  /** The work isn't planned for today. If it was started, it can still be finished. */
  isOfOtherDay?: boolean
}

/** All steps, in the order of their buttons. */
const buttonOrder: WorkStep[] = ['done', 'open', 'in_progress', 'paused', 'delay', 'remove_dnd', 'rework', 'abort']
const endingSteps: WorkStep[] = ['done', 'paused', 'in_progress', 'abort']

/** Returns the steps that a user can take, in the order of their buttons. */
export function availableSteps(conditions: StepConditions): WorkStep[] {
  const { status, isOfOtherDay } = conditions
  const steps = buttonOrder.filter(step => isPossible(step, conditions))
  if (!isOfOtherDay) return steps
  const isOngoing = status === 'in_progress' || status === 'paused'
  return isOngoing ? steps.filter(step => endingSteps.includes(step)) : []
}

/** Whether a step is possible on the day for which the work is planned. */
function isPossible(step: WorkStep, conditions: StepConditions): boolean {
  const { status, mayChange, maySet, hidesStart = false, previous, isOccupied, isDnd } = conditions
  switch (step) {
    case 'done': {
      // Users without a start button can finish the work at once.
      const needsNoStart = isToDo(status) && (hidesStart || !maySet)
      return mayChange && (status === 'in_progress' || needsNoStart)
    }
    case 'open':
      return mayChange && isFinished(status)
    case 'in_progress':
      return maySet && (status === 'paused' || (isToDo(status) && !hidesStart))
    case 'paused':
      return maySet && status === 'in_progress'
    case 'delay':
      return isOccupied && !isDnd
    case 'remove_dnd':
      return isDnd
    case 'rework':
      return mayChange && previous !== undefined && isFinished(previous)
    case 'abort':
      if (status === 'paused') return maySet || mayChange
      return status === 'in_progress' && mayChange
  }
}

export interface WorkChain {
  status: WorkStatus
  /** Status of the room after this work; missing if the work doesn't change it. */
  makes?: 'clean' | 'inspected'
  previous?: WorkStatus
  followUp?: WorkStatus
}

export interface Outcome {
  status: WorkStatus
  previous?: WorkStatus
  followUp?: WorkStatus
  room?: 'dirty' | 'clean' | 'inspected' | 'pickup'
  isDnd?: boolean
}

/** Returns the effects of a step on the work, on the previous and the next one, and on the room. */
export function stepOutcome(step: WorkStep, { status, makes, previous, followUp }: WorkChain): Outcome {
  switch (step) {
    case 'in_progress':
    case 'paused':
      return { status: step }
    case 'abort':
      return { status: 'open' }
    case 'delay': {
      // A work keeps its status if it is finished, waits for the guest to leave, or is in a closed room.
      const keepsStatus = isFinished(status) || status === 'waiting' || status === 'inactive'
      return { status: keepsStatus ? status : 'delay', isDnd: true }
    }
    case 'remove_dnd':
      return { status: status === 'delay' ? 'open' : status, isDnd: false }
    case 'done':
      if (followUp) return { status: 'inspection_pending', followUp: 'open', room: makes }
      return { status: 'done', previous: previous && 'done', room: makes }
    case 'open':
      return {
        status: 'open',
        followUp: followUp && 'waiting',
        previous: previous === 'done' ? 'inspection_pending' : undefined,
        // If an inspection is reopened, the room stays clean.
        room: makes && (makes === 'inspected' ? 'clean' : 'dirty'),
      }
    case 'rework':
      return { status: 'rework', followUp: followUp && 'waiting', room: makes && 'pickup' }
  }
}
