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
export function createTakenCheck(work: TaskProgress): (recipient: Recipient) => boolean {
  const hasDoer =
    work.finishType === 'one' &&
    activeRecipientsOf(work).some(
      recipient => recipient.state !== 'pending' && !(recipient.isAway && isOpen(recipient)),
    )
  return ({ state }) => hasDoer && state === 'pending'
}

function ownActions(work: TaskProgress, recipient: Recipient, isTaken: boolean): TaskActionName[] {
  // A recipient can decline only if somebody else can do the task instead.
  const decline: TaskActionName[] = work.finishType === 'one' && activeRecipientsOf(work).length > 1 ? ['cancel'] : []
  const { state } = recipient
  if (!isOpenState(state)) return state === 'done' ? ['reopen'] : []
  if (isTaken) return work.isKept ? ['do'] : []
  return [...openActions[state], ...decline]
}

function actionsForAnother(work: TaskProgress, recipient: Recipient, isTaken: boolean): TaskActionName[] {
  // If the recipients complete a task together ("coop"), its result is approved or reopened for all of them, not for a
  // single one.
  if (work.finishType === 'coop' && activeRecipientsOf(work).length > 1) return isOpen(recipient) ? ['remind'] : []
  if (recipient.state === 'inEvaluation') return ['finish', 'regress']
  if (recipient.state === 'done') return ['reopen']
  return isTaken ? [] : ['do', 'remind']
}

function actionsForAll(work: TaskProgress): TaskActionName[] {
  const active = activeRecipientsOf(work)
  // The list of a single recipient already has all actions.
  if (active.length === 1) return []
  if (active.length ? active.every(recipient => recipient.state === 'done') : work.isDone) return ['reopen']
  const resultCount = active.filter(recipient => recipient.state === 'inEvaluation').length
  const offers: TaskActionName[] = !active.length || active.some(isOpen) ? ['do'] : []
  return resultCount > 1 ? [...offers, 'finish', 'regress'] : offers
}

function offers(work: TaskProgress, viewer: Viewer): Offers {
  if (work.inDispatch) {
    if (!viewer.dispatch) return []
    return [['global', work.recipients.length ? ['dispatch', 'dispatchWithChanges'] : ['dispatchWithChanges']]]
  }
  // If one recipient is enough, or all complete the task together, then a completed task is over for everybody.
  const isOver = work.finishType !== 'all' && ['inEvaluation', 'done'].includes(taskStateOf(work))
  const isTaken = createTakenCheck(work)
  const lists: Offers = activeRecipientsOf(work)
    .filter(recipient => !isOver || !isOpen(recipient))
    .map(recipient => {
      if (recipient.userID === viewer.userID) return [recipient.userID, ownActions(work, recipient, isTaken(recipient))]
      return [recipient.userID, viewer.manage ? actionsForAnother(work, recipient, isTaken(recipient)) : []]
    })
  const hasAll = !isOver || work.finishType === 'coop' || !lists.length
  return viewer.manage && hasAll ? [...lists, ['global', actionsForAll(work)]] : lists
}

/** Input fields that a tool defines for an action, by the action's name. */
export type ActionFields = Partial<Record<string, GenericField[]>>

/** Returns the actions that the user is offered: for each recipient, and for the whole task ("global"). */
export function offeredActions(work: TaskProgress, viewer: Viewer, fields: ActionFields = {}): TaskActions {
  const describe = (action: TaskActionName): TaskAction => ({
    action,
    needsResult: action === 'do' && work.needsResult,
    ...(fields[action] && { additionalFields: fields[action] }),
  })
  const lists = offers(work, viewer).filter(([, actions]) => actions.length)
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
  work: TaskProgress,
  viewer: Viewer,
  action: string,
  requestedTarget?: ActionTarget,
): ActionTarget | undefined {
  const targets = offers(work, viewer)
    .filter(([, actions]) => (actions as string[]).includes(action))
    .map(([target]) => target)
  if (requestedTarget !== undefined) return targets.find(target => target === requestedTarget)
  return targets.find(target => target === viewer.userID) ?? targets.find(target => target === 'global') ?? targets[0]
}
