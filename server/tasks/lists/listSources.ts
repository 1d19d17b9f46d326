import { hasValue } from '../../../api/common.ts'
import type { TaskListRequest } from '../../../api/tasks/tasks.ts'
import type { SQLInputValue } from 'node:sqlite'
import type { Session } from '../../core/accounts/sessions.ts'
import type { Database } from '../../core/data/database.ts'
import { visibleQuorls } from '../../core/house/directory.ts'
import { timezoneOf, timezoneOfQuorl } from '../../core/house/people.ts'
import type { TaskList } from '../kinds.ts'
import { isReadable, isWithin, ownDays, reachInto, type Reach } from '../rights.ts'
import { showsDone } from './listFilters.ts'

/** Who looks, and where. */
export interface Reader {
  userID: number
  /** Those in which she is let into this list. */
  quorls: Map<number, Reach>
  /** Where the days of the period begin. */
  timezone: string
}

/** Who asks for a list, and where she may look. */
export const readerOf = (db: Database, session: Session, list: TaskList): Reader => ({
  userID: session.userID,
  quorls: reachInto(db, session.userID, list, visibleQuorls(db, session).open),
  timezone: timezoneOf(db, session.userID),
})

/** The same in a single hotel, whose days the period means then. */
export function readerIn(db: Database, reader: Reader, { quorlID }: TaskListRequest): Reader {
  const quorl = Number(quorlID)
  if (!quorl) return reader
  const reach = reader.quorls.get(quorl)
  if (!reach) return { ...reader, quorls: new Map() }
  return { ...reader, quorls: new Map([[quorl, reach]]), timezone: timezoneOfQuorl(db, quorl) }
}

/** Where entries are looked for: each source gives them in the order of the list. */
export interface Source {
  from: string
  condition: string
  values: Record<string, SQLInputValue>
}

const ofReader = (sql: string) => sql.replaceAll('?1', '$reader')
const mayRead = ofReader(isReadable)
export const withinReach = (reach: Reach) => ofReader(isWithin[reach])
const ownEntries = `(${ofReader(ownDays)}) AS own CROSS JOIN taskDays ON taskDays.eventID = own.eventID`

export function sourcesOf(db: Database, index: string, reader: Reader, request: TaskListRequest): Source[] {
  const { userID, quorls } = reader
  const quorlIDs = [...quorls.keys()]
  const entries = chosenEntries(request)
  const people = request.taskGroupID && !request.userID ? undefined : entriesOfPerson(reader, request)
  if (entries || people) {
    const inPlace = 'quorlID IN (SELECT value FROM json_each($quorls))'
    const conditions = [
      inPlace,
      ...(people?.isReader ? [] : [mayRead]),
      ...(entries && people ? [`own.eventID IN (${people.sql})`] : []),
    ]
    return [
      {
        from: `(${entries?.sql ?? people!.sql}) AS own CROSS JOIN taskDays ON taskDays.eventID = own.eventID`,
        condition: conditions.join(' AND '),
        values: { quorls: JSON.stringify(quorlIDs), reader: userID, ...entries?.values, ...people?.values },
      },
    ]
  }
  if (quorlIDs.length > 5 && ['WALK', 'INSPECTION'].includes(request.type ?? '')) {
    // They are rare: to look for them among all tasks of a chain would take too long.
    return [
      {
        from: 'taskDays INDEXED BY walksAndInspections',
        condition: `type IN ('WALK', 'INSPECTION') AND quorlID IN (SELECT value FROM json_each($quorls)) AND ${mayRead}`,
        values: { quorls: JSON.stringify(quorlIDs), reader: userID },
      },
    ]
  }
  const only = placeOfFilter(db, request)
  return [...quorls]
    .filter(([quorl]) => only === undefined || quorl === only)
    .map(([quorl, reach]) => ({
      // To look for the few that are hers among all of the quorl would take too long.
      from: reach === 'own' ? ownEntries : `taskDays INDEXED BY ${index}`,
      condition: `quorlID = $quorl AND ${withinReach(reach)}`,
      values: { quorl, reader: userID },
    }))
}

/** Categories, places and groups belong to one quorl. */
function placeOfFilter(db: Database, { categoryID, locationID, groupID }: TaskListRequest): number | undefined {
  const [table, ID] = groupID ? ['groups', groupID] : ['treeNodes', categoryID || locationID]
  if (!Number(ID)) return undefined
  return db.get<{ quorlID: number }>(`SELECT quorlID FROM ${table} WHERE ID = ?`, Number(ID))?.quorlID ?? 0
}

/** Filters that only few entries pass, by SQL that finds their ids. */
function chosenEntries({ singleItem, taskID, dayID, taskGroupID, ticket, parkingState }: TaskListRequest) {
  const find = (condition: string, values: Source['values'] = {}) => ({
    sql: `SELECT eventID FROM taskDays WHERE ${condition}`,
    values,
  })
  if (hasValue(singleItem) && taskID) {
    return find('taskID = $task AND dayID = $day', { task: Number(taskID), day: Number(dayID ?? 0) })
  }
  if (taskGroupID) return find('taskID = $task', { task: Number(taskGroupID) })
  if (ticket) {
    // The search has it with a "#".
    const number = Number(String(ticket).replace('#', '')) || 0
    return find('taskID IN (SELECT ID FROM tasks WHERE ticket = $ticket)', { ticket: number })
  }
  if (parkingState === 'parkingOnly') return find("secondaryState != ''")
  if (!parkingState || ['normal', 'notParked'].includes(parkingState)) return undefined
  return find("secondaryState != '' AND secondaryState = $parking", { parking: parkingState })
}

/** The entries that a person has a part in; undefined when everybody's are asked for. */
function entriesOfPerson({ userID }: Reader, request: TaskListRequest) {
  const withDone = showsDone(request)
  // Whoever has done her part is through with it, even if others are not.
  const given = `SELECT eventID FROM taskRecipients
    WHERE userID = $person AND state ${withDone ? "!= 'inactive'" : "NOT IN ('inactive', 'done')"}`
  const made = `SELECT eventID FROM taskDays WHERE createrID = $person ${withDone ? '' : 'AND isDone = 0'}`
  const observed = `SELECT eventID FROM entryReaders JOIN taskDays ON taskID = entryID AND taskDays.dayID = entryReaders.dayID
    WHERE userID = $person AND kind = 'task' AND isObserver = 1`
  const all = `${given} UNION ${made}`
  const parts = new Map(Object.entries({ my: all, byMe: made, forMe: given, observed }))
  const person = Number(request.userID) || userID
  const sql = parts.get(request.filter ?? '') ?? (Number(request.userID) ? all : undefined)
  return sql ? { sql, values: { person }, isReader: person === userID } : undefined
}
