import { areas } from '../../api/house/entryTypes.ts'
import { mayWrite } from '../../api/tasks/writing.ts'
import type { Answer } from '../checklists/answers.ts'
import type { Database } from '../core/data/database.ts'
import { adminOf, isAdmin, isLetIn, isOfHouse, rightsTable, type Action } from '../core/house/rights.ts'
import { productsOf } from '../core/house/tools.ts'
import { ofLacks } from '../entries/telling/actions.ts'
import type { EntryRights } from '../entries/entry.ts'
import { mayEditContent, mayUseContent } from '../entries/templates/rights.ts'
import { houseLists, lockOfList, tasksList, type TaskList } from './kinds.ts'
import { optionsOf, recipientsOf, type DayRow, type HistoryRow } from './rows.ts'

/** SQL for the lock of the list that a row of `taskDays` stands in. */
const lock = `CASE taskDays.list
  ${houseLists.map(list => `WHEN '${list}' THEN '${lockOfList(list)}'`).join(' ')} ELSE '${areas.tool.lock}' END`

const hasPart = `(taskDays.createrID = ?1
  OR EXISTS (SELECT 1 FROM taskRecipients WHERE taskRecipients.eventID = taskDays.eventID AND userID = ?1)
  OR EXISTS (SELECT 1 FROM entryReaders
    WHERE kind = 'task' AND entryID = taskID AND entryReaders.dayID = taskDays.dayID AND userID = ?1 AND isObserver = 1)
  OR EXISTS (SELECT 1 FROM taskDispatchers WHERE taskDispatchers.eventID = taskDays.eventID AND userID = ?1))`

/** The same from her side: SQL for the ids of all days in which person ?1 has a part. */
export const ownDays = `SELECT eventID FROM taskDays WHERE createrID = ?1
  UNION SELECT eventID FROM taskRecipients WHERE userID = ?1
  UNION SELECT eventID FROM entryReaders JOIN taskDays ON taskID = entryID AND taskDays.dayID = entryReaders.dayID
    WHERE userID = ?1 AND kind = 'task' AND isObserver = 1
  UNION SELECT eventID FROM taskDispatchers WHERE userID = ?1`

/** SQL that tells whether person ?1 may read a row of `taskDays`. */
export const isReadable = `(${isLetIn('taskDays.quorlID', lock)} AND CASE taskDays.list
  WHEN 'template' THEN taskDays.createrID = ?1 OR ${mayUseContent("'task'", 'taskDays.taskID')}
  ELSE taskDays.isPublic AND ${isOfHouse('taskDays.quorlID')} OR ${hasPart} OR ${adminOf('taskDays.quorlID')} END)`

export const mayRead = (db: Database, { eventID }: Pick<DayRow, 'eventID'>, userID: number): boolean =>
  !!db.get(`SELECT 1 FROM taskDays WHERE eventID = ?2 AND ${isReadable}`, userID, eventID)

/** How much of a list somebody reads in a quorl. */
export type Reach = 'all' | 'public' | 'own'

/** SQL for what a list still has to ask of each row once that is known: nothing else of `isReadable` differs there. */
export const isWithin: Record<Reach, string> = {
  all: 'true',
  public: `(taskDays.isPublic = 1 OR ${hasPart})`,
  own: hasPart,
}

/** Those of the quorls in which she is let into a list. */
export const reachInto = (db: Database, userID: number, list: TaskList, quorlIDs: number[]): Map<number, Reach> =>
  new Map(
    db
      .all<{ quorlID: number; reach: Reach }>(
        `SELECT ID AS quorlID,
           CASE WHEN ${adminOf('quorls.ID')} THEN 'all' WHEN ${isOfHouse('quorls.ID')} THEN 'public' ELSE 'own' END AS reach
         FROM quorls WHERE ID IN (SELECT value FROM json_each(?2)) AND ${isLetIn('quorls.ID', '?3')}`,
        userID,
        JSON.stringify(quorlIDs),
        list.lock,
      )
      .map(({ quorlID, reach }) => [quorlID, reach]),
  )

/** What somebody is to an entry that she may read. */
export interface Standing {
  isAdmin: boolean
  isCreater: boolean
  /** Not one who gave it back, or from whom it was taken. */
  isRecipient: boolean
  isDispatcher: boolean
  /** Looks after the template that the entry holds. */
  editsTemplate: boolean
}

export interface TaskRights extends EntryRights {
  /** Answer for it: confirm results, remind, hand it over to another creator, delete it. */
  manage: boolean
  /** Hand it out, and so choose who gets it. */
  dispatch: boolean
  park: boolean
  /** Read what others gave as their result. */
  readResults: boolean
}

/** What she may do with it beyond reading. Which steps are open to her follows from it and from the work's state. */
export function taskRights(day: Pick<DayRow, 'list' | 'state' | 'options'>, is: Standing): TaskRights {
  const { recipientEdit, privateResult } = optionsOf(day)
  const manage = is.isCreater || is.isAdmin
  const dispatch = is.isDispatcher && day.state === 'inDispatch'
  // What was given to its owner stays on record as it was: whoever has given it out doesn't rewrite that.
  const isOnRecord = day.state === 'done' && !houseLists.includes(day.list)
  const mayComplete = is.isRecipient && recipientEdit && day.list !== 'template' && !isOnRecord
  const edit = manage || dispatch || is.editsTemplate || mayComplete
  return {
    comment: true,
    edit,
    close: manage,
    manage,
    dispatch,
    park: day.list === 'repair' && day.state !== 'done' && (edit || is.isRecipient),
    readResults: manage || !privateResult,
  }
}

/** The same for a single entry. */
export function rightsOn(db: Database, day: DayRow, userID: number): TaskRights {
  const isListed = (table: string, condition = '') =>
    !!db.get(`SELECT 1 FROM ${table} WHERE eventID = ? AND userID = ? ${condition}`, day.eventID, userID)
  return taskRights(day, {
    isAdmin: isAdmin(db, userID, day.quorlID),
    isCreater: day.createrID === userID,
    isRecipient: isListed('taskRecipients', "AND state != 'inactive'"),
    isDispatcher: isListed('taskDispatchers'),
    editsTemplate: !!day.isTemplate && mayEditContent(db, userID, 'task', day.taskID),
  })
}

/** People always know what they gave themselves, and what was said to them. Why something waits is no result. */
export const mayReadResult = (
  { readResults }: TaskRights,
  { action, createrID, userID }: Pick<HistoryRow, 'action' | 'createrID' | 'userID'>,
  readerID: number,
): boolean => readResults || action === 'park' || createrID === readerID || userID === readerID

/**
 * What somebody may read of the answers to a checklist. Where each has one of her own, they are a result like any other; else
 * all have to see how far it is. Nothing for whoever isn't asked herself: an empty list would say that nobody has answered.
 */
export function readableAnswers<Row extends Pick<Answer, 'userID' | 'activeUserID'>>(
  db: Database,
  day: DayRow,
  readerID: number,
  answers: Row[],
): Row[] | undefined {
  const { finishType, privateResult } = optionsOf(day)
  if (!privateResult || finishType !== 'all' || rightsOn(db, day, readerID).readResults) return answers
  const own = answers.filter(one => one.userID === readerID || one.activeUserID === readerID)
  const isAsked = recipientsOf(db, [day.eventID]).some(one => one.userID === readerID)
  return isAsked || own.length ? own : undefined
}

/** The files of a result, or of an answer, are for those who may read it. */
export function mayOpenPart(db: Database, day: DayRow, userID: number, part: string): boolean {
  const [, of, ID] = /^(result|quest)\/(\d+)$/.exec(part) ?? []
  if (!of) return true
  if (of === 'quest') {
    const answers = db.all<Answer>('SELECT * FROM questResponses WHERE ID = ?', Number(ID))
    return readableAnswers(db, day, userID, answers)?.length === answers.length
  }
  const step = db.get<HistoryRow>('SELECT * FROM taskHistory WHERE ID = ? AND eventID = ?', Number(ID), day.eventID)
  return !!step && mayReadResult(rightsOn(db, day, userID), step, userID)
}

/** The history knows these steps by other names. */
const stepOf: Partial<Record<string, string>> = {
  ...Object.fromEntries(ofLacks.map(action => [action, 'do'])),
  decline: 'cancel',
}

/** Whether she may read what was told when somebody did this: results may have become private since. */
export function mayReadWords(db: Database, day: DayRow, userID: number, action: string, doerID: number): boolean {
  if (!optionsOf(day).privateResult) return true
  const rights = rightsOn(db, day, userID)
  return db
    .all<HistoryRow>(
      "SELECT * FROM taskHistory WHERE eventID = ? AND action = ? AND createrID = ? AND result != ''",
      day.eventID,
      stepOf[action] ?? action,
      doerID,
    )
    .every(step => mayReadResult(rights, step, userID))
}

/** What a quorl lets somebody say in the form of a list. */
export interface FormRights {
  create: boolean
  /** Else she gives it to herself. */
  chooseRecipients: boolean
  /** Else everybody may read it. */
  hide: boolean
  /** Else it stays a draft. */
  publishTemplate: boolean
}

export function formRights(db: Database, userID: number, quorlID: number, list: TaskList): FormRights {
  const granted = rightsTable(db, userID, [quorlID])[quorlID]
  const may = (module: string, action: Action) => Boolean(granted?.[module]?.[action])
  const isTask = list.list === tasksList.list
  // It takes a right of its own to make a walkthrough; who gets it is chosen as with any task.
  const { module, createForOthers } = isTask ? tasksList : list
  return {
    create: mayWrite(productsOf(db, quorlID), granted, list),
    chooseRecipients: may(module, createForOthers),
    hide: isTask ? may('task', 'public') : may(module, 'private'),
    publishTemplate: may('tmTemplate', 'write'),
  }
}
