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
  const hasDoer =
    progress.finishType === 'one' &&
    activeRecipientsOf(progress).some(
      recipient => recipient.state !== 'pending' && !(recipient.isAway && isOpen(recipient)),
    )
  return ({ state }) => hasDoer && state === 'pending'
}

function ownActions(progress: TaskProgress, recipient: Recipient, isTaken: boolean): TaskActionName[] {
  // A recipient can decline only if somebody else can do the task instead.
  const decline: TaskActionName[] =
    progress.finishType === 'one' && activeRecipientsOf(progress).length > 1 ? ['cancel'] : []
  const { state } = recipient
  if (!isOpenState(state)) return state === 'done' ? ['reopen'] : []
  if (isTaken) return progress.isToolEntry ? ['do'] : []
  return [...openActions[state], ...decline]
}

function actionsForAnother(progress: TaskProgress, recipient: Recipient, isTaken: boolean): TaskActionName[] {
  // If the recipients complete a task together ("coop"), its result is approved or reopened for all of them, not for a
  // single one.
  if (progress.finishType === 'coop' && activeRecipientsOf(progress).length > 1)
    return isOpen(recipient) ? ['remind'] : []
  if (recipient.state === 'inEvaluation') return ['finish', 'regress']
  if (recipient.state === 'done') return ['reopen']
  return isTaken ? [] : ['do', 'remind']
}

function actionsForAll(progress: TaskProgress): TaskActionName[] {
  const active = activeRecipientsOf(progress)
  // The list of a single recipient already has all actions.
  if (active.length === 1) return []
  if (active.length ? active.every(recipient => recipient.state === 'done') : progress.isDone) return ['reopen']
  const resultCount = active.filter(recipient => recipient.state === 'inEvaluation').length
  const offers: TaskActionName[] = !active.length || active.some(isOpen) ? ['do'] : []
  return resultCount > 1 ? [...offers, 'finish', 'regress'] : offers
}

function offers(progress: TaskProgress, viewer: Viewer): Offers {
  if (progress.inDispatch) {
    if (!viewer.dispatch) return []
    return [['global', progress.recipients.length ? ['dispatch', 'dispatchWithChanges'] : ['dispatchWithChanges']]]
  }
  // If one recipient is enough, or all complete the task together, then a completed task is over for everybody.
  const isOver = progress.finishType !== 'all' && ['inEvaluation', 'done'].includes(taskStateOf(progress))
  const isTaken = createTakenCheck(progress)
  const lists: Offers = activeRecipientsOf(progress)
    .filter(recipient => !isOver || !isOpen(recipient))
    .map(recipient => {
      if (recipient.userID === viewer.userID)
        return [recipient.userID, ownActions(progress, recipient, isTaken(recipient))]
      return [recipient.userID, viewer.manage ? actionsForAnother(progress, recipient, isTaken(recipient)) : []]
    })
  const hasAll = !isOver || progress.finishType === 'coop' || !lists.length
  return viewer.manage && hasAll ? [...lists, ['global', actionsForAll(progress)]] : lists
}

/** Input fields that a tool defines for an action, by the action's name. */
export type ActionFields = Partial<Record<string, GenericField[]>>

/** Returns the actions that the user is offered: for each recipient, and for the whole task ("global"). */
export function offeredActions(progress: TaskProgress, viewer: Viewer, fields: ActionFields = {}): TaskActions {
  const describe = (action: TaskActionName): TaskAction => ({
    action,
    needsResult: action === 'do' && progress.needsResult,
    ...(fields[action] && { additionalFields: fields[action] }),
  })
  const lists = offers(progress, viewer).filter(([, actions]) => actions.length)
  return {
    length: lists.length,
    elements: Object.fromEntries(lists.map(([target, actions]) => [target, actions.map(describe)])),
  }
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
