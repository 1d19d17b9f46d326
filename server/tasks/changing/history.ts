import type { ActionFieldValue } from '../../../api/tasks/taskActions.ts'
import { entryState, type Target, type Work } from '../../../api/tasks/taskStates.ts'
import type { Database } from '../../core/data/database.ts'
import { unixNow } from '../../core/time/time.ts'
import { requireRoom } from '../../entries/requireRoom.ts'
import type { DayRow, HistoryRow, RecipientRow } from '../rows.ts'
import { writeState } from './days.ts'
import { writeHolders } from './holders.ts'

export interface Step {
  userID: number
  action: string
  target: Target
  result?: string
  fields?: ActionFieldValue[]
  /** When, if not now. */
  time?: number
}

/** Each list that shows an entry brings what people have said of their steps. In bytes. */
const roomForResults = 200_000

/** `state` is the entry's afterwards. */
export function addHistory(db: Database, { eventID }: Pick<DayRow, 'eventID'>, step: Step, state: string): HistoryRow {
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
  const own = 'taskHistory WHERE eventID = ? AND createrID = ?'
  requireRoom(db, ['result', 'fields'], own, [eventID, step.userID], roomForResults)
  return added
}

/** Keeps a step, and where it has brought those who have the entry. */
export function keepStep(db: Database, day: DayRow, recipients: RecipientRow[], after: Work, step: Step): HistoryRow {
  const taken = addHistory(db, day, step, entryState(after))
  const former = new Map(recipients.map(one => [one.userID, one]))
  const holders = after.recipients.map(({ userID, state }) => {
    const before = former.get(userID)!
    return state === before.state ? before : { userID, state, stepID: taken.ID }
  })
  writeHolders(db, day, recipients, holders, step.time)
  writeState(db, day, after, step.time)
  return taken
}
