import type { AttachmentRecord } from '../../../api/entries/attachments.ts'
import type { QuestResponse } from '../../../api/tasks/checklists.ts'
import type { TaskEvent, TaskUpdate } from '../../../api/tasks/tasks.ts'
import { readChecklist } from '../../checklists/checklists.ts'
import { withReplacedMachines } from '../../checklists/meters.ts'
import { loadAnswers, toAnswerRecords } from '../../checklists/responses.ts'
import type { Database } from '../../core/data/database.ts'
import { noFiles, poolsOf } from '../../entries/files/attachments.ts'
import { commentPool } from '../../entries/comments/commentPool.ts'
import { usersWhoAssigned } from '../people.ts'
import { actionBoxes } from './actionBoxes.ts'
import { createFollowUpLoader, linkedEntry, linkedFile } from './linkedEntries.ts'
import { taskEvents } from './record.ts'
import { readableAnswers } from '../rights.ts'
import { isStartedSql, optionsOf, taskRef, type OccurrenceRow } from '../rows.ts'

/**
 * Adds the linked entry to a file: the checklist with its current machines, or an entry that the user may read. Returns
 * an empty list if there is none.
 */
function shownFile(
  db: Database,
  userID: number,
  occurrence: OccurrenceRow,
  file: AttachmentRecord,
): AttachmentRecord[] {
  if (file.role !== 'checklist') return linkedFile(db, userID, file)
  const checklist = occurrence.checklistID ? readChecklist(db, occurrence.checklistID) : undefined
  if (!checklist) return []
  const answers = loadAnswers(db, taskRef(occurrence))
  return [{ ...file, item: withReplacedMachines(db, checklist, answers) }]
}

/**
 * The details include only this many earlier occurrences, since phones store them. Others can be found in the calendar.
 */
const maxEarlier = 25

const repeatsOf = (db: Database, { taskID, eventID, planned, deadline }: OccurrenceRow) =>
  db.all<NonNullable<TaskEvent['repeats']>[number]>(
    `SELECT taskID, dayID, eventID, deadline, state AS stateString, planned > ?1 AND ${isStartedSql} AS staysAlone
     FROM taskDays WHERE taskID = ?2 AND eventID != ?3 AND deadline >= coalesce((
       SELECT deadline FROM taskDays WHERE taskID = ?2 AND deadline < ?4
       ORDER BY deadline DESC LIMIT 1 OFFSET ${maxEarlier - 1}), 0)
     ORDER BY deadline`,
    planned,
    taskID,
    eventID,
    deadline,
  )

/** Returns everything that the detail page and the form of a task show. */
export function taskDetail(db: Database, userID: number, occurrence: OccurrenceRow): TaskEvent {
  const event = taskEvents(db, userID, [occurrence])[0]!
  const options = optionsOf(occurrence)
  const entryRef = taskRef(occurrence)
  const boxes = actionBoxes(db, userID, occurrence, item => linkedEntry(db, userID, item))

  // Include the users who assigned the task: they are notified of comments, so the app has to let them mute the task.
  const roles = { ...event.roles }
  for (const assigner of usersWhoAssigned(db, occurrence)) roles[assigner] ??= ['DISPATCHER']

  const { attachements: files } = poolsOf(db, entryRef).get('') ?? noFiles
  // Responses leave out fields that are undefined.
  return {
    ...event,
    roles,
    attachements: files.flatMap(file => shownFile(db, userID, occurrence, file)),
    commentPool: commentPool(db, entryRef, userID),
    repeats: occurrence.repeatType === 'noRepeat' ? undefined : repeatsOf(db, occurrence),
    clResponses: shownAnswers(db, userID, occurrence),
    notificationConfig: options.notificationConfig,
    reminder: options.reminder,
    escalationType: options.escalationType,
    escalationTime: escalationTimeOf(db, occurrence),
    additionalFields: options.additionalFields,
    boxes: boxes.length ? boxes : undefined,
    isTemplate: occurrence.isTemplate ? true : undefined,
    isDraft: occurrence.isTemplate ? Boolean(occurrence.isDraft) : undefined,
  }
}

/**
 * Returns the answers to the checklist that this user may read. Undefined if there is no checklist, or if the user has
 * nothing to answer.
 */
function shownAnswers(db: Database, userID: number, occurrence: OccurrenceRow): QuestResponse[] | undefined {
  if (!occurrence.checklistID) return undefined
  const entryRef = taskRef(occurrence)
  const answers = readableAnswers(db, occurrence, userID, loadAnswers(db, entryRef))
  if (!answers) return undefined
  return toAnswerRecords(db, entryRef, answers, createFollowUpLoader(db, userID))
}

/** Returns when the task will be escalated, in Unix seconds. Undefined if it won't be. */
function escalationTimeOf(db: Database, { eventID }: OccurrenceRow): number | undefined {
  const alarm = db.get<{ time: number }>(
    "SELECT time FROM taskAlarms WHERE eventID = ? AND type = 'escalation' AND rang IS NULL",
    eventID,
  )
  return alarm?.time
}

/** Returns who has edited this occurrence. An edit of all later ones doesn't affect those that were done by then. */
export const updatesOf = (db: Database, { taskID, planned, state, stateTime }: OccurrenceRow): TaskUpdate[] =>
  db.all<TaskUpdate>(
    `SELECT userID, createTime FROM taskEdits
     WHERE taskID = ?1 AND (firstDay IS NULL OR firstDay = ?2
       OR ?2 BETWEEN firstDay AND coalesce(lastDay, ?2) AND createTime < ?3) ORDER BY createTime`,
    taskID,
    planned,
    state === 'done' ? stateTime : Number.MAX_SAFE_INTEGER,
  )
