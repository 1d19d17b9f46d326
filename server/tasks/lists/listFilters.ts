import { hasValue } from '../../../api/common.ts'
import type { TaskListRequest, TaskPriority, TaskTypeFilter } from '../../../api/tasks/tasks.ts'
import type { SQLInputValue } from 'node:sqlite'
import type { Database } from '../../core/data/database.ts'
import { nodesBelow } from '../../core/house/trees.ts'
import { idOrNothing, record, single, text, textOrNull } from '../../core/requests/schemas.ts'
import { localTime, momentOf } from '../../core/time/localTime.ts'
import { periodOf } from '../../core/time/period.ts'
import { unixNow } from '../../core/time/time.ts'
import type { TaskList } from '../kinds.ts'
import { priorities } from '../reading/record.ts'

/** Conditions are joined from the words of this file; what people sent stands in the values alone. */
export class Filters {
  conditions: string[] = []
  values: Record<string, SQLInputValue> = {}

  add(condition: string, values: Record<string, SQLInputValue> = {}) {
    this.conditions.push(condition)
    Object.assign(this.values, values)
  }
}

/** Done entries show only when that was asked for. */
export const showsDone = ({ showDone, state }: TaskListRequest) => hasValue(showDone) || state === 'done'

const isOverdue = '(deadline BETWEEN 1 AND $now AND isDone = 0)'
/** What nobody works on by then, as `shownState` has it: what is under way doesn't vanish from a list that hides these. */
const isExpired = "(deadline BETWEEN 1 AND $now AND state IN ('pending', 'inProgress'))"
/** Nobody makes up for a day of a series once the next one is due. */
const isMissed = `(${isExpired} AND EXISTS (
  SELECT 1 FROM taskDays AS later WHERE later.taskID = taskDays.taskID AND later.dayID > taskDays.dayID
    AND later.deadline BETWEEN taskDays.deadline + 1 AND $now))`

const inNodes = (name: string) => `IN (SELECT value FROM json_each($${name}))`

/** What is asked of an entry itself, whoever asks. */
export function filterEntries(db: Database, filters: Filters, { tool }: TaskList, request: TaskListRequest) {
  const nodesAt = (ID: number) => JSON.stringify(hasValue(request.nodeOnly) ? [ID] : nodesBelow(db, ID))
  for (const column of ['categoryID', 'locationID'] as const) {
    const nodeID = Number(request[column])
    if (nodeID) filters.add(`${column} ${inNodes(column)}`, { [column]: nodesAt(nodeID) })
  }
  tool?.trees?.forEach(({ key }, at) => {
    const nodeID = Number(request[`${key}ID`])
    if (!nodeID) return
    // One tree names the entry's type, the others stand in its fields.
    const inFields = `EXISTS (
      SELECT 1 FROM taskVersions, json_each(options, '$.additionalFields') AS field
      WHERE taskVersions.ID = versionID AND json_valid(field.value) AND field.value ->> '$[0].ID' ${inNodes(`tree${at}`)})`
    filters.add(key === tool.categoryTreeKey ? `categoryID ${inNodes(`tree${at}`)}` : inFields, {
      [`tree${at}`]: nodesAt(nodeID),
    })
  })
  if (request.groupID) {
    filters.add('versionID IN (SELECT versionID FROM taskGroups WHERE groupID = $group)', {
      group: Number(request.groupID),
    })
  }
  if (request.state === 'expired') filters.add(isOverdue, { now: unixNow() })
  else if (request.state) filters.add('state = $state', { state: request.state })
  if (request.parkingState === 'notParked') filters.add("secondaryState = ''")
  const [least, most] = [request.priorityMin, request.priorityMax].map(one => priorities.indexOf(one as TaskPriority))
  if (least! > 0) filters.add('priority >= $leastPriority', { leastPriority: least! })
  if (most! >= 0) filters.add('priority <= $mostPriority', { mostPriority: most! })
}

const types: Record<TaskTypeFilter, string> = {
  WALK: "type = 'WALK'",
  INSPECTION: "type = 'INSPECTION'",
  TODO: "type IN ('TASK', 'TODO') AND deadline = 0",
  TASK_TODO: "type IN ('TASK', 'TODO')",
  TASK: "type IN ('TASK', 'TODO')",
}

/** Entries that lie together in the order of the list, between two values of its first key. */
export interface Part {
  condition: string
  from?: number
  to?: number
  /** They come after those of all others. */
  isLast?: true
}

/** What the period lets through. Whatever is open without a deadline, or overdue and not missed, belongs to any period. */
export function partsOf(
  { byDeadline }: TaskList,
  filters: Filters,
  timezone: string,
  request: TaskListRequest,
): Part[] {
  const { start = 0, end = Number.MAX_SAFE_INTEGER } = periodOf(timezone, request)
  const now = unixNow()
  const today = momentOf({ day: localTime(now, timezone).day, seconds: 0 }, timezone)
  const { state } = request
  const byDoneTime = hasValue(request.includeDoneInTimespan)
  const open = state === 'done' ? [] : ['isDone = 0']
  const done = showsDone(request) && (!state || state === 'done') ? ['isDone = 1'] : []
  const since = (time: string) => `${time} >= $start AND ${time} < $end`
  const wasDoneThen = done.map(condition => ({ condition: `${condition} AND ${since('stateTime')}` }))
  Object.assign(filters.values, { start, end, now })
  if (!byDeadline) {
    const when = request.periodStart || request.periodEnd ? since('createTime') : 'true'
    const createdThen = (condition: string) => ({ condition: `${condition} AND ${when}` })
    return [...open.map(createdThen), ...(byDoneTime ? wasDoneThen : done.map(createdThen))]
  }
  const { type = '' } = request
  if (Object.hasOwn(types, type)) filters.add(types[type as TaskTypeFilter])
  const showsExpired = request.showExpired === undefined || hasValue(request.showExpired)
  // Whoever looks at the days of one series, or at today alone, wants what was missed there, too.
  const hidden = request.taskGroupID || start >= today ? '' : `AND NOT ${isExpired}`
  const inTime = showsExpired
    ? `(deadline >= $start OR deadline < $now AND NOT ${isMissed})`
    : `(deadline >= $start OR deadline = 0) ${hidden}`
  return [
    ...open.map(condition => ({ condition: `${condition} AND ${inTime}`, to: end })),
    ...(byDoneTime
      ? wasDoneThen
      : [
          ...done.flatMap((condition): Part[] => [
            { condition, from: Math.max(start, today), to: end },
            { condition, from: Math.max(start, 1), to: Math.min(end, today), isLast: true },
          ]),
          // To-dos that are done stand in the days on which that happened.
          ...wasDoneThen.map(part => ({ ...part, to: 1 })),
        ]),
  ]
}

const day = textOrNull(20)

/** What requests for a list say. */
export const listRequest = record<TaskListRequest>(
  {},
  {
    filter: textOrNull(20),
    type: textOrNull(60),
    state: textOrNull(30),
    sort: textOrNull(30),
    categoryID: idOrNothing,
    locationID: idOrNothing,
    userID: idOrNothing,
    groupID: idOrNothing,
    taskID: idOrNothing,
    dayID: idOrNothing,
    taskGroupID: idOrNothing,
    periodStart: day,
    periodEnd: day,
    parkingState: textOrNull(100),
    quorlID: idOrNothing,
    priorityMin: textOrNull(10),
    priorityMax: textOrNull(10),
    includeDoneInTimespan: single,
    nodeOnly: single,
    showDone: single,
    showExpired: single,
    singleItem: single,
    ticket: single,
    first: text(500),
  },
)
