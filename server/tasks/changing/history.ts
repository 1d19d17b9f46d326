import type { ActionFieldValue } from '../../../api/tasks/taskActions.ts'
import { taskStateOf, type ActionTarget, type TaskProgress } from '../../../api/tasks/taskStates.ts'
import type { Database } from '../../core/data/database.ts'
import { unixNow } from '../../core/time/time.ts'
import { enforceTextLimit } from '../../entries/enforceTextLimit.ts'
import type { OccurrenceRow, HistoryRow, RecipientRow } from '../rows.ts'
import { updateState } from './recipients/participants.ts'
import { storeRecipients } from './recipients/nextRecipients.ts'
import { takeNewSnapshot, takeSnapshot, type TaskChange } from './recipients/snapshot.ts'

export interface Step {
  userID: number
  action: string
  target: ActionTarget
  result?: string
  fields?: ActionFieldValue[]
  /** When the user acted, in Unix seconds. Default: now. */
  time?: number
}

/** Maximum size of one user's results in a task, in bytes. Every list that shows the task returns all of them. */
const maxResultBytes = 200_000

/** Adds a status action to the history of a task. `state` is the state of the task after it. */
export function addHistory(
  db: Database,
  { eventID }: Pick<OccurrenceRow, 'eventID'>,
  step: Step,
  state: string,
): HistoryRow {
  const added = db.get<HistoryRow>(
    `INSERT INTO taskHistory (eventID, userID, createrID, action, state, result, fields, createTime)
     VALUES (?, ?, ?, ?, ?, ?, ?, ?) RETURNING *`,
    eventID,
    step.target === 'global' ? null : step.target,
    step.userID,
    step.action,
    state,
    step.result ?? '',
    step.fields?.length ? JSON.stringify(step.fields) : null,
    step.time ?? unixNow(),
  )!
  const ownStepsSql = 'taskHistory WHERE eventID = ? AND createrID = ?'
  enforceTextLimit(db, ['result', 'fields'], ownStepsSql, [eventID, step.userID], maxResultBytes)
  return added
}

export interface StoredStep {
  historyRow: HistoryRow
  change: TaskChange
}

/** Stores a status action, and the new states of the recipients and the task. */
export function storeStep(
  db: Database,
  occurrence: OccurrenceRow,
  recipients: RecipientRow[],
  after: TaskProgress,
  step: Step,
): StoredStep {
  const before = takeSnapshot(db, occurrence)
  const historyRow = addHistory(db, occurrence, step, taskStateOf(after))
  const recipientsByID = new Map(recipients.map(recipient => [recipient.userID, recipient]))
  const nextRecipients = after.recipients.map(({ userID, state }) => {
    const recipient = recipientsByID.get(userID)!
    const hasChanged = state !== recipient.state
    return hasChanged ? { userID, state, stepID: historyRow.ID } : recipient
  })
  storeRecipients(db, occurrence, recipients, nextRecipients, step.time)
  updateState(db, occurrence, after, step.time)
  return { historyRow, change: { before, after: takeNewSnapshot(db, occurrence) } }
}
