import { areas } from '../../api/org/entryTypes.ts'
import { mayCreateTasks } from '../../api/tasks/creationRules.ts'
import type { Answer } from '../checklists/answers.ts'
import type { Database } from '../core/data/database.ts'
import { isAdminSql, isAdmin, areaAccessSql, isInternalSql, rightsTable, type Action } from '../core/org/rights.ts'
import { productsOf } from '../core/org/tools.ts'
import { incompleteTypes } from '../entries/notifications/actionTypes.ts'
import type { EntryRights } from '../entries/entry.ts'
import { mayEditContent, mayUseContentSql } from '../entries/templates/rights.ts'
import { builtInLists, lockOfList, tasksList, type TaskList } from './taskLists.ts'
import { optionsOf, recipientsOf, type OccurrenceRow, type HistoryRow } from './rows.ts'

/** SQL expression: the area lock that applies to a row of `taskDays`, which depends on the row's list. */
const lockSql = `CASE taskDays.list
  ${builtInLists.map(list => `WHEN '${list}' THEN '${lockOfList(list)}'`).join(' ')} ELSE '${areas.tool.lock}' END`

/** SQL condition: whether user ?1 created, has to do, observes or dispatches a row of `taskDays`. */
const isInvolvedSql = `(taskDays.createrID = ?1
  OR EXISTS (SELECT 1 FROM taskRecipients WHERE taskRecipients.eventID = taskDays.eventID AND userID = ?1)
  OR EXISTS (SELECT 1 FROM entryReaders
    WHERE kind = 'task' AND entryID = taskID AND entryReaders.dayID = taskDays.dayID AND userID = ?1 AND isObserver = 1)
  OR EXISTS (SELECT 1 FROM taskDispatchers WHERE taskDispatchers.eventID = taskDays.eventID AND userID = ?1))`

/** SQL query for the IDs of all occurrences that user ?1 created, has to do, observes or dispatches. */
export const involvedIDsSql = `SELECT eventID FROM taskDays WHERE createrID = ?1
  UNION SELECT eventID FROM taskRecipients WHERE userID = ?1
  UNION SELECT eventID FROM entryReaders JOIN taskDays ON taskID = entryID AND taskDays.dayID = entryReaders.dayID
    WHERE userID = ?1 AND kind = 'task' AND isObserver = 1
  UNION SELECT eventID FROM taskDispatchers WHERE userID = ?1`

/** SQL condition: whether user ?1 may read a row of `taskDays`. */
export const isReadableSql = `(${areaAccessSql('taskDays.quorlID', lockSql)} AND CASE taskDays.list
  WHEN 'template' THEN taskDays.createrID = ?1 OR ${mayUseContentSql("'task'", 'taskDays.taskID')}
  ELSE taskDays.isPublic AND ${isInternalSql('taskDays.quorlID')} OR ${isInvolvedSql} OR ${isAdminSql('taskDays.quorlID')} END)`

export const mayRead = (db: Database, { eventID }: Pick<OccurrenceRow, 'eventID'>, userID: number): boolean =>
  !!db.get(`SELECT 1 FROM taskDays WHERE eventID = ?2 AND ${isReadableSql}`, userID, eventID)

/**
 * Which entries of a list a user may read in a hotel: "all" (administrators), "public" entries and those that they are
 * involved in (internal users), or only "own" entries that they are involved in (external users).
 */
export type Reach = 'all' | 'public' | 'own'

/**
 * SQL conditions for the rows of a task list that a user may read, by their access in the hotel. Faster than checking
 * the rights on each row.
 */
export const withinReachSql: Record<Reach, string> = {
  all: 'true',
  public: `(taskDays.isPublic = 1 OR ${isInvolvedSql})`,
  own: isInvolvedSql,
}

/** Returns the hotels in which the user has access to a list, with what they may read there. */
export const reachInQuorls = (db: Database, userID: number, list: TaskList, quorlIDs: number[]): Map<number, Reach> =>
  new Map(
    db
      .all<{ quorlID: number; reach: Reach }>(
        `SELECT ID AS quorlID,
           CASE WHEN ${isAdminSql('quorls.ID')} THEN 'all' WHEN ${isInternalSql('quorls.ID')} THEN 'public' ELSE 'own' END AS reach
         FROM quorls WHERE ID IN (SELECT value FROM json_each(?2)) AND ${areaAccessSql('quorls.ID', '?3')}`,
        userID,
        JSON.stringify(quorlIDs),
        list.lock,
      )
      .map(({ quorlID, reach }) => [quorlID, reach]),
  )

/** A user's relation to a task that they may read. */
export interface TaskRelation {
  isAdmin: boolean
  isCreater: boolean
  /** False if the user declined the task or was removed from it. */
  isRecipient: boolean
  isDispatcher: boolean
  /** Whether the user may edit the template whose content is stored in this task. */
  editsTemplate: boolean
}

export interface TaskRights extends EntryRights {
  /** Be responsible for the task: confirm results, send reminders, choose another creator, delete it. */
  manage: boolean
  /** Choose the recipients of a task that waits to be dispatched. */
  dispatch: boolean
  park: boolean
  /** Read the results of other recipients. */
  readResults: boolean
}

/**
 * Returns what a user may do with a task that they can read. The status actions that the app offers also depend on the
 * progress of the task: see actions.ts.
 */
export function taskRights(
  occurrence: Pick<OccurrenceRow, 'list' | 'state' | 'options'>,
  relation: TaskRelation,
): TaskRights {
  const { list, state } = occurrence
  const { recipientEdit, privateResult } = optionsOf(occurrence)
  const isDone = state === 'done'
  const manage = relation.isCreater || relation.isAdmin
  const dispatch = relation.isDispatcher && state === 'inDispatch'
  // A completed entry of a custom tool is a record, such as lost property that was returned. Recipients can't change it
  // any more.
  const isRecord = isDone && !builtInLists.includes(list)
  const mayEditAsRecipient = relation.isRecipient && recipientEdit && list !== 'template' && !isRecord
  const edit = manage || dispatch || relation.editsTemplate || mayEditAsRecipient
  const canBeParked = list === 'repair' && !isDone
  return {
    comment: true,
    edit,
    close: manage,
    manage,
    dispatch,
    park: canBeParked && (edit || relation.isRecipient),
    readResults: manage || !privateResult,
  }
}

/** Loads how the user is involved in a task, and returns their rights on it. */
export function rightsOn(db: Database, occurrence: OccurrenceRow, userID: number): TaskRights {
  const isListed = (table: string, condition = '') =>
    !!db.get(`SELECT 1 FROM ${table} WHERE eventID = ? AND userID = ? ${condition}`, occurrence.eventID, userID)
  return taskRights(occurrence, {
    isAdmin: isAdmin(db, userID, occurrence.quorlID),
    isCreater: occurrence.createrID === userID,
    isRecipient: isListed('taskRecipients', "AND state != 'inactive'"),
    isDispatcher: isListed('taskDispatchers'),
    editsTemplate: !!occurrence.isTemplate && mayEditContent(db, userID, 'task', occurrence.taskID),
  })
}

/**
 * Whether a user may read the text of a status change. Even if results are private, users may read their own texts and
 * those addressed to them. The reason for parking a task is never private.
 */
export const mayReadResult = (
  { readResults }: TaskRights,
  { action, createrID, userID }: Pick<HistoryRow, 'action' | 'createrID' | 'userID'>,
  readerID: number,
): boolean => readResults || action === 'park' || createrID === readerID || userID === readerID

/**
 * Returns the checklist answers that a user may read. Private results hide the answers of others only if every
 * recipient has a checklist of their own: a shared one has to show its progress to all. Returns undefined for users who
 * have nothing to answer, since an empty list would mean that nobody has answered.
 */
export function readableAnswers<Row extends Pick<Answer, 'userID' | 'activeUserID'>>(
  db: Database,
  occurrence: OccurrenceRow,
  readerID: number,
  answers: Row[],
): Row[] | undefined {
  const { finishType, privateResult } = optionsOf(occurrence)
  const isPrivate = privateResult && finishType === 'all'
  if (!isPrivate || rightsOn(db, occurrence, readerID).readResults) return answers
  const ownAnswers = answers.filter(answer => answer.userID === readerID || answer.activeUserID === readerID)
  const isRecipient = recipientsOf(db, [occurrence.eventID]).some(recipient => recipient.userID === readerID)
  return isRecipient || ownAnswers.length ? ownAnswers : undefined
}

/**
 * Whether a user may open the files in this part of a task. Files of a result or an answer require access to that
 * result or answer.
 */
export function mayOpenPart(db: Database, occurrence: OccurrenceRow, userID: number, part: string): boolean {
  // "result/5" has the files of a status change, "quest/7" those of an answer.
  const [, type, ID] = /^(result|quest)\/(\d+)$/.exec(part) ?? []
  if (!type) return true
  if (type === 'quest') {
    const answers = db.all<Answer>('SELECT * FROM questResponses WHERE ID = ?', Number(ID))
    return readableAnswers(db, occurrence, userID, answers)?.length === answers.length
  }
  const step = db.get<HistoryRow>(
    'SELECT * FROM taskHistory WHERE ID = ? AND eventID = ?',
    Number(ID),
    occurrence.eventID,
  )
  return !!step && mayReadResult(rightsOn(db, occurrence, userID), step, userID)
}

/** Names of actions in the history, where they differ from those in notifications. */
const historyActions: Partial<Record<string, string>> = {
  ...Object.fromEntries(incompleteTypes.map(action => [action, 'do'])),
  decline: 'cancel',
}

/**
 * Whether the user may still read the text of a notification about this action. The result of a task may have become
 * private since.
 */
export function mayReadNotificationText(
  db: Database,
  occurrence: OccurrenceRow,
  userID: number,
  action: string,
  doerID: number,
): boolean {
  if (!optionsOf(occurrence).privateResult) return true
  const rights = rightsOn(db, occurrence, userID)
  const steps = db.all<HistoryRow>(
    "SELECT * FROM taskHistory WHERE eventID = ? AND action = ? AND createrID = ? AND result != ''",
    occurrence.eventID,
    historyActions[action] ?? action,
    doerID,
  )
  return steps.every(step => mayReadResult(rights, step, userID))
}

/** The rights that determine which fields the form of a task list offers. */
export interface FormRights {
  create: boolean
  /** Users without this right can only assign the task to themselves. */
  chooseRecipients: boolean
  /** Users without this right can only create public tasks. */
  hide: boolean
  /** Without this right, the user's templates stay drafts. */
  publishTemplate: boolean
}

export function formRights(db: Database, userID: number, quorlID: number, list: TaskList): FormRights {
  const permissions = rightsTable(db, userID, [quorlID])[quorlID]
  const may = (module: string, action: Action) => Boolean(permissions?.[module]?.[action])
  const isTask = list.list === tasksList.list
  // The right to create a walkthrough is separate, but its recipients are chosen with the same right as those of tasks.
  const { module, createForOthers } = isTask ? tasksList : list
  return {
    create: mayCreateTasks(productsOf(db, quorlID), permissions, list),
    chooseRecipients: may(module, createForOthers),
    hide: isTask ? may('task', 'public') : may(module, 'private'),
    publishTemplate: may('tmTemplate', 'write'),
  }
}
