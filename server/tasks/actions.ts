import type { GenericField } from '../../api/fields.ts'
import type { TaskAction, TaskActionName, TaskActions } from '../../api/tasks/taskActions.ts'
import {
  activeRecipientsOf,
  taskStateOf,
  isOpen,
  isOpenState,
  openActions,
  type Recipient,
  type ActionTarget,
  type TaskProgress,
} from '../../api/tasks/taskStates.ts'
import { HttpError } from '../core/httpError.ts'
import type { TaskRights } from './rights.ts'

/** The user who looks at a task, and the rights that decide which actions they are offered. */
export interface Viewer extends Pick<TaskRights, 'manage' | 'dispatch'> {
  userID: number
}

type Offers = [ActionTarget, TaskActionName[]][]

/**
 * Returns a function that checks whether a recipient is too late: only one recipient has to do the task, and a
 * colleague has already accepted it. While that colleague is absent, the others can still accept it.
 */
export function createTakenCheck(progress: TaskProgress): (recipient: Recipient) => boolean {
  const hasAccepted = (recipient: Recipient) => {
    const isAbsent = recipient.isAway && isOpen(recipient)
    return recipient.state !== 'pending' && !isAbsent
  }
  const isAccepted = progress.finishType === 'one' && activeRecipientsOf(progress).some(hasAccepted)
  return ({ state }) => isAccepted && state === 'pending'
}

/** Returns what a recipient can do with their own part of the task. */
function ownActions(progress: TaskProgress, { state }: Recipient, isTaken: boolean): TaskActionName[] {
  if (state === 'done') return ['reopen']
  if (!isOpenState(state)) return []
  // Any recipient can complete the entry of a tool: see `isToolEntry`.
  if (isTaken) return progress.isToolEntry ? ['do'] : []
  // A recipient can decline only if somebody else can do the task instead.
  const canDecline = progress.finishType === 'one' && activeRecipientsOf(progress).length > 1
  return canDecline ? [...openActions[state], 'cancel'] : [...openActions[state]]
}

/** Returns what a user who manages the task can do for another recipient. */
function actionsForAnother(progress: TaskProgress, recipient: Recipient, isTaken: boolean): TaskActionName[] {
  // If the recipients complete a task together ("coop"), its result is approved or reopened for all of them, not for a
  // single one.
  const isShared = progress.finishType === 'coop' && activeRecipientsOf(progress).length > 1
  if (isShared) return isOpen(recipient) ? ['remind'] : []
  if (recipient.state === 'inEvaluation') return ['finish', 'regress']
  if (recipient.state === 'done') return ['reopen']
  return isTaken ? [] : ['do', 'remind']
}

/** Returns what a user who manages the task can do for all recipients at once. */
function actionsForAll(progress: TaskProgress): TaskActionName[] {
  const active = activeRecipientsOf(progress)
  if (!active.length) return progress.isDone ? ['reopen'] : ['do']
  // The list of a single recipient already has all actions.
  if (active.length === 1) return []
  if (active.every(recipient => recipient.state === 'done')) return ['reopen']

  const actions: TaskActionName[] = []
  if (active.some(isOpen)) actions.push('do')
  const resultCount = active.filter(recipient => recipient.state === 'inEvaluation').length
  if (resultCount > 1) actions.push('finish', 'regress')
  return actions
}

/** Returns the actions that the user is offered, by their target. Some lists may be empty. */
function offers(progress: TaskProgress, viewer: Viewer): Offers {
  if (progress.inDispatch) return viewer.dispatch ? [['global', dispatchActions(progress)]] : []

  // If one recipient is enough, or all complete the task together, then a completed task is over for everybody.
  const isOver = progress.finishType !== 'all' && ['inEvaluation', 'done'].includes(taskStateOf(progress))
  const isTaken = createTakenCheck(progress)
  const lists: Offers = []
  for (const recipient of activeRecipientsOf(progress)) {
    if (isOver && isOpen(recipient)) continue
    let actions: TaskActionName[] = []
    if (recipient.userID === viewer.userID) actions = ownActions(progress, recipient, isTaken(recipient))
    else if (viewer.manage) actions = actionsForAnother(progress, recipient, isTaken(recipient))
    lists.push([recipient.userID, actions])
  }
  const isOfferedForAll = !isOver || progress.finishType === 'coop' || !lists.length
  if (viewer.manage && isOfferedForAll) lists.push(['global', actionsForAll(progress)])
  return lists
}

/** Without recipients, the dispatcher has to choose some first. */
const dispatchActions = ({ recipients }: TaskProgress): TaskActionName[] =>
  recipients.length ? ['dispatch', 'dispatchWithChanges'] : ['dispatchWithChanges']

/** Input fields that a tool defines for an action, by the action's name. */
export type ActionFields = Partial<Record<string, GenericField[]>>

/** Returns the actions that the user is offered: for each recipient, and for the whole task ("global"). */
export function offeredActions(progress: TaskProgress, viewer: Viewer, fields: ActionFields = {}): TaskActions {
  // Responses leave out fields that are undefined.
  const describe = (action: TaskActionName): TaskAction => ({
    action,
    needsResult: action === 'do' && progress.needsResult,
    additionalFields: fields[action],
  })
  const lists = offers(progress, viewer).filter(([, actions]) => actions.length)
  const elements = Object.fromEntries(lists.map(([target, actions]) => [target, actions.map(describe)]))
  return { length: lists.length, elements }
}

/** Error if a status action isn't possible any more. The app explains that somebody else was probably faster. */
export const invalidAction = () => new HttpError(409, 'INVALID_ACTION', { errors: 'INVALID_ACTION' })

/**
 * Returns the target of an action that the user is offered: a recipient, or "global" for the whole task. Returns
 * undefined if the action isn't offered. If the request names no target, the user's own actions come first, then
 * "global".
 */
export function findOffer(
  progress: TaskProgress,
  viewer: Viewer,
  action: string,
  requestedTarget?: ActionTarget,
): ActionTarget | undefined {
  const targets = offers(progress, viewer)
    .filter(([, actions]) => (actions as string[]).includes(action))
    .map(([target]) => target)
  if (requestedTarget !== undefined) return targets.find(target => target === requestedTarget)
  return targets.find(target => target === viewer.userID) ?? targets.find(target => target === 'global') ?? targets[0]
}
