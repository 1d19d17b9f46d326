import type { NotificationFlag } from '../../../../api/tasks/tasks.ts'
import type { EditMode } from '../../../../api/tasks/taskEditing.ts'
import { activeRecipientsOf, taskStateOf, isOpen, type Recipient } from '../../../../api/tasks/taskStates.ts'
import type { Database } from '../../../core/data/database.ts'
import { isCompletion, deadlineTypes, type ActionType } from '../../../entries/notifications/actionTypes.ts'
import { notifyRemoved } from '../../../entries/notifications/tombstones.ts'
import {
  recordActivity,
  requestAction,
  resolveActionRequests,
  notify,
  resolveNotifications,
  notifyNewOwner,
  moveNotificationsToOccurrence,
} from '../../../entries/notifications/notify.ts'
import { beginning } from '../../../entries/richText.ts'
import { responsibleUsers, dispatchersOf, usersWhoAssigned } from '../../people.ts'
import {
  notificationHead,
  optionsOf,
  taskRef,
  readOccurrences,
  recipientsOf,
  taskProgress,
  type OccurrenceRow,
} from '../../rows.ts'
import { mayRead } from '../../rights.ts'
import { hasLaterOccurrences } from '../../series/series.ts'
import { createTakenCheck } from '../../actions.ts'
import { daysAgo, isPastOccurrence } from '../recipients/participants.ts'
import { taskSeries } from '../series.ts'

/**
 * Who is notified after a status action, an edit, or a change of a group. This compares who was involved before with
 * who is involved now:
 *
 * | User                                    | Notification                                  |
 * | --------------------------------------- | --------------------------------------------- |
 * | has to act now, and didn't before       | action request, even if they muted the task   |
 * | had to act before, and doesn't any more | the earlier request is resolved               |
 * | is no longer involved after an edit     | "No longer yours"                             |
 * | is no longer involved after an action   | none, and their earlier ones are resolved     |
 * | is involved in any other way            | a normal notification, if the author wants it |
 *
 * If the author has switched off `createRecipient`, recipients get action requests only after status actions.
 *
 * `duties` contains who has to act: dispatch the task ("dispatch"), do it, or evaluate a result ("evaluate").
 */
export interface Involved {
  occurrence: OccurrenceRow
  /** Whether all later occurrences change with this one. */
  includesLater: boolean
  /** Recipients who have to do any of the later occurrences. */
  later: number[]
  /** The users who are responsible for the task: its dispatchers until it is dispatched, and then its recipients. */
  people: number[]
  /** Those of `people` who are still involved: if one recipient has done the task for all, the others aren't. */
  participants: number[]
  duties: Map<number, 'dispatch' | 'do' | 'evaluate'>
}

/** Returns the recipients who still have to do a later occurrence of the series. */
const peopleLater = (db: Database, { taskID, planned }: OccurrenceRow) =>
  db
    .all<{ userID: number }>(
      `SELECT DISTINCT userID FROM taskDays JOIN taskRecipients USING (eventID)
       WHERE taskID = ? AND planned > ? AND taskDays.state NOT IN ('inDispatch', 'done')
         AND taskRecipients.state NOT IN ('inactive', 'inEvaluation', 'done')`,
      taskID,
      planned,
    )
    .map(({ userID }) => userID)

export function involvedIn(db: Database, occurrence: OccurrenceRow, mode?: EditMode): Involved {
  const includesLater = mode === 'future' && hasLaterOccurrences(occurrence)
  const common = { occurrence, includesLater, later: includesLater ? peopleLater(db, occurrence) : [] }
  const progress = taskProgress(occurrence, recipientsOf(db, [occurrence.eventID]))
  if (progress.inDispatch) {
    const people = dispatchersOf(db, occurrence)
    return { ...common, people, participants: people, duties: new Map(people.map(person => [person, 'dispatch'])) }
  }
  const active = activeRecipientsOf(progress)
  // If one recipient has done the task for all, the others are no longer involved, except those who had started it,
  // too.
  const isOver = progress.finishType === 'one' && ['inEvaluation', 'done'].includes(taskStateOf(progress))
  const hasStarted = ({ state }: Recipient) =>
    state === 'inProcess' || (progress.needsAcception && state === 'inProgress')
  const participants = active.filter(recipient => !isOver || !isOpen(recipient) || hasStarted(recipient))
  const isTaken = createTakenCheck(progress)
  const doers = isOver ? [] : active.filter(recipient => isOpen(recipient) && !isTaken(recipient))
  const evaluators = active.some(recipient => recipient.state === 'inEvaluation')
    ? responsibleUsers(db, occurrence)
    : []
  return {
    ...common,
    people: active.map(recipient => recipient.userID),
    participants: participants.map(recipient => recipient.userID),
    duties: new Map([
      ...evaluators.map(person => [person, 'evaluate'] as const),
      ...doers.map(recipient => [recipient.userID, 'do'] as const),
    ]),
  }
}

/** Returns who has to dispatch the task or do it. If somebody has accepted it for all, only that user. */
export const usersToAct = (db: Database, occurrence: OccurrenceRow): number[] =>
  [...involvedIn(db, occurrence).duties].flatMap(([person, turn]) => (turn === 'evaluate' ? [] : person))

type NotificationEvent = NotificationFlag extends `${infer Word}${'Creater' | 'Recipient' | 'Subscriber'}`
  ? Word
  : never

/**
 * Whether the author wants this notification. By default all are sent, except to creators about their own new tasks.
 */
const isWanted = (occurrence: Pick<OccurrenceRow, 'options'>, flag: NotificationFlag) =>
  optionsOf(occurrence).notificationConfig[flag] ?? flag !== 'createCreater'

export const subscribersOf = (db: Database, { taskID, dayID }: Pick<OccurrenceRow, 'taskID' | 'dayID'>) =>
  db
    .all<{ userID: number }>(
      "SELECT userID FROM entryReaders WHERE kind = 'task' AND entryID = ? AND dayID = ? AND isObserver = 1",
      taskID,
      dayID,
    )
    .map(({ userID }) => userID)

/** Returns the users to notify of an event, according to the settings of the task. */
export const usersToNotify = (
  db: Database,
  { occurrence, participants }: Involved,
  event: NotificationEvent,
): number[] => [
  ...(isWanted(occurrence, `${event}Creater`) ? responsibleUsers(db, occurrence) : []),
  ...(isWanted(occurrence, `${event}Recipient`) ? participants : []),
  ...(isWanted(occurrence, `${event}Subscriber`) ? subscribersOf(db, occurrence) : []),
]

const entryOf = (occurrence: OccurrenceRow) => ({ ...taskRef(occurrence), quorlID: occurrence.quorlID })

function except(people: number[], others: number[]): number[] {
  const excluded = new Set(others)
  return people.filter(person => !excluded.has(person))
}

/**
 * Resolves the action requests to users who no longer have to act. Returns the users who have to act now, and didn't
 * before.
 */
function updateActionRequests(db: Database, now: Involved, before: Involved): number[] {
  const onlyIn = (involved: Involved, other: Involved) =>
    [...involved.duties].flatMap(([person, turn]) => (other.duties.get(person) === turn ? [] : person))
  const people = onlyIn(before, now)
  resolveActionRequests(db, taskRef(now.occurrence), { people })
  // Deadlines matter only to recipients who still have something to do. A creator who has evaluated one result may
  // still wait for others.
  resolveNotifications(db, taskRef(now.occurrence), {
    people: withoutEvaluators(before, people),
    actions: deadlineTypes,
  })
  return onlyIn(now, before)
}

interface News {
  action: ActionType
  /** The user who took the action. */
  userID: number
  /** HTML */
  text?: string
  /** Whether a user may read the text. Undefined if everybody may. */
  mayReadText?: (userID: number) => boolean
  /** The only recipient whom the action concerns, if every recipient has to do the task separately. */
  onlyTo?: number
  hasWaited?: boolean
}

/** Notifies `people`, of whom those in `actors` have to act, and records the activity. */
export function notifyAndRecord(
  db: Database,
  occurrence: OccurrenceRow,
  { action, userID, text = '', mayReadText, hasWaited }: News,
  people: number[],
  actors: number[] = [],
) {
  const activity = { entry: entryOf(occurrence), action, userID, hasWaited, text: beginning(text) }
  // If every recipient has a checklist of their own, the problems in it are private, too.
  const isPrivate = isCompletion(action) && optionsOf(occurrence).finishType === 'all'
  const silent = { ...activity, action: isPrivate ? 'do' : action, text: '' }
  for (const [mayRead, group] of Map.groupBy(people, person => !mayReadText || mayReadText(person))) {
    const news = mayRead ? activity : silent
    const others = except(group, actors)
    requestAction(db, news, except(group, others))
    notify(db, news, others)
  }
  recordActivity(db, mayReadText ? silent : activity)
}

/**
 * Notifies users of a status action, by the rules in the table above. `takeStep` applies the action and returns its
 * news.
 */
export function notifyOfStep(db: Database, occurrence: OccurrenceRow, takeStep: () => News) {
  const before = involvedIn(db, occurrence)
  const previousAudience = usersToNotify(db, before, 'stateChange')
  const news = takeStep()
  const now = involvedIn(db, readOccurrences(db, [occurrence.eventID])[0]!)
  const stillNotified = [...usersToNotify(db, now, 'stateChange'), ...now.duties.keys()]
  resolveNotifications(db, taskRef(occurrence), { people: except(previousAudience, stillNotified) })
  const actors = updateActionRequests(db, now, before)
  const { onlyTo } = news
  const concerned = onlyTo ? { ...now, participants: now.participants.filter(person => person === onlyTo) } : now
  // A result also goes to the users who assigned the task to others: its author may only have reported the problem.
  const assigners = news.text && isCompletion(news.action) ? usersWhoAssigned(db, occurrence) : []
  const readers = assigners.filter(person => mayRead(db, occurrence, person) && (news.mayReadText?.(person) ?? true))
  notifyAndRecord(
    db,
    now.occurrence,
    news,
    [...new Set([...usersToNotify(db, concerned, 'stateChange'), ...actors, ...readers])],
    actors,
  )
}

/** Returns `people` without those who only have to evaluate a result. */
const withoutEvaluators = ({ duties }: Involved, people: number[]) =>
  people.filter(person => duties.get(person) !== 'evaluate')

const assignment = ({ state }: OccurrenceRow): ActionType => (state === 'inDispatch' ? 'dispatchable' : 'assign')

/**
 * Notifies users after a group has changed. If the task isn't due today, new recipients only find it in their lists,
 * unless they had it before, or get it because no dispatcher is left.
 */
export function notifyOfGroupChange(db: Database, before: Involved, previousUsers: number[], isCurrent: boolean) {
  const now = involvedIn(db, readOccurrences(db, [before.occurrence.eventID])[0]!)
  const { occurrence } = now
  const actors = withoutEvaluators(now, updateActionRequests(db, now, before))
  if (!isCurrent || !actors.length) return
  const isStillTheirs = occurrence.state === 'inDispatch' && before.people.some(person => now.people.includes(person))
  const isReleased = before.occurrence.state === 'inDispatch' && !isStillTheirs
  const isForAll = isReleased || daysAgo(db, occurrence) === 0
  const audience = new Set(usersToNotify(db, now, 'create'))
  const people = actors.filter(person => audience.has(person) && (isForAll || previousUsers.includes(person)))
  const news = { entry: entryOf(occurrence), userID: occurrence.createrID, text: beginning(occurrence.text) }
  // `notifiesActor` also notifies the creator. They may be the administrator who has to dispatch the task now.
  requestAction(
    db,
    { ...news, action: assignment(occurrence), notifiesActor: occurrence.state === 'inDispatch' },
    people,
  )
}

/**
 * Call this when an occurrence is separated from its series: moves unread notifications about the series to the next
 * occurrence, for users whom `isAffected` selects.
 */
export function moveToNextOccurrence(
  db: Database,
  occurrence: OccurrenceRow,
  isAffected = (_userID: number, _next: OccurrenceRow) => true,
) {
  const [next] = readOccurrences(db, taskSeries.nextOccurrence(db, occurrence))
  if (!next) return
  const people = usersToAct(db, next).filter(person => isAffected(person, next))
  moveNotificationsToOccurrence(db, taskRef(occurrence), { dayID: next.dayID, text: beginning(next.text), people })
}

/**
 * Notifies users of cancelled tasks: those who had to do them, and the creators, if they know of the task. Call this
 * before deleting it. If several occurrences are deleted, each user is notified once, for the first of theirs.
 * `notified` contains those who were notified before.
 */
export function notifyOfDeletion(
  db: Database,
  occurrences: OccurrenceRow[],
  userID: number,
  { notified = new Set<number>(), mode = 'onlyMe' }: { notified?: Set<number>; mode?: EditMode } = {},
) {
  for (const occurrence of occurrences) {
    if (occurrence.state === 'done' || occurrence.isTemplate) continue
    const doers = isPastOccurrence(db, occurrence) ? [] : involvedIn(db, occurrence).duties.keys()
    const people = [...doers, occurrence.createrID].filter(person => !notified.has(person))
    notifyRemoved(
      db,
      taskRef(occurrence),
      mode === 'future' && hasLaterOccurrences(occurrence) ? 'callOffAll' : 'callOff',
      userID,
      people,
    )
    for (const person of people) notified.add(person)
    if (mode === 'onlyMe') moveToNextOccurrence(db, occurrence)
  }
}

/**
 * Notifies users of a new or edited task, by the rules in the table above. `previous` is who was involved before the
 * edit.
 */
export function notifyOfSave(
  db: Database,
  occurrence: OccurrenceRow,
  userID: number,
  previous?: Involved,
  isWanted = true,
) {
  const now = involvedIn(db, occurrence, previous?.includesLater ? 'future' : 'onlyMe')
  // A new task has no previous recipients.
  const before = previous ?? { ...now, people: [], duties: new Map() }
  const { createrID } = occurrence
  const action = previous ? 'edit' : 'add'
  const news = { entry: entryOf(occurrence), userID, text: beginning(occurrence.text) }
  recordActivity(db, { ...news, action })
  // Also notify the recipients of later occurrences: they may have declined only this one.
  const concerned = { ...now, participants: [...now.participants, ...except(now.later, before.people)] }
  // The creator is notified of each edit by another user.
  const audience = new Set([...usersToNotify(db, concerned, 'create'), createrID])
  const actors = withoutEvaluators(now, updateActionRequests(db, now, before)).filter(person => audience.has(person))
  requestAction(db, { ...news, action: assignment(occurrence) }, actors)
  const newCreators = notifyNewOwner(db, news, createrID, before.occurrence.createrID)
  // Include the previous recipients of later occurrences: a colleague may have taken over only this one.
  const previousUsers = before.includesLater
    ? [...before.people, ...except(before.later, now.later)]
    : before.duties.keys()
  const removed = except(
    [...previousUsers, before.occurrence.createrID],
    [...now.people, ...now.duties.keys(), createrID],
  )
  const removedFromAll = before.includesLater ? except(removed, now.later) : []
  notifyRemoved(db, taskRef(occurrence), 'takeOffAll', userID, removedFromAll, notificationHead(before.occurrence))
  notifyRemoved(
    db,
    taskRef(occurrence),
    'takeOff',
    userID,
    except(removed, removedFromAll),
    notificationHead(before.occurrence),
  )
  if (!isWanted) return
  const change = now.includesLater ? 'editAll' : action
  notify(db, { ...news, action: change }, except([...audience], [...actors, ...newCreators]))
}
