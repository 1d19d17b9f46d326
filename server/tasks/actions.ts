import type { GenericField } from '../../api/fields.ts'
import type { TaskAction, TaskActionName, TaskActions } from '../../api/tasks/taskActions.ts'
import {
  activeOf,
  entryState,
  isOpen,
  isOpenState,
  openSteps,
  type Recipient,
  type Target,
  type Work,
} from '../../api/tasks/taskStates.ts'
import { Refusal } from '../core/refusal.ts'
import type { TaskRights } from './rights.ts'

/** Who looks at the entry. */
export interface Viewer extends Pick<TaskRights, 'manage' | 'dispatch'> {
  userID: number
}

type Offers = [Target, TaskActionName[]][]

/** For whom somebody else has taken what only one needs to do. As long as she is away, the others may take it, too. */
export function takenIn(work: Work): (recipient: Recipient) => boolean {
  const hasDoer =
    work.finishType === 'one' && activeOf(work).some(one => one.state !== 'pending' && !(one.isAway && isOpen(one)))
  return ({ state }) => hasDoer && state === 'pending'
}

function ownActions(work: Work, recipient: Recipient, isTaken: boolean): TaskActionName[] {
  // Only what somebody else can do instead may be declined.
  const decline: TaskActionName[] = work.finishType === 'one' && activeOf(work).length > 1 ? ['cancel'] : []
  const { state } = recipient
  if (!isOpenState(state)) return state === 'done' ? ['reopen'] : []
  if (isTaken) return work.isKept ? ['do'] : []
  return [...openSteps[state], ...decline]
}

function actionsForAnother(work: Work, recipient: Recipient, isTaken: boolean): TaskActionName[] {
  // What people complete together is confirmed and reopened for all at once.
  if (work.finishType === 'coop' && activeOf(work).length > 1) return isOpen(recipient) ? ['remind'] : []
  if (recipient.state === 'inEvaluation') return ['finish', 'regress']
  if (recipient.state === 'done') return ['reopen']
  return isTaken ? [] : ['do', 'remind']
}

function actionsForAll(work: Work): TaskActionName[] {
  const active = activeOf(work)
  // With a single recipient, her own list says it all.
  if (active.length === 1) return []
  if (active.length ? active.every(one => one.state === 'done') : work.isDone) return ['reopen']
  const waiting = active.filter(one => one.state === 'inEvaluation').length
  const offers: TaskActionName[] = !active.length || active.some(isOpen) ? ['do'] : []
  return waiting > 1 ? [...offers, 'finish', 'regress'] : offers
}

function offers(work: Work, viewer: Viewer): Offers {
  if (work.inDispatch) {
    if (!viewer.dispatch) return []
    return [['global', work.recipients.length ? ['dispatch', 'dispatchWithChanges'] : ['dispatchWithChanges']]]
  }
  // What one has done, or all together, is over for the others too.
  const isOver = work.finishType !== 'all' && ['inEvaluation', 'done'].includes(entryState(work))
  const isTaken = takenIn(work)
  const lists: Offers = activeOf(work)
    .filter(one => !isOver || !isOpen(one))
    .map(one => {
      if (one.userID === viewer.userID) return [one.userID, ownActions(work, one, isTaken(one))]
      return [one.userID, viewer.manage ? actionsForAnother(work, one, isTaken(one)) : []]
    })
  const hasAll = !isOver || work.finishType === 'coop' || !lists.length
  return viewer.manage && hasAll ? [...lists, ['global', actionsForAll(work)]] : lists
}

/** What a tool asks for with an action, by the action's name. */
export type ActionFields = Partial<Record<string, GenericField[]>>

/** What this person may do with the entry: for each recipient, and for all at once. */
export function offeredActions(work: Work, viewer: Viewer, fields: ActionFields = {}): TaskActions {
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

/** The app says that somebody was probably faster. */
export const invalidAction = () => new Refusal(409, 'INVALID_ACTION', { errors: 'INVALID_ACTION' })

/** The list in which this person is offered the action, or undefined. Without a wish it is her own, else the first. */
export function findOffer(work: Work, viewer: Viewer, action: string, wish?: Target): Target | undefined {
  const targets = offers(work, viewer)
    .filter(([, actions]) => (actions as string[]).includes(action))
    .map(([target]) => target)
  if (wish !== undefined) return targets.find(target => target === wish)
  return targets.find(target => target === viewer.userID) ?? targets.find(target => target === 'global') ?? targets[0]
}
