import { hasValue } from '../../../api/common.ts'
import type { TaskListRequest, TaskPriority, TaskTypeFilter } from '../../../api/tasks/tasks.ts'
import type { SQLInputValue } from 'node:sqlite'
import type { Database } from '../../core/data/database.ts'
import { nodesBelow } from '../../core/org/trees.ts'
import {
  optionalIdSchema,
  objectSchema,
  scalarSchema,
  stringSchema,
  nullableStringSchema,
} from '../../core/requests/schemas.ts'
import { localTime, toUnixTime } from '../../core/time/localTime.ts'
import { periodOf } from '../../core/time/period.ts'
import { unixNow } from '../../core/time/time.ts'
import type { TaskList } from '../taskLists.ts'
import { priorities } from '../reading/record.ts'

/** Collects the conditions of a query. Put input from users into `values`, never into a condition. */
export class Filters {
  conditions: string[] = []
  values: Record<string, SQLInputValue> = {}

  add(condition: string, values: Record<string, SQLInputValue> = {}) {
    this.conditions.push(condition)
    Object.assign(this.values, values)
  }
}

/** Whether the list contains tasks that are done. */
export const showsDone = ({ showDone, state }: TaskListRequest) => hasValue(showDone) || state === 'done'

const isOverdueSql = '(deadline BETWEEN 1 AND $now AND isDone = 0)'
/**
 * SQL: whether nobody has started a task by its deadline. Tasks in progress aren't expired, so a list that hides
 * expired ones still shows them.
 */
const isExpiredSql = "(deadline BETWEEN 1 AND $now AND state IN ('pending', 'inProgress'))"
/**
 * SQL condition for an expired occurrence that nobody will catch up on, because a later one of its series was due, too.
 */
const isMissedSql = `(${isExpiredSql} AND EXISTS (
  SELECT 1 FROM taskDays AS later WHERE later.taskID = taskDays.taskID AND later.dayID > taskDays.dayID
    AND later.deadline BETWEEN taskDays.deadline + 1 AND $now))`

const inNodesSql = (name: string) => `IN (SELECT value FROM json_each($${name}))`

/** Adds the filters that don't depend on the user. */
export function filterEntries(db: Database, filters: Filters, { tool }: TaskList, request: TaskListRequest) {
  const nodesAt = (ID: number) => JSON.stringify(hasValue(request.nodeOnly) ? [ID] : nodesBelow(db, ID))
  for (const column of ['categoryID', 'locationID'] as const) {
    const nodeID = Number(request[column])
    if (nodeID) filters.add(`${column} ${inNodesSql(column)}`, { [column]: nodesAt(nodeID) })
  }
  for (const [index, { key }] of (tool?.trees ?? []).entries()) {
    const nodeID = Number(request[`${key}ID`])
    if (!nodeID) continue
    const name = `tree${index}`
    // One of the trees contains the types of the entries, the others belong to their fields.
    const isTypeTree = key === tool!.categoryTreeKey
    const hasTypeSql = `categoryID ${inNodesSql(name)}`
    const hasFieldSql = `EXISTS (
      SELECT 1 FROM taskVersions, json_each(options, '$.additionalFields') AS field
      WHERE taskVersions.ID = versionID AND json_valid(field.value) AND field.value ->> '$[0].ID' ${inNodesSql(name)})`
    filters.add(isTypeTree ? hasTypeSql : hasFieldSql, { [name]: nodesAt(nodeID) })
  }
  if (request.groupID) {
    filters.add('versionID IN (SELECT versionID FROM taskGroups WHERE groupID = $group)', {
      group: Number(request.groupID),
    })
  }
  if (request.state === 'expired') filters.add(isOverdueSql, { now: unixNow() })
  else if (request.state) filters.add('state = $state', { state: request.state })
  if (request.parkingState === 'notParked') filters.add("secondaryState = ''")
  const minPriority = priorities.indexOf(request.priorityMin as TaskPriority)
  const maxPriority = priorities.indexOf(request.priorityMax as TaskPriority)
  if (minPriority > 0) filters.add('priority >= $leastPriority', { leastPriority: minPriority })
  if (maxPriority >= 0) filters.add('priority <= $mostPriority', { mostPriority: maxPriority })
}

const typeConditions: Record<TaskTypeFilter, string> = {
  WALK: "type = 'WALK'",
  INSPECTION: "type = 'INSPECTION'",
  TODO: "type IN ('TASK', 'TODO') AND deadline = 0",
  TASK_TODO: "type IN ('TASK', 'TODO')",
  TASK: "type IN ('TASK', 'TODO')",
}

/** Filters the list of tasks by the selected type. */
export function filterByType(filters: Filters, { type = '' }: TaskListRequest) {
  if (Object.hasOwn(typeConditions, type)) filters.add(typeConditions[type as TaskTypeFilter])
}

/** A section of the sorted list: the tasks between two values of its first sort column. */
export interface Part {
  condition: string
  from?: number
  to?: number
  /** Whether these tasks are sorted after those of all other parts. */
  isLast?: true
}

const isInPeriodSql = (time: string) => `${time} >= $start AND ${time} < $end`
const wasDoneInPeriodSql = `isDone = 1 AND ${isInPeriodSql('stateTime')}`

interface ShownPeriod {
  start: number
  end: number
  /** When today begins. */
  today: number
  /** Whether the list contains tasks that are open. */
  showsOpen: boolean
  /** Whether the list contains tasks that are done. */
  showsDone: boolean
}

/**
 * Returns the sections of a task list for a period, and adds the values of their conditions to `filters`. Open tasks
 * without a deadline, and overdue ones, are in every period, except for missed occurrences (`isMissedSql`).
 */
export function partsOf(
  { byDeadline }: TaskList,
  filters: Filters,
  timezone: string,
  request: TaskListRequest,
): Part[] {
  const { start = 0, end = Number.MAX_SAFE_INTEGER } = periodOf(timezone, request)
  const now = unixNow()
  Object.assign(filters.values, { start, end, now })
  const { state } = request
  const period: ShownPeriod = {
    start,
    end,
    today: toUnixTime({ day: localTime(now, timezone).day, seconds: 0 }, timezone),
    showsOpen: state !== 'done',
    showsDone: showsDone(request) && (!state || state === 'done'),
  }
  return byDeadline ? partsByDeadline(period, request) : partsByCreation(period, request)
}

function partsByCreation({ showsOpen, showsDone }: ShownPeriod, request: TaskListRequest): Part[] {
  const hasPeriod = request.periodStart || request.periodEnd
  const isCreatedInPeriodSql = hasPeriod ? isInPeriodSql('createTime') : 'true'
  const parts: Part[] = []
  if (showsOpen) parts.push({ condition: `isDone = 0 AND ${isCreatedInPeriodSql}` })
  if (showsDone) {
    const byDoneTime = hasValue(request.includeDoneInTimespan)
    parts.push({ condition: byDoneTime ? wasDoneInPeriodSql : `isDone = 1 AND ${isCreatedInPeriodSql}` })
  }
  return parts
}

function partsByDeadline(period: ShownPeriod, request: TaskListRequest): Part[] {
  const { start, end, today } = period
  const parts: Part[] = []
  if (period.showsOpen) parts.push({ condition: `isDone = 0 AND ${isShownInPeriodSql(period, request)}`, to: end })
  if (!period.showsDone) return parts
  if (hasValue(request.includeDoneInTimespan)) return [...parts, { condition: wasDoneInPeriodSql }]
  return [
    ...parts,
    { condition: 'isDone = 1', from: Math.max(start, today), to: end },
    { condition: 'isDone = 1', from: Math.max(start, 1), to: Math.min(end, today), isLast: true },
    // To-dos have no deadline, so find them by the time when they were done.
    { condition: wasDoneInPeriodSql, to: 1 },
  ]
}

/** SQL: whether an open task is shown in a period. The end of the period is checked elsewhere: see `Part.to`. */
function isShownInPeriodSql({ start, today }: ShownPeriod, { showExpired, taskGroupID }: TaskListRequest): string {
  const showsExpired = showExpired === undefined || hasValue(showExpired)
  if (showsExpired) return `(deadline >= $start OR deadline < $now AND NOT ${isMissedSql})`
  const isDueSql = '(deadline >= $start OR deadline = 0)'
  // Hide expired tasks, except in the list of a single series, and in periods that begin today or later.
  const hidesExpired = !taskGroupID && start < today
  return hidesExpired ? `${isDueSql} AND NOT ${isExpiredSql}` : isDueSql
}

const day = nullableStringSchema(20)

/** JSON schema of the requests for lists of tasks. */
export const listRequest = objectSchema<TaskListRequest>(
  {},
  {
    filter: nullableStringSchema(20),
    type: nullableStringSchema(60),
    state: nullableStringSchema(30),
    sort: nullableStringSchema(30),
    categoryID: optionalIdSchema,
    locationID: optionalIdSchema,
    userID: optionalIdSchema,
    groupID: optionalIdSchema,
    taskID: optionalIdSchema,
    dayID: optionalIdSchema,
    taskGroupID: optionalIdSchema,
    periodStart: day,
    periodEnd: day,
    parkingState: nullableStringSchema(100),
    quorlID: optionalIdSchema,
    priorityMin: nullableStringSchema(10),
    priorityMax: nullableStringSchema(10),
    includeDoneInTimespan: scalarSchema,
    nodeOnly: scalarSchema,
    showDone: scalarSchema,
    showExpired: scalarSchema,
    currentOnly: scalarSchema,
    singleItem: scalarSchema,
    ticket: scalarSchema,
    first: stringSchema(500),
  },
)
