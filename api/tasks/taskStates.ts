import type { TaskActionName } from './taskActions.ts'

export type TaskState = 'pending' | 'inEvaluation' | 'inDispatch' | 'inProgress' | 'inProcess' | 'expired' | 'done'

/** Whether one recipient has to complete the task, every recipient separately, or all of them together. */
export type FinishType = 'one' | 'all' | 'coop'

/** Progress of a recipient. An "inactive" one has left the task. */
export type RecipientState = 'pending' | 'inProgress' | 'inProcess' | 'inEvaluation' | 'done' | 'inactive'

export interface Recipient {
  userID: number
  state: RecipientState
  /** Whether the recipient is on holiday or ill. */
  isAway?: boolean
}

/** Everything on which a task's state and the available actions depend. */
export interface TaskProgress {
  createrID: number
  finishType: FinishType
  needsAcception: boolean
  needsEvaluation: boolean
  needsResult: boolean
  /** Whether a dispatcher still has to assign the task. */
  inDispatch: boolean
  /**
   * Set for an entry of a custom tool, such as lost property. Any recipient can complete it, even if somebody else has
   * accepted it: the owner may come when that user isn't there.
   */
  isToolEntry?: boolean
  /** Whether the task is done. Only used if it has no active recipients, whose states tell this otherwise. */
  isDone: boolean
  recipients: Recipient[]
}

/** Target of an action: the ID of a recipient, or "global" for the whole task. */
export type ActionTarget = number | 'global'

export const recipientStateOrder = ['pending', 'inProgress', 'inProcess', 'inEvaluation', 'done'] as const

export const activeRecipientsOf = (progress: TaskProgress) =>
  progress.recipients.filter(({ state }) => state !== 'inactive')

/**
 * Returns the state in which a recipient starts. Authors needn't accept their own tasks, unless another recipient could
 * do it instead.
 */
export function initialStateOf(progress: TaskProgress, userID: number): RecipientState {
  if (!progress.needsAcception) return 'inProgress'
  const canAnotherDoIt = progress.finishType === 'one' && activeRecipientsOf(progress).length !== 1
  const isOwnTask = userID === progress.createrID && !canAnotherDoIt
  return isOwnTask ? 'inProgress' : 'pending'
}

/** Actions with which a recipient makes progress, by their current state. */
export const openActions = {
  pending: ['accept'],
  inProgress: ['do', 'process'],
  inProcess: ['do'],
} satisfies Partial<Record<RecipientState, TaskActionName[]>>

export type OpenState = keyof typeof openActions

export const isOpenState = (state: RecipientState): state is OpenState => Object.hasOwn(openActions, state)

export const isOpen = ({ state }: Pick<Recipient, 'state'>) => isOpenState(state)

export function taskStateOf(progress: TaskProgress): Exclude<TaskState, 'expired'> {
  if (progress.inDispatch) return 'inDispatch'
  const states = new Set(activeRecipientsOf(progress).map(({ state }) => state))
  if (!states.size) return progress.isDone ? 'done' : 'inProgress'
  const furthest = recipientStateOrder.findLast(step => states.has(step))!
  if (progress.finishType !== 'all' || states.size === 1) return furthest
  // If every recipient has to complete the task and their states differ, it is "inEvaluation" once all have finished,
  // "inProcess" once somebody has started, and "inProgress" before.
  if (!states.has('pending') && !states.has('inProgress') && !states.has('inProcess')) return 'inEvaluation'
  return furthest === 'inProgress' ? 'inProgress' : 'inProcess'
}

/** Returns "expired" for a task that nobody has started by its deadline. A task in progress keeps its state. */
export function displayedState(state: TaskState, deadline: number, now: number): TaskState {
  const isStarted = state !== 'pending' && state !== 'inProgress'
  const isOverdue = deadline && deadline < now
  return isOverdue && !isStarted ? 'expired' : state
}

/** Returns the new state of a recipient after an action, or null if the action doesn't change it. */
function nextState(
  progress: TaskProgress,
  action: string,
  state: RecipientState,
  actorID: number,
): RecipientState | null {
  const hasOpenState = isOpen({ state })
  // Authors needn't confirm their own result.
  const needsEvaluation = progress.needsEvaluation && actorID !== progress.createrID
  switch (action) {
    case 'accept':
      return state === 'pending' ? 'inProgress' : null
    case 'process':
      return hasOpenState ? 'inProcess' : null
    case 'do':
      if (!hasOpenState) return null
      return needsEvaluation ? 'inEvaluation' : 'done'
    case 'finish':
      return state === 'inEvaluation' ? 'done' : null
    case 'regress':
      return state === 'inEvaluation' ? 'inProgress' : null
    case 'reopen':
      return state === 'done' ? 'inProgress' : null
    case 'cancel':
      return hasOpenState ? 'inactive' : null
    default:
      return null
  }
}

/** Actions that change the state of all recipients at once. */
const sharedActions: Record<FinishType, string[]> = {
  one: ['finish', 'regress', 'reopen'],
  all: [],
  coop: ['do', 'finish', 'regress', 'reopen'],
}

/** Applies an action and returns the new states of all recipients. */
export function applyAction(
  progress: TaskProgress,
  action: string,
  target: ActionTarget,
  actorID: number,
): TaskProgress {
  if (action === 'dispatch') {
    const recipients = progress.recipients.map(recipient => ({
      ...recipient,
      state: initialStateOf(progress, recipient.userID),
    }))
    return { ...progress, inDispatch: false, recipients }
  }
  // Without active recipients, only `isDone` tells the state of the task.
  if (!activeRecipientsOf(progress).length) {
    const staysDone = progress.isDone && action !== 'reopen'
    return { ...progress, isDone: action === 'do' || staysDone }
  }
  const isForAll = target === 'global' || sharedActions[progress.finishType].includes(action)
  const recipients = progress.recipients.map(recipient => {
    if (!isForAll && recipient.userID !== target) return recipient
    const state = nextState(progress, action, recipient.state, actorID) ?? recipient.state
    return { ...recipient, state }
  })
  return { ...progress, recipients }
}
