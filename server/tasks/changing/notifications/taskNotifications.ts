import type { NotificationFlag } from '../../../../api/tasks/tasks.ts'
import { deadlineTypes, type ActionType } from '../../../entries/notifications/actionTypes.ts'
import { optionsOf, type OccurrenceRow } from '../../rows.ts'
import type { TaskChange, TaskSnapshot } from '../recipients/snapshot.ts'

/** What has happened to a task. */
export type Cause =
  /** `isWanted` is whether the author notifies users who don't have to act. */
  | { type: 'add' | 'edit'; isWanted: boolean }
  | {
      type: 'statusAction'
      action: ActionType
      /** The only recipient whom the action concerns, if every recipient has to do the task separately. */
      onlyTo?: number
      /** Users who assigned the task to others, and are interested in its result. */
      assigners: number[]
    }
  | {
      type: 'groupChange'
      /** The recipients before the change, including those who had declined. */
      previousRecipients: number[]
      isToday: boolean
      /** See `RecipientChoice`. */
      isOvertaken: boolean
    }

/** One change to the notifications of a task, for these users. */
export type TaskNotification =
  /** Marks earlier notifications as read. */
  | { type: 'resolve'; people: number[]; actions?: ActionType[] }
  /** Marks earlier requests to act as read. */
  | { type: 'resolveRequests'; people: number[]; actions?: ActionType[] }
  /**
   * "request" is for users who have to act: they are notified even if they have muted the task. `notifiesActor` includes
   * the user who made the change.
   */
  | { type: 'request' | 'notify'; action: ActionType; people: number[]; notifiesActor?: boolean }
  /** Notifies users that the task is no longer theirs. `known` is the occurrence before the change. */
  | { type: 'remove'; action: ActionType; people: number[]; known: OccurrenceRow }
  /** Adds the action to the activity stream of the hotel. */
  | { type: 'record'; action: ActionType }

/**
 * Returns who is notified of a change to a task. In general:
 *
 * | User                                    | Notification                                  |
 * | --------------------------------------- | --------------------------------------------- |
 * | has to act now, and didn't before       | action request, even if they muted the task   |
 * | had to act before, and doesn't any more | the earlier request is resolved               |
 * | no longer has the task after an edit    | "You were removed by …"                       |
 * | is no longer involved after an action   | none, and their earlier ones are resolved     |
 * | is involved in any other way            | a normal notification, if the author wants it |
 *
 * The functions below have the exceptions. Keep their order: a user who did the task and now has to evaluate it first
 * loses the earlier request. The user who made the change may be included, and is left out when this is sent.
 */
export function taskNotifications({ before, after }: TaskChange, cause: Cause): TaskNotification[] {
  const previous = before ?? { ...after, people: [], duties: new Map() }
  if (cause.type === 'statusAction') return afterStatusAction(previous, after, cause)
  if (cause.type === 'groupChange') return afterGroupChange(previous, after, cause)
  return afterSave(previous, after, cause)
}

type CauseOf<Type> = Extract<Cause, { type: Type }>

/** Returns the notifications after a task was created or edited. */
function afterSave(
  before: TaskSnapshot,
  after: TaskSnapshot,
  { type, isWanted }: CauseOf<'add' | 'edit'>,
): TaskNotification[] {
  const { createrID } = after.occurrence
  const { createrID: previousCreaterID } = before.occurrence
  // Also notify the recipients of later occurrences: they may have declined only this one.
  const concerned = { ...after, participants: [...after.participants, ...except(after.later, before.people)] }
  // The creator is notified of each edit by another user.
  const audience = new Set([...usersToNotify(concerned, 'create'), createrID])
  // If the author has switched off `createRecipient`, new recipients only find the task in their lists.
  const actors = withoutEvaluators(after, newActors(before, after)).filter(person => audience.has(person))
  const newCreators = createrID === previousCreaterID ? [] : [createrID]

  return [
    { type: 'record', action: type },
    ...resolveDuties(before, after),
    { type: 'request', action: assignment(after), people: actors },
    { type: 'resolveRequests', people: newCreators.length ? [previousCreaterID] : [], actions: ['handOver'] },
    { type: 'request', action: 'handOver', people: newCreators },
    ...removals(before, after),
    {
      type: 'notify',
      action: after.includesLater ? 'editAll' : type,
      people: isWanted ? except(audience, [...actors, ...newCreators]) : [],
    },
  ]
}

/** Returns the notifications for users who no longer have the task after an edit. */
function removals(before: TaskSnapshot, after: TaskSnapshot): TaskNotification[] {
  const known = before.occurrence
  // Include the previous recipients of later occurrences: a colleague may have taken over only this one.
  const previousPeople = before.includesLater
    ? [...before.people, ...except(before.later, after.later)]
    : [...before.duties.keys()]
  const currentPeople = [...after.people, ...after.duties.keys(), after.occurrence.createrID]
  const removed = except([...previousPeople, known.createrID], currentPeople)
  const removedFromAll = before.includesLater ? except(removed, after.later) : []
  return [
    { type: 'remove', action: 'takeOffAll', people: removedFromAll, known },
    { type: 'remove', action: 'takeOff', people: except(removed, removedFromAll), known },
  ]
}

/** Returns the notifications after a status action, such as "accept". */
function afterStatusAction(
  before: TaskSnapshot,
  after: TaskSnapshot,
  { action, onlyTo, assigners }: CauseOf<'statusAction'>,
): TaskNotification[] {
  const stillNotified = [...usersToNotify(after, 'stateChange'), ...after.duties.keys()]
  const concerned = onlyTo ? { ...after, participants: after.participants.filter(person => person === onlyTo) } : after
  const audience = new Set([...usersToNotify(concerned, 'stateChange'), ...assigners])
  const actors = newActors(before, after)
  return [
    { type: 'resolve', people: except(usersToNotify(before, 'stateChange'), stillNotified) },
    ...resolveDuties(before, after),
    { type: 'request', action, people: actors },
    { type: 'notify', action, people: except(audience, actors) },
    { type: 'record', action },
  ]
}

/**
 * Returns the notifications after the recipients have changed with their groups. If the task isn't due today, new
 * recipients only find it in their lists, unless they had it before, or get it because no dispatcher is left.
 */
function afterGroupChange(
  before: TaskSnapshot,
  after: TaskSnapshot,
  { previousRecipients, isToday, isOvertaken }: CauseOf<'groupChange'>,
): TaskNotification[] {
  const isInDispatch = after.occurrence.state === 'inDispatch'
  const keepsDispatcher = isInDispatch && before.people.some(person => after.people.includes(person))
  const hasLostDispatchers = before.occurrence.state === 'inDispatch' && !keepsDispatcher

  const audience = new Set(isOvertaken ? [] : usersToNotify(after, 'create'))
  let people = withoutEvaluators(after, newActors(before, after)).filter(person => audience.has(person))
  if (!isToday && !hasLostDispatchers) people = people.filter(person => previousRecipients.includes(person))
  return [
    ...resolveDuties(before, after),
    // The creator may be the administrator who has to dispatch the task now.
    { type: 'request', action: assignment(after), people, notifiesActor: isInDispatch },
  ]
}

/** Resolves the requests to users who no longer have to act. */
function resolveDuties(before: TaskSnapshot, after: TaskSnapshot): TaskNotification[] {
  const people = newActors(after, before)
  return [
    { type: 'resolveRequests', people },
    // Deadlines matter only to recipients who still have something to do. A creator who has evaluated one result may
    // still wait for others.
    { type: 'resolve', people: withoutEvaluators(before, people), actions: deadlineTypes },
  ]
}

/** Returns the users who have a duty in `after` that they don't have in `before`. */
const newActors = (before: TaskSnapshot, after: TaskSnapshot): number[] =>
  [...after.duties.keys()].filter(person => before.duties.get(person) !== after.duties.get(person))

/** Returns `people` without those who only have to evaluate a result. */
const withoutEvaluators = ({ duties }: TaskSnapshot, people: number[]) =>
  people.filter(person => duties.get(person) !== 'evaluate')

/** Returns who has to dispatch the task or do it. If somebody has accepted it for all, only that user. */
export const usersToAct = (snapshot: TaskSnapshot): number[] => withoutEvaluators(snapshot, [...snapshot.duties.keys()])

/** Returns the type of the notification that asks users to dispatch the task or to do it. */
const assignment = ({ occurrence }: TaskSnapshot): ActionType =>
  occurrence.state === 'inDispatch' ? 'dispatchable' : 'assign'

/** Returns `people` without those in `excluded`. */
function except(people: Iterable<number>, excluded: number[]): number[] {
  const excludedIDs = new Set(excluded)
  return [...people].filter(person => !excludedIDs.has(person))
}

type NotificationEvent = NotificationFlag extends `${infer Word}${'Creater' | 'Recipient' | 'Subscriber'}`
  ? Word
  : never

/**
 * Returns the users to notify of an event, according to the settings of the task. By default all are notified, except
 * creators of their own new tasks.
 */
export function usersToNotify(
  { occurrence, responsible, participants, observers }: TaskSnapshot,
  event: NotificationEvent,
): number[] {
  const { notificationConfig } = optionsOf(occurrence)
  const isWanted = (flag: NotificationFlag) => notificationConfig[flag] ?? flag !== 'createCreater'
  const users: number[] = []
  if (isWanted(`${event}Creater`)) users.push(...responsible)
  if (isWanted(`${event}Recipient`)) users.push(...participants)
  if (isWanted(`${event}Subscriber`)) users.push(...observers)
  return users
}
