/** The states of a work. The last two are met in overviews only. */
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

/** What one does with a work. "rework" is what an inspector sends to the work before hers. */
export const workSteps = ['in_progress', 'paused', 'abort', 'open', 'done', 'delay', 'remove_dnd', 'rework'] as const
export type WorkStep = (typeof workSteps)[number]

/** Nobody is at it, and it isn't done. */
export const isToDo = (status: WorkStatus) => ['open', 'rework', 'failed', 'waiting', 'delay'].includes(status)
/** Whoever did it has said so; an inspection may still follow. */
export const isFinished = (status: WorkStatus) => status === 'done' || status === 'inspection_pending'
/** Somebody is at it, or has done it. */
export const isBegun = (status: WorkStatus) => status === 'in_progress' || status === 'paused' || isFinished(status)

/** Whoever has it can do something about it today: it is neither finished nor waits for the work before it. */
export const isToGo = (status: WorkStatus, isFollowUp: boolean) =>
  !isFinished(status) && status !== 'inactive' && !(status === 'waiting' && isFollowUp)

export interface Standing {
  status: WorkStatus
  /** May finish and reopen it. */
  mayChange: boolean
  /** May start and pause it. */
  maySet: boolean
  /** The hotel does without the button that starts. */
  hidesStart?: boolean
  /** That of the work before this one. */
  previous?: WorkStatus
  isOccupied: boolean
  isDnd: boolean
  /** It is of another day than today: what was begun can still be ended. */
  isOfOtherDay?: boolean
}

const ending: WorkStep[] = ['done', 'paused', 'in_progress', 'abort']

/** The steps that are open to somebody, in the order of their buttons. */
export function offeredSteps(of: Standing): WorkStep[] {
  const { status, mayChange, maySet, hidesStart = false, previous, isOccupied, isDnd, isOfOtherDay } = of
  const isAtIt = status === 'in_progress' || status === 'paused'
  const steps: Partial<Record<WorkStep, boolean>> = {
    done: mayChange && (status === 'in_progress' || (isToDo(status) && (hidesStart || !maySet))),
    open: mayChange && isFinished(status),
    in_progress: maySet && (status === 'paused' || (isToDo(status) && !hidesStart)),
    paused: maySet && status === 'in_progress',
    delay: isOccupied && !isDnd,
    remove_dnd: isDnd,
    rework: mayChange && previous !== undefined && isFinished(previous),
    abort: (status === 'paused' && (maySet || mayChange)) || (status === 'in_progress' && mayChange),
  }
  return workSteps
    .filter(step => steps[step] && (!isOfOtherDay || (isAtIt && ending.includes(step))))
    .sort((a, b) => order.indexOf(a) - order.indexOf(b))
}
const order: WorkStep[] = ['done', 'open', 'in_progress', 'paused', 'delay', 'remove_dnd', 'rework', 'abort']

export interface Chain {
  status: WorkStatus
  /** Cleaning makes a room clean, inspecting it makes it inspected; other work leaves it as it is. */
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

/** What follows from a step, for the work, those before and after it, and the room. */
export function follow(step: WorkStep, { status, makes, previous, followUp }: Chain): Outcome {
  switch (step) {
    case 'in_progress':
    case 'paused':
      return { status: step }
    case 'abort':
      return { status: 'open' }
    case 'delay':
      // What is finished, or has to wait for the guest to leave, stays so behind a closed door.
      return { status: isFinished(status) || status === 'waiting' ? status : 'delay', isDnd: true }
    case 'remove_dnd':
      return { status: status === 'delay' ? 'open' : status, isDnd: false }
    case 'done':
      if (followUp) return { status: 'inspection_pending', followUp: 'open', room: makes }
      return { status: 'done', ...(previous && { previous: 'done' as const }), room: makes }
    case 'open':
      return {
        status: 'open',
        ...(followUp && { followUp: 'waiting' as const }),
        ...(previous === 'done' && { previous: 'inspection_pending' as const }),
        room: makes && (makes === 'inspected' ? 'clean' : 'dirty'),
      }
    case 'rework':
      return { status: 'rework', ...(followUp && { followUp: 'waiting' as const }), room: makes && 'pickup' }
  }
}
