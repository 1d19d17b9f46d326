import type { RecipientsJson } from '../../api/common.ts'
import type { NotificationFlag } from '../../api/tasks/tasks.ts'
import type { FinishType, RecipientState, TaskState, TaskProgress } from '../../api/tasks/taskStates.ts'
import type { Database } from '../core/data/database.ts'
import { localTime, toUnixTime } from '../core/time/localTime.ts'
import { secondsPerHour, unixNow } from '../core/time/time.ts'
import type { Entry, EntryRef } from '../entries/entry.ts'
import { builtInLists } from './taskLists.ts'
import type { OccurrenceWithRule } from './series/seriesKind.ts'

/** Settings of a task, stored as JSON in the column `options` of its version. */
export interface TaskOptions {
  finishType: FinishType
  needsAcception: boolean
  needsEvaluation: boolean
  needsResult: boolean
  /** Whether recipients may edit the task. */
  recipientEdit: boolean
  /** Whether only the creator and administrators may read the results. */
  privateResult: boolean
  tags: string[]
  recipients: RecipientsJson
  observers: RecipientsJson
  /** Users who dispatch the task first: they choose who does it. */
  dispatcher?: RecipientsJson
  notifyType?: string
  notificationConfig: Partial<Record<NotificationFlag, boolean>>
  /** Minutes before the deadline when each of these roles is reminded, or "no". */
  reminder: Partial<Record<'CREATER' | 'RECIPIENTS' | 'SUBSCRIBER', string>>
  escalationType?: string
  /** Minutes until an unfinished task is escalated, or "no". */
  escalationTime?: number | string
  templateID?: number
  /** Values of the tool's own fields, by name. */
  additionalFields?: Record<string, unknown>
}

export interface RecipientRow {
  eventID: number
  userID: number
  state: RecipientState
  /**
   * The step in `taskHistory` that led to `state`. Null if the recipient hasn't done anything yet, and if they are
   * "inactive" because they have left the hotel.
   */
  stepID: number | null
  since: number
  isAway: 0 | 1
}

/** One occurrence of a task, with its content. A task that doesn't repeat has exactly one. */
export interface OccurrenceRow extends OccurrenceWithRule {
  quorlID: number
  list: string
  type: string
  createrID: number
  createTime: number
  deadline: number
  priority: number
  categoryID: number | null
  locationID: number | null
  isPublic: 0 | 1
  state: Exclude<TaskState, 'expired'>
  stateTime: number
  secondaryState: string
  parkingReason: string
  title: string
  text: string
  catExtra: string
  locExtra: string
  checklistID: number | null
  dataTypeID: number | null
  customFieldPoolID: number | null
  options: string
  ticket: number | null
  isDraft: 0 | 1
  includeInAnalytics: 0 | 1
}

export interface HistoryRow {
  ID: number
  eventID: number
  userID: number | null
  createrID: number
  action: string
  state: TaskState
  result: string
  fields: string | null
  createTime: number
}

/** Name of the attachment pool part with the files of a result. */
export const filesOfResult = ({ ID }: Pick<HistoryRow, 'ID'>) => `result/${ID}` as const

/** SQL that selects occurrences with their content. `text` is the SQL for the text, which can be as long as a book. */
const selectDays = (text = 'text') => `
  SELECT taskDays.*, title, ${text}, catExtra, locExtra, checklistID, dataTypeID, customFieldPoolID, options,
    ticket, isTemplate, isDraft, includeInAnalytics, repeatType, rate, dayOfWeek, firstDay, lastDay,
    dayInMonth, formerRules
  FROM taskDays JOIN taskVersions ON taskVersions.ID = taskDays.versionID JOIN tasks ON tasks.ID = taskID`

const selectWithoutText = selectDays("'' AS text")

/** Loads occurrences, in the order of `eventIDs`. */
export function readOccurrences(db: Database, eventIDs: number[], select = selectDays()): OccurrenceRow[] {
  const rows = db.all<OccurrenceRow>(
    `${select} WHERE eventID IN (SELECT value FROM json_each(?))`,
    JSON.stringify(eventIDs),
  )
  const byID = new Map(rows.map(row => [row.eventID, row]))
  return eventIDs.flatMap(eventID => byID.get(eventID) ?? [])
}

/** Loads occurrences for a list, with shortened texts: thirty texts of book length would block the server. */
export const readOccurrencesForList = (db: Database, eventIDs: number[]) =>
  readOccurrences(db, eventIDs, selectDays('substr(text, 1, 50000) AS text'))

/** Loads occurrences without their texts, for callers that need many occurrences, or the same one often. */
export const readOccurrenceHeads = (db: Database, eventIDs: number[]) =>
  readOccurrences(db, eventIDs, selectWithoutText)

/** SQL: whether anybody has worked on the occurrence, answered its checklist, commented on it or bookmarked it. */
export const isStartedSql = `(
  EXISTS (SELECT 1 FROM taskHistory WHERE eventID = taskDays.eventID)
  OR EXISTS (SELECT 1 FROM questResponses WHERE kind = 'task' AND entryID = taskID AND dayID = taskDays.dayID)
  OR EXISTS (SELECT 1 FROM commentThreads WHERE kind = 'task' AND entryID = taskID AND dayID = taskDays.dayID)
  OR EXISTS (SELECT 1 FROM memorized WHERE kind = 'task' AND entryID = taskID AND dayID = taskDays.dayID))`

/** Returns the later occurrences of the series, without their texts. */
export const laterOccurrences = (db: Database, { taskID, planned }: OccurrenceRow): OccurrenceRow[] =>
  db.all<OccurrenceRow>(`${selectWithoutText} WHERE taskID = ? AND planned > ?`, taskID, planned)

/**
 * Returns exactly this occurrence, so that an action never affects the next one. `dayID` may be 0 if the task doesn't
 * repeat.
 */
export const findOccurrence = (
  db: Database,
  taskID: number,
  dayID: number,
  select = selectDays(),
): OccurrenceRow | undefined =>
  db.get<OccurrenceRow>(
    `${select} WHERE taskID = ?1 AND (dayID = ?2 OR ?2 = 0 AND repeatType = 'noRepeat')`,
    taskID,
    dayID,
  )

/**
 * Returns until when a deadline counts as current: 12 hours from now, but no later than 5 am tomorrow. So a user who
 * catches up in the evening gets today's occurrence, not tomorrow's.
 */
export function currentUntil(timezone = 'UTC'): number {
  const now = unixNow()
  const tomorrow = localTime(now, timezone).day + 1
  const fiveAmTomorrow = toUnixTime({ day: tomorrow, seconds: 5 * secondsPerHour }, timezone)
  return Math.min(now + 12 * secondsPerHour, fiveAmTomorrow)
}

/**
 * SQL for the current occurrence out of `days` of a series. That is the last one that is due or will be soon; if it is
 * done, the next open one; if there is none, the last one. Older ones are ignored, since nobody catches up on them.
 * Bind the result of `currentUntil()` as the last value.
 */
export const currentOccurrenceSql = (days: string) => `(
  WITH days AS (${days})
  SELECT eventID FROM days
  ORDER BY deadline < (SELECT max(deadline) FROM days WHERE deadline < ?), isDone, iif(isDone, -deadline, deadline)
  LIMIT 1)`

export const timezoneOfTask = (db: Database, taskID: number): string | undefined =>
  db.get<{ timezone: string }>(
    'SELECT timezone FROM tasks JOIN quorls ON quorls.ID = quorlID WHERE tasks.ID = ?',
    taskID,
  )?.timezone

/** Returns an occurrence to show. Links without a `dayID` lead to the current one of the series. */
export function findAnyOccurrence(
  db: Database,
  taskID: number,
  dayID: number,
  select = selectDays(),
): OccurrenceRow | undefined {
  const occurrence = findOccurrence(db, taskID, dayID, select)
  if (occurrence || dayID) return occurrence
  return db.get<OccurrenceRow>(
    `${select} WHERE eventID = ${currentOccurrenceSql('SELECT * FROM taskDays WHERE taskID = ?')}`,
    taskID,
    currentUntil(timezoneOfTask(db, taskID)),
  )
}

/**
 * Returns an occurrence that loads its text only when that is accessed: it can be as long as a book, and callers load
 * many tasks.
 */
export function findOccurrenceHead(db: Database, taskID: number, dayID: number): OccurrenceRow | undefined {
  const occurrence = findAnyOccurrence(db, taskID, dayID, selectWithoutText)
  if (!occurrence) return undefined
  const readText = () => readOccurrences(db, [occurrence.eventID])[0]?.text ?? ''
  return Object.defineProperty(occurrence, 'text', { get: readText })
}

export const taskRef = ({ taskID, dayID }: Pick<OccurrenceRow, 'taskID' | 'dayID'>): EntryRef => ({
  kind: 'task',
  ID: taskID,
  dayID,
})

/** Returns the parts of a task that notifications show: its title and deadline. */
export const notificationHead = ({
  title,
  deadline,
}: Pick<OccurrenceRow, 'title' | 'deadline'>): Pick<Entry, 'title' | 'when'> => ({
  title,
  ...(deadline && { when: { time: deadline } }),
})

export const optionsOf = ({ options }: Pick<OccurrenceRow, 'options'>): TaskOptions => JSON.parse(options)

export const recipientsOf = (db: Database, eventIDs: number[]) =>
  db.all<RecipientRow>(
    `SELECT *, EXISTS (
         SELECT 1 FROM absences WHERE absences.userID = taskRecipients.userID AND ?2 BETWEEN startTime AND endTime) AS isAway
     FROM taskRecipients WHERE eventID IN (SELECT value FROM json_each(?1)) ORDER BY eventID, userID`,
    JSON.stringify(eventIDs),
    unixNow(),
  )

/** Returns everything on which the state of a task and its actions depend. */
export function taskProgress(
  occurrence: Pick<OccurrenceRow, 'createrID' | 'list' | 'state' | 'options'>,
  recipients: (Pick<RecipientRow, 'userID' | 'state'> & { isAway?: 0 | 1 })[],
): TaskProgress {
  const { finishType, needsAcception, needsEvaluation, needsResult } = optionsOf(occurrence)
  return {
    createrID: occurrence.createrID,
    finishType,
    needsAcception,
    needsEvaluation,
    needsResult,
    inDispatch: occurrence.state === 'inDispatch',
    isToolEntry: !builtInLists.includes(occurrence.list),
    isDone: occurrence.state === 'done',
    recipients: recipients.map(({ userID, state, isAway }) => ({ userID, state, isAway: Boolean(isAway) })),
  }
}
