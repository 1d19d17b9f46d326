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
  quorls: reachInQuorls(db, session.userID, list, visibleQuorls(db, session).open),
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

export function sourcesOf(db: Database, index: string, reader: Reader, request: TaskListRequest): Source[] {
  const { userID, quorls } = reader
  const quorlIDs = [...quorls.keys()]
  const selected = selectiveFilter(request)
  const userTasks = request.taskGroupID && !request.userID ? undefined : tasksOfUser(reader, request)
  if (selected || userTasks) {
    const inQuorlsSql = 'quorlID IN (SELECT value FROM json_each($quorls))'
    const conditions = [
      inQuorlsSql,
      ...(userTasks?.isReader ? [] : [mayReadSql]),
      ...(selected && userTasks ? [`own.eventID IN (${userTasks.sql})`] : []),
    ]
    return [
      {
        from: `(${selected?.sql ?? userTasks!.sql}) AS own CROSS JOIN taskDays ON taskDays.eventID = own.eventID`,
        condition: conditions.join(' AND '),
        values: { quorls: JSON.stringify(quorlIDs), reader: userID, ...selected?.values, ...userTasks?.values },
      },
    ]
  }
  if (quorlIDs.length > 5 && ['WALK', 'INSPECTION'].includes(request.type ?? '')) {
    // Walks and inspections are rare: searching all tasks of a hotel chain for them would be slow.
    return [
      {
        from: 'taskDays INDEXED BY walksAndInspections',
        condition: `type IN ('WALK', 'INSPECTION') AND quorlID IN (SELECT value FROM json_each($quorls)) AND ${mayReadSql}`,
        values: { quorls: JSON.stringify(quorlIDs), reader: userID },
      },
    ]
  }
  const filteredQuorl = quorlOfFilter(db, request)
  return [...quorls]
    .filter(([quorl]) => filteredQuorl === undefined || quorl === filteredQuorl)
    .map(([quorl, reach]) => ({
      // Searching all tasks of the hotel for the few that an external user may read would be slow.
      from: reach === 'own' ? involvedTasksSql : `taskDays INDEXED BY ${index}`,
      condition: `quorlID = $quorl AND ${reachSql(reach)}`,
      values: { quorl, reader: userID },
    }))
}

/** Returns the hotel of the type, location or group that the list is filtered by. */
function quorlOfFilter(db: Database, { categoryID, locationID, groupID }: TaskListRequest): number | undefined {
  const [table, ID] = groupID ? ['groups', groupID] : ['treeNodes', categoryID || locationID]
  if (!Number(ID)) return undefined
  return db.get<{ quorlID: number }>(`SELECT quorlID FROM ${table} WHERE ID = ?`, Number(ID))?.quorlID ?? 0
}

/**
 * Returns SQL for the IDs of matching tasks, if the request has a filter that only few tasks match, such as a ticket
 * number.
 */
function selectiveFilter({ singleItem, taskID, dayID, taskGroupID, ticket, parkingState }: TaskListRequest) {
  const find = (condition: string, values: Source['values'] = {}) => ({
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
function tasksOfUser({ userID }: Reader, request: TaskListRequest) {
  const withDone = showsDone(request)
  // A task is done for recipients who have done their part, even if others haven't.
  const assigned = `SELECT eventID FROM taskRecipients
    WHERE userID = $person AND state ${withDone ? "!= 'inactive'" : "NOT IN ('inactive', 'done')"}`
  const created = `SELECT eventID FROM taskDays WHERE createrID = $person ${withDone ? '' : 'AND isDone = 0'}`
  const observed = `SELECT eventID FROM entryReaders JOIN taskDays ON taskID = entryID AND taskDays.dayID = entryReaders.dayID
    WHERE userID = $person AND kind = 'task' AND isObserver = 1`
  const all = `${assigned} UNION ${created}`
  const parts = new Map(Object.entries({ my: all, byMe: created, forMe: assigned, observed }))
  const person = Number(request.userID) || userID
  const sql = parts.get(request.filter ?? '') ?? (Number(request.userID) ? all : undefined)
  return sql ? { sql, values: { person }, isReader: person === userID } : undefined
}
