import { hasValue } from '../../../api/common.ts'
import type { TaskListRequest } from '../../../api/tasks/tasks.ts'
import type { SQLInputValue } from 'node:sqlite'
import type { Session } from '../../core/accounts/sessions.ts'
import type { Database } from '../../core/data/database.ts'
import { visibleQuorls } from '../../core/org/directory.ts'
import { timezoneOf, timezoneOfQuorl } from '../../core/org/people.ts'
import type { TaskList } from '../taskLists.ts'
import { isReadableSql, withinReachSql, involvedIDsSql, reachInQuorls, type Reach } from '../rights.ts'
import { showsDone } from './listFilters.ts'

/** The user who requests a list, and what it may contain. */
export interface Reader {
  userID: number
  /** The hotels in which the user has access to the list. */
  quorls: Map<number, Reach>
  /** Time zone of the requested period. */
  timezone: string
}

/** Returns the user with all hotels in which they have access to the list. */
export const listReaderOf = (db: Database, session: Session, list: TaskList): Reader => ({
  userID: session.userID,
  quorls: reachInQuorls(db, session.userID, list, visibleQuorls(db, session).accessibleIDs),
  timezone: timezoneOf(db, session.userID),
})

/**
 * Limits the list to one hotel if the request names one. The requested period is then in the time zone of that hotel.
 */
export function readerIn(db: Database, reader: Reader, { quorlID }: TaskListRequest): Reader {
  const quorl = Number(quorlID)
  if (!quorl) return reader
  const reach = reader.quorls.get(quorl)
  if (!reach) return { ...reader, quorls: new Map() }
  return { ...reader, quorls: new Map([[quorl, reach]]), timezone: timezoneOfQuorl(db, quorl) }
}

/** A query for matching tasks, which returns them in the order of the list. */
export interface Source {
  from: string
  condition: string
  values: Record<string, SQLInputValue>
}

const ofReader = (sql: string) => sql.replaceAll('?1', '$reader')
const mayReadSql = ofReader(isReadableSql)
export const reachSql = (reach: Reach) => ofReader(withinReachSql[reach])
const involvedTasksSql = `(${ofReader(involvedIDsSql)}) AS own CROSS JOIN taskDays ON taskDays.eventID = own.eventID`

/** Returns the queries for the tasks of a list. Which ones are fast depends on the request. */
export function sourcesOf(db: Database, index: string, reader: Reader, request: TaskListRequest): Source[] {
  const selectiveQuery = selectiveFilter(request)
  const isWholeSeries = request.taskGroupID && !request.userID
  const userQuery = isWholeSeries ? undefined : tasksOfUser(reader, request)
  if (selectiveQuery || userQuery) return [fewTasks(reader, selectiveQuery, userQuery)]

  const isRareType = ['WALK', 'INSPECTION'].includes(request.type ?? '')
  // Searching all tasks of a hotel chain for its few walks and inspections would be slow.
  if (isRareType && reader.quorls.size > 5) return [walksAndInspections(reader)]

  const filteredQuorl = quorlOfFilter(db, request)
  const quorls = [...reader.quorls].filter(([quorl]) => filteredQuorl === undefined || quorl === filteredQuorl)
  return quorls.map(([quorl, reach]) => ({
    // Searching all tasks of the hotel for the few that an external user may read would be slow.
    from: reach === 'own' ? involvedTasksSql : `taskDays INDEXED BY ${index}`,
    condition: `quorlID = $quorl AND ${reachSql(reach)}`,
    values: { quorl, reader: reader.userID },
  }))
}

const isInQuorlsSql = 'quorlID IN (SELECT value FROM json_each($quorls))'

/** Returns the query for tasks that match a selective filter, concern one user, or both. */
function fewTasks(reader: Reader, selectiveQuery: TaskQuery | undefined, userQuery: UserQuery | undefined): Source {
  const conditions = [isInQuorlsSql]
  // Users may read all tasks that they are involved in.
  if (!userQuery?.isReader) conditions.push(mayReadSql)
  if (selectiveQuery && userQuery) conditions.push(`own.eventID IN (${userQuery.sql})`)
  const { sql } = (selectiveQuery ?? userQuery)!
  return {
    from: `(${sql}) AS own CROSS JOIN taskDays ON taskDays.eventID = own.eventID`,
    condition: conditions.join(' AND '),
    values: {
      quorls: JSON.stringify([...reader.quorls.keys()]),
      reader: reader.userID,
      ...selectiveQuery?.values,
      ...userQuery?.values,
    },
  }
}

const walksAndInspections = ({ userID, quorls }: Reader): Source => ({
  from: 'taskDays INDEXED BY walksAndInspections',
  condition: `type IN ('WALK', 'INSPECTION') AND ${isInQuorlsSql} AND ${mayReadSql}`,
  values: { quorls: JSON.stringify([...quorls.keys()]), reader: userID },
})

/** Returns the hotel of the type, location or group that the list is filtered by. */
export function quorlOfFilter(db: Database, { categoryID, locationID, groupID }: TaskListRequest): number | undefined {
  const [table, ID] = groupID ? ['groups', groupID] : ['treeNodes', categoryID || locationID]
  if (!Number(ID)) return undefined
  return db.get<{ quorlID: number }>(`SELECT quorlID FROM ${table} WHERE ID = ?`, Number(ID))?.quorlID ?? 0
}

/** SQL for the IDs of tasks. */
interface TaskQuery {
  sql: string
  values: Source['values']
}

interface UserQuery extends TaskQuery {
  /** Whether these are the tasks of the user who requests the list. */
  isReader: boolean
}

/**
 * Returns SQL for the IDs of matching tasks, if the request has a filter that only few tasks match, such as a ticket
 * number.
 */
function selectiveFilter(request: TaskListRequest): TaskQuery | undefined {
  const { singleItem, taskID, dayID, taskGroupID, ticket, parkingState } = request
  const find = (condition: string, values: Source['values'] = {}): TaskQuery => ({
    sql: `SELECT eventID FROM taskDays WHERE ${condition}`,
    values,
  })
  if (hasValue(singleItem) && taskID) {
    return find('taskID = $task AND dayID = $day', { task: Number(taskID), day: Number(dayID ?? 0) })
  }
  if (taskGroupID) return find('taskID = $task', { task: Number(taskGroupID) })
  if (ticket) {
    // Users may type the number with a "#", as the search shows it.
    const number = Number(String(ticket).replace('#', '')) || 0
    return find('taskID IN (SELECT ID FROM tasks WHERE ticket = $ticket)', { ticket: number })
  }
  if (parkingState === 'parkingOnly') return find("secondaryState != ''")
  if (!parkingState || ['normal', 'notParked'].includes(parkingState)) return undefined
  return find("secondaryState != '' AND secondaryState = $parking", { parking: parkingState })
}

/** Returns SQL for the tasks that a user is involved in, or undefined if the request isn't limited to one user. */
function tasksOfUser({ userID }: Reader, request: TaskListRequest): UserQuery | undefined {
  const withDone = showsDone(request)
  // A task is done for recipients who have done their part, even if others haven't.
  const assigned = `SELECT eventID FROM taskRecipients
    WHERE userID = $person AND state ${withDone ? "!= 'inactive'" : "NOT IN ('inactive', 'done')"}`
  const created = `SELECT eventID FROM taskDays WHERE createrID = $person ${withDone ? '' : 'AND isDone = 0'}`
  const observed = `SELECT eventID FROM entryReaders JOIN taskDays ON taskID = entryID AND taskDays.dayID = entryReaders.dayID
    WHERE userID = $person AND kind = 'task' AND isObserver = 1`
  const assignedOrCreated = `${assigned} UNION ${created}`
  const queries = new Map(Object.entries({ my: assignedOrCreated, byMe: created, forMe: assigned, observed }))
  const requestedUserID = Number(request.userID)
  const defaultQuery = requestedUserID ? assignedOrCreated : undefined
  const sql = queries.get(request.filter ?? '') ?? defaultQuery
  if (!sql) return undefined
  const person = requestedUserID || userID
  return { sql, values: { person }, isReader: person === userID }
}
