import type { ChecklistSubject } from '../../../api/tasks/checklists.ts'
import { checklistModes } from '../../../api/tasks/quests.ts'
import { applyAction, activeRecipientsOf, taskStateOf } from '../../../api/tasks/taskStates.ts'
import type { FastifyRequest } from 'fastify'
import type { ChecklistHost } from '../../checklists/host.ts'
import type { Database } from '../../core/data/database.ts'
import { requireQuorl, sessionOf } from '../../core/org/access.ts'
import { HttpError } from '../../core/httpError.ts'
import { wasQueuedOffline } from '../../core/requests/tapTime.ts'
import { recordChange } from '../../entries/editing/edits.ts'
import { offeredActions } from '../actions.ts'
import { createFollowUpLoader } from '../reading/linkedEntries.ts'
import { listOfType } from '../taskLists.ts'
import { openTask, requireTaskRight } from '../openTask.ts'
import { formRights, rightsOn } from '../rights.ts'
import { findOccurrence, taskRef, recipientsOf, taskProgress, type OccurrenceRow } from '../rows.ts'
import { storeStep } from './history.ts'
import { resumeParked } from './parking.ts'
import { notifyOfChange } from './notifications/notify.ts'

const occurrenceKeyOf = ({ taskID, dayID }: ChecklistSubject) => ({ taskID: taskID!, dayID })

/** Connects checklists to tasks, repairs and guest requests. */
export const taskChecklists: ChecklistHost = {
  base: 'tm2/checklists',

  use(request, item) {
    const { db } = request.server
    const { userID } = sessionOf(request)
    const occurrence = openTask(request, occurrenceKeyOf(item))
    const progress = taskProgress(occurrence, recipientsOf(db, [occurrence.eventID]))
    const { edit, readResults } = rightsOn(db, occurrence, userID)
    return {
      ...taskRef(occurrence),
      checklistID: occurrence.checklistID,
      mode: checklistModes[progress.finishType],
      quorlID: occurrence.quorlID,
      recipients: activeRecipientsOf(progress).map(recipient => recipient.userID),
      // Only occurrences of a series have a fixed date. A single task can be moved and done again, and then its meter
      // reading is a new one.
      isForOneDate: occurrence.repeatType !== 'noRepeat',
      isManager: edit && (readResults || progress.finishType !== 'all'),
      showFollowUp: createFollowUpLoader(db, userID),
      answered: (...answer) => afterAnswer(db, occurrence, userID, ...answer),
    }
  },

  requireEdit(request: FastifyRequest, item) {
    const { db } = request.server
    const { userID } = sessionOf(request)
    if (item.taskID) return requireTaskRight('edit', request, occurrenceKeyOf(item)).quorlID
    const quorlID = requireQuorl(request, item.quorlID ?? 0)
    const list = listOfType(db, String(item.type ?? 'TASK'), quorlID)
    if (!formRights(db, userID, quorlID, list).create) throw new HttpError(403, 'You don’t have permission to do this.')
    return quorlID
  },

  isUsedElsewhere: (db, checklistID, { taskID, dayID }) =>
    !!db.get(
      `SELECT 1 FROM taskVersions JOIN taskDays ON versionID = taskVersions.ID
       WHERE checklistID = ? AND NOT (taskID = ? AND dayID = ?) LIMIT 1`,
      checklistID,
      Number(taskID ?? 0),
      Number(dayID ?? 0),
    ),

  isChecklistOf: (db, checklistID, { taskID, dayID }) =>
    Boolean(taskID) && findOccurrence(db, Number(taskID), Number(dayID ?? 0))?.checklistID === checklistID,

  noteChange: (request, { taskID }) => recordChange(request, { kind: 'task', ID: Number(taskID) }),
}

/** Called after each answer: starts the task, and offers to complete it once all questions are answered. */
function afterAnswer(
  db: Database,
  occurrence: OccurrenceRow,
  userID: number,
  recipientID: number,
  isComplete: boolean,
  answerTime: number,
) {
  resumeParked(db, occurrence, answerTime)
  const isStarted = startTask(db, occurrence, userID, recipientID, answerTime)
  const actions = isComplete ? completionActions(db, occurrence, userID, recipientID) : undefined
  if (actions) return { info: 'checklistCompleted' as const, actions }
  return isStarted ? { info: 'taskStateChanged' as const } : {}
}

/** Starts a task for a recipient who has answered its checklist. Returns false if there was nothing to start. */
function startTask(
  db: Database,
  occurrence: OccurrenceRow,
  userID: number,
  recipientID: number,
  answerTime: number,
): boolean {
  const recipients = recipientsOf(db, [occurrence.eventID])
  const progress = taskProgress(occurrence, recipients)
  // The task may have been completed while the answer was queued offline.
  const isOver = ['inEvaluation', 'done'].includes(taskStateOf(progress))
  if (isOver) return false
  const recipient = recipients.find(recipient => recipient.userID === recipientID)
  if (recipient?.state !== 'pending' && recipient?.state !== 'inProgress') return false

  const after = applyAction(progress, 'process', recipientID, userID)
  const time = Math.max(answerTime, recipient.since)
  const { change } = storeStep(db, occurrence, recipients, after, {
    userID,
    action: 'process',
    target: recipientID,
    time,
  })
  const onlyTo = progress.finishType === 'all' ? recipientID : undefined
  const news = { userID, hasWaited: wasQueuedOffline(answerTime) }
  notifyOfChange(db, change, { type: 'statusAction', action: 'process', onlyTo, assigners: [] }, news)
  return true
}

/** Returns the actions that complete the task, for the first target that has any. Undefined if there are none. */
function completionActions(db: Database, { taskID, dayID }: OccurrenceRow, userID: number, recipientID: number) {
  const occurrence = findOccurrence(db, taskID, dayID)!
  const progress = taskProgress(occurrence, recipientsOf(db, [occurrence.eventID]))
  const { elements } = offeredActions(progress, { userID, ...rightsOn(db, occurrence, userID) })
  // If every recipient has a checklist of their own, completing it says nothing about the other recipients.
  const isSeparate = progress.finishType === 'all'
  const targets = isSeparate ? [String(recipientID)] : [String(userID), 'global', ...Object.keys(elements)]
  for (const target of targets) {
    const actions = elements[target]?.filter(({ action }) => action === 'do')
    if (actions?.length) return { [target]: actions }
  }
  return undefined
}
