import type { RecipientsJson } from '../../api/common.ts'
import type { NotificationFlag } from '../../api/tasks/tasks.ts'
import type { FinishType, RecipientState, TaskState, Work } from '../../api/tasks/taskStates.ts'
import type { Database } from '../core/data/database.ts'
import { localTime, momentOf } from '../core/time/localTime.ts'
import { hour, unixNow } from '../core/time/time.ts'
import type { Entry, EntryPlace } from '../entries/entry.ts'
import { houseLists } from './kinds.ts'
import type { FullDay } from './series/kind.ts'

/** What a version says beside its texts. */
export interface TaskOptions {
  finishType: FinishType
  needsAcception: boolean
  needsEvaluation: boolean
  needsResult: boolean
  /** Recipients may change the entry. */
  recipientEdit: boolean
  /** Only the creator reads the results. */
  privateResult: boolean
  tags: string[]
  recipients: RecipientsJson
  observers: RecipientsJson
  /** Who hands it out first. */
  dispatcher?: RecipientsJson
  notifyType?: string
  notificationConfig: Partial<Record<NotificationFlag, boolean>>
  /** "no" or minutes before the deadline. */
  reminder: Partial<Record<'CREATER' | 'RECIPIENTS' | 'SUBSCRIBER', string>>
  escalationType?: string
  /** "no" or minutes. */
  escalationTime?: number | string
  templateID?: number
  /** What a tool's own fields hold, by name. */
  additionalFields?: Record<string, unknown>
}

export interface RecipientRow {
  eventID: number
  userID: number
  state: RecipientState
  /** The step that brought her there; null as long as she has taken none. */
  stepID: number | null
  since: number
  isAway: 0 | 1
}

/** One day of an entry with all that it says. */
export interface DayRow extends FullDay {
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

/** The part of the entry's files that came with a step. */
export const filesOfResult = ({ ID }: Pick<HistoryRow, 'ID'>) => `result/${ID}` as const

const selectDays = (text = 'text') => `
  SELECT taskDays.*, title, ${text}, catExtra, locExtra, checklistID, dataTypeID, customFieldPoolID, options,
    ticket, isTemplate, isDraft, includeInAnalytics, repeatType, rate, dayOfWeek, firstDay, lastDay,
    dayInMonth, formerRules
  FROM taskDays JOIN taskVersions ON taskVersions.ID = taskDays.versionID JOIN tasks ON tasks.ID = taskID`

const withoutText = selectDays("'' AS text")

/** In the order of the ids. */
export function readDays(db: Database, eventIDs: number[], select = selectDays()): DayRow[] {
  const rows = db.all<DayRow>(`${select} WHERE eventID IN (SELECT value FROM json_each(?))`, JSON.stringify(eventIDs))
  const byID = new Map(rows.map(row => [row.eventID, row]))
  return eventIDs.flatMap(eventID => byID.get(eventID) ?? [])
}

/** For lists: a text can be as long as a book, and all would wait until thirty of them are sent. */
export const readDaysInList = (db: Database, eventIDs: number[]) =>
  readDays(db, eventIDs, selectDays('substr(text, 1, 50000) AS text'))

/** All but the texts, for those who read many days, or one again and again. */
export const readDayHeads = (db: Database, eventIDs: number[]) => readDays(db, eventIDs, withoutText)

/** In SQL: somebody has worked on a day, answered, written or marked it for herself. */
export const isBegun = `(
  EXISTS (SELECT 1 FROM taskHistory WHERE eventID = taskDays.eventID)
  OR EXISTS (SELECT 1 FROM questResponses WHERE kind = 'task' AND entryID = taskID AND dayID = taskDays.dayID)
  OR EXISTS (SELECT 1 FROM commentThreads WHERE kind = 'task' AND entryID = taskID AND dayID = taskDays.dayID)
  OR EXISTS (SELECT 1 FROM memorized WHERE kind = 'task' AND entryID = taskID AND dayID = taskDays.dayID))`

/** What follows this day in its series. */
export const laterDays = (db: Database, { taskID, planned }: DayRow): DayRow[] =>
  db.all<DayRow>(`${withoutText} WHERE taskID = ? AND planned > ?`, taskID, planned)

/** The day that is meant, and no other: what people do must not reach the next one. What stands alone needs no day. */
export const findDay = (db: Database, taskID: number, dayID: number, select = selectDays()): DayRow | undefined =>
  db.get<DayRow>(`${select} WHERE taskID = ?1 AND (dayID = ?2 OR ?2 = 0 AND repeatType = 'noRepeat')`, taskID, dayID)

/**
 * What is due in half a day is on now, but tomorrow's is not: whoever makes up for this morning in the evening means today's.
 * The night belongs to its evening.
 */
export function onUntil(timezone = 'UTC'): number {
  const now = unixNow()
  return Math.min(now + 12 * hour, momentOf({ day: localTime(now, timezone).day + 1, seconds: 5 * hour }, timezone))
}

/**
 * In SQL, with `onUntil` as its last value: of these days of a series the one that people mean now. That is the last one that is
 * on or whose time has come; where it is done, the next, or else the last. Nobody makes up for older ones.
 */
export const dayOnNow = (days: string) => `(
  WITH days AS (${days})
  SELECT eventID FROM days
  ORDER BY deadline < (SELECT max(deadline) FROM days WHERE deadline < ?), isDone, iif(isDone, -deadline, deadline)
  LIMIT 1)`

export const timezoneOfTask = (db: Database, taskID: number): string | undefined =>
  db.get<{ timezone: string }>(
    'SELECT timezone FROM tasks JOIN quorls ON quorls.ID = quorlID WHERE tasks.ID = ?',
    taskID,
  )?.timezone

/** For readers: a link without a day leads to the one that is on now. */
export const findAnyDay = (db: Database, taskID: number, dayID: number, select = selectDays()): DayRow | undefined =>
  findDay(db, taskID, dayID, select) ??
  (dayID
    ? undefined
    : db.get<DayRow>(
        `${select} WHERE eventID = ${dayOnNow('SELECT * FROM taskDays WHERE taskID = ?')}`,
        taskID,
        onUntil(timezoneOfTask(db, taskID)),
      ))

/** For those who open many entries. A text can be as long as a book, and is read when somebody wants it. */
export function findDayHead(db: Database, taskID: number, dayID: number): DayRow | undefined {
  const day = findAnyDay(db, taskID, dayID, withoutText)
  const readText = () => readDays(db, [day!.eventID])[0]?.text ?? ''
  return day && Object.defineProperty(day, 'text', { get: readText })
}

export const placeOfDay = ({ taskID, dayID }: Pick<DayRow, 'taskID' | 'dayID'>): EntryPlace => ({
  kind: 'task',
  ID: taskID,
  dayID,
})

/** What notices say of it. */
export const headOf = ({ title, deadline }: Pick<DayRow, 'title' | 'deadline'>): Pick<Entry, 'title' | 'when'> => ({
  title,
  ...(deadline && { when: { time: deadline } }),
})

export const optionsOf = ({ options }: Pick<DayRow, 'options'>): TaskOptions => JSON.parse(options)

export const recipientsOf = (db: Database, eventIDs: number[]) =>
  db.all<RecipientRow>(
    `SELECT *, EXISTS (
         SELECT 1 FROM absences WHERE absences.userID = taskRecipients.userID AND ?2 BETWEEN startTime AND endTime) AS isAway
     FROM taskRecipients WHERE eventID IN (SELECT value FROM json_each(?1)) ORDER BY eventID, userID`,
    JSON.stringify(eventIDs),
    unixNow(),
  )

export function workOf(
  day: Pick<DayRow, 'createrID' | 'list' | 'state' | 'options'>,
  recipients: (Pick<RecipientRow, 'userID' | 'state'> & { isAway?: 0 | 1 })[],
): Work {
  const { finishType, needsAcception, needsEvaluation, needsResult } = optionsOf(day)
  return {
    createrID: day.createrID,
    finishType,
    needsAcception,
    needsEvaluation,
    needsResult,
    inDispatch: day.state === 'inDispatch',
    isKept: !houseLists.includes(day.list),
    isDone: day.state === 'done',
    recipients: recipients.map(({ userID, state, isAway }) => ({ userID, state, isAway: Boolean(isAway) })),
  }
}
