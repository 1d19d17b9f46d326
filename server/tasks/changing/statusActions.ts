import type { StatusActionRequest } from '../../../api/tasks/tasks.ts'
import {
  applyAction,
  taskStateOf,
  isOpen,
  type ActionTarget,
  type TaskProgress,
} from '../../../api/tasks/taskStates.ts'
import type { Database } from '../../core/data/database.ts'
import { wasQueuedOffline } from '../../core/requests/tapTime.ts'
import { unixNow } from '../../core/time/time.ts'
import { applyNewUploads } from '../../entries/files/applyUploads.ts'
import { cleanHtml } from '../../entries/richText.ts'
import { problemTypes, type ActionType } from '../../entries/notifications/actionTypes.ts'
import { resolveNotifications } from '../../entries/notifications/notify.ts'
import { findOffer, invalidAction } from '../actions.ts'
import { builtInLists } from '../taskLists.ts'
import { usersWhoAssigned } from '../people.ts'
import { mayRead, mayReadResult, rightsOn } from '../rights.ts'
import {
  filesOfResult,
  optionsOf,
  taskRef,
  recipientsOf,
  taskProgress,
  type HistoryRow,
  type OccurrenceRow,
} from '../rows.ts'
import { deleteDeadlineReminders } from './notifications/alarms.ts'
import { clearEarlierProblems, completionNotification } from './notifications/completions.ts'
import { storeStep, type Step, type StoredStep } from './history.ts'
import { resumeParked } from './parking.ts'
import { openRecipients, remindTaskRecipients } from './notifications/reminders.ts'
import { notifyOfChange } from './notifications/notify.ts'

/**
 * Applies a status action to a task, such as "accept", or throws if it isn't allowed. `now` is when the user tapped:
 * queued actions arrive later. Call this inside a transaction.
 */
export function applyStatusAction(
  db: Database,
  occurrence: OccurrenceRow,
  userID: number,
  request: StatusActionRequest,
  now = unixNow(),
) {
  const { action } = request
  const recipients = recipientsOf(db, [occurrence.eventID])
  const progress = taskProgress(occurrence, recipients)
  if (isInProgressAlready(progress, userID, action)) return
  const viewer = { userID, ...rightsOn(db, occurrence, userID) }
  const target = findOffer(progress, viewer, action, readTarget(request.userID))
  if (target === undefined || action === 'dispatchWithChanges') throw invalidAction()
  if (isReopened(db, occurrence, progress, target, now)) throw invalidAction()
  if (action === 'remind') {
    const remindedUsers = target === 'global' ? openRecipients(progress) : [target]
    remindTaskRecipients(db, occurrence, userID, remindedUsers)
    return
  }

  const result = request.result ? cleanHtml(request.result) : ''
  const step = { userID, action, target, result, fields: request.additionalFields, time: now }
  const after = progressAfter(db, occurrence, progress, step)
  const stored = storeStep(db, occurrence, recipients, after, step)
  // The task is open again: update its recipients, since users may have left or joined its groups meanwhile.
  if (['regress', 'reopen', 'cancel'].includes(action))
    db.run('INSERT OR IGNORE INTO regroupedDays VALUES (?)', occurrence.eventID)
  resolveObsolete(db, occurrence, after, step)
  applyNewUploads(db, { ticket: request.ticket, userID }, taskRef(occurrence), filesOfResult(stored.historyRow))

  // If every recipient does the task separately, the action concerns only this one.
  const onlyRecipient = progress.finishType === 'all' && target !== 'global' ? target : undefined
  if (action === 'do') clearEarlierProblems(db, occurrence, stored.historyRow, onlyRecipient)
  notifyOfStep(db, stored, onlyRecipient, wasQueuedOffline(now))
}

/** Notifies users of a status action. `onlyRecipient` is the only one whom it concerns; undefined if it concerns all. */
function notifyOfStep(
  db: Database,
  { historyRow, change }: StoredStep,
  onlyRecipient: number | undefined,
  hasWaited: boolean,
) {
  const { occurrence } = change.after
  const { createrID: userID, result } = historyRow
  const { privateResult } = optionsOf(occurrence)
  const { action, text } = notificationOfStep(db, occurrence, historyRow)
  const mayReadText = (person: number) => mayReadResult(rightsOn(db, occurrence, person), historyRow, person)

  // A result also goes to the users who assigned the task to others: its author may only have reported the problem.
  const hasResult = historyRow.action === 'do' && text !== ''
  const assigners = hasResult ? usersWhoAssigned(db, occurrence) : []
  const assignersWithAccess = assigners.filter(person => mayRead(db, occurrence, person) && mayReadText(person))

  // If many recipients do the same task separately, don't notify them of each other's completions, unless there is a
  // result to read or a problem. Missing answers alone don't count.
  const isOwnStep = onlyRecipient === userID
  const mattersToAll = result !== '' || problemTypes.includes(action)
  const onlyTo = isOwnStep && mattersToAll && !privateResult ? undefined : onlyRecipient
  notifyOfChange(
    db,
    change,
    { type: 'statusAction', action, onlyTo, assigners: assignersWithAccess },
    { userID, text, hasWaited, mayReadText: privateResult ? mayReadText : undefined },
  )
}

/** Returns the type and the text of the notification of a status action. */
function notificationOfStep(db: Database, occurrence: OccurrenceRow, step: HistoryRow) {
  if (step.action === 'do') return completionNotification(db, occurrence, step)
  return { action: actionTypeOf(step.action, occurrence), text: step.result }
}

/** Returns the target of a request. Undefined if the request has none: see `findOffer()`. */
function readTarget(userID: StatusActionRequest['userID']): ActionTarget | undefined {
  if (userID === undefined || userID === 'global') return userID
  return Number(userID)
}

/**
 * Whether the user is already working on the task. Queued checklist answers start it, and arrive before the "Begin"
 * that was tapped first.
 */
const isInProgressAlready = (progress: TaskProgress, userID: number, action: string) =>
  ['accept', 'process'].includes(action) &&
  taskStateOf(progress) === 'inProcess' &&
  progress.recipients.some(recipient => recipient.userID === userID && recipient.state === 'inProcess')

/**
 * Whether the task was reopened, or its result rejected, after `time`. If every recipient does it separately, only
 * their own part counts.
 */
const isReopened = (
  db: Database,
  { eventID }: OccurrenceRow,
  { finishType }: TaskProgress,
  target: ActionTarget,
  time: number,
) =>
  !!db.get(
    `SELECT 1 FROM taskHistory WHERE eventID = ?1 AND action IN ('reopen', 'regress') AND createTime > ?2
       AND (?3 IS NULL OR userID IS NULL OR userID = ?3)`,
    eventID,
    time,
    finishType === 'all' && target !== 'global' ? target : null,
  )

/**
 * Returns the progress after a step. If "done for all" is reopened, recipients who had completed the task themselves
 * stay done.
 */
function progressAfter(
  db: Database,
  occurrence: OccurrenceRow,
  progress: TaskProgress,
  { action, target, userID }: Step,
): TaskProgress {
  const doneByOthers = action === 'reopen' && target === 'global' ? recipientsDoneByOthers(db, occurrence) : []
  if (!doneByOthers.length) return applyAction(progress, action, target, userID)
  let reopened = progress
  for (const recipientID of doneByOthers) reopened = applyAction(reopened, 'reopen', recipientID, userID)
  return reopened
}

/** Returns the recipients who are done only because somebody completed the task for all. */
const recipientsDoneByOthers = (db: Database, { eventID }: OccurrenceRow): number[] =>
  db
    .all<{ userID: number }>(
      `SELECT taskRecipients.userID FROM taskRecipients JOIN taskHistory ON taskHistory.ID = stepID
       WHERE taskRecipients.eventID = ? AND taskRecipients.state = 'done' AND action = 'do' AND taskHistory.userID IS NULL`,
      eventID,
    )
    .map(({ userID }) => userID)

/**
 * Ends what a status action has made obsolete: the parking of the task, deadline notifications, and the "Accepted"
 * notifications of a user who declines.
 */
function resolveObsolete(
  db: Database,
  occurrence: OccurrenceRow,
  after: TaskProgress,
  { action, userID, time = unixNow() }: Step,
) {
  const isDone = taskStateOf(after) === 'done'
  // Completing a task ends its parking, even if it was parked after the tap.
  if (!['accept', 'cancel', 'dispatch'].includes(action)) resumeParked(db, occurrence, isDone ? unixNow() : time)
  if (isDone) {
    deleteDeadlineReminders(db, occurrence)
  } else {
    const finished = after.recipients.filter(recipient => !isOpen(recipient))
    const finishedIDs = finished.map(recipient => recipient.userID)
    deleteDeadlineReminders(db, occurrence, finishedIDs)
  }
  // If a user declines the task, resolve the notifications that this user accepted it.
  if (action === 'cancel')
    resolveNotifications(db, taskRef(occurrence), { actions: ['accept', 'process'], doers: [userID] })
}

export function actionTypeOf(action: string, { list }: Pick<OccurrenceRow, 'list'>): ActionType {
  // The text for `cancel` is "Given back by Ben". In a tool such as lost property, that would say that the owner has
  // the item, so use "Declined".
  if (action === 'cancel' && !builtInLists.includes(list)) return 'decline'
  return notificationTypes[action] ?? 'edit'
}

const notificationTypes: Record<string, ActionType> = {
  accept: 'accept',
  process: 'process',
  do: 'do',
  finish: 'finish',
  regress: 'regress',
  reopen: 'reopen',
  cancel: 'cancel',
  dispatch: 'dispatch',
  park: 'park',
  unpark: 'unpark',
}
