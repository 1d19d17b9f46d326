import type { TmToolRecord } from '../../../api/org/directory.ts'
import { translateDefaultNames } from '../../../api/texts/defaultNames.ts'
import { exportColumns, type TaskExportColumn, type TaskExportRequest } from '../../../api/tasks/taskExport.ts'
import type { TaskEvent } from '../../../api/tasks/tasks.ts'
import { inBatches } from '../../core/concurrency/renderInWorker.ts'
import type { Database } from '../../core/data/database.ts'
import { quorlOptions, timezoneOfQuorl } from '../../core/org/people.ts'
import { requireQuorl } from '../../core/org/access.ts'
import { HttpError } from '../../core/httpError.ts'
import { publicBaseUrl } from '../../core/requests/address.ts'
import { idSchema, objectSchema, stringSchema, nullableStringSchema } from '../../core/requests/schemas.ts'
import { toUnixTime, parseDay } from '../../core/time/localTime.ts'
import { secondsPerHour, unixNow } from '../../core/time/time.ts'
import { commentPool } from '../../entries/comments/commentPool.ts'
import { tableOf, type Column, type ReportContext, type TableReport } from '../../entries/reports/report.ts'
import { plainText } from '../../entries/richText.ts'
import { pathNames } from '../categories.ts'
import { listOfType, tasksList } from '../taskLists.ts'
import { listReaderOf } from '../lists/listSources.ts'
import { createFormatterForEvents, type TaskFormatter } from './taskFormatter.ts'
import { isReadableSql } from '../rights.ts'
import { actionFieldValues, textOfOption } from '../reading/actionBoxes.ts'
import { taskEvents } from '../reading/record.ts'
import { optionsOf, taskRef, readOccurrences, type OccurrenceRow } from '../rows.ts'

interface Row {
  position: number
  event: TaskEvent
  occurrence: OccurrenceRow
  formatter: TaskFormatter
  /** Time zone of the hotel. */
  timezone: string
  path(nodeID: unknown): string
  comments(): string
  /** Returns the value that a user entered for a tool's field in a status action. */
  actionFieldValue(name: string): unknown
  link: string
}

/**
 * Returns the time from which the task could be done, in Unix seconds. Occurrences of a series are created ahead of
 * time, so they count from the start of their planned day.
 */
function startTimeOf({ occurrence, timezone }: Row): number {
  const { createTime, planned, repeatType } = occurrence
  if (repeatType === 'noRepeat') return createTime
  return Math.max(createTime, toUnixTime({ day: planned, seconds: 0 }, timezone))
}

/**
 * Returns the hours from the time when the task could be done until its completion, with two decimals. Null if it isn't
 * done.
 */
function processingHours(row: Row): number | null {
  const { state, stateTime } = row.occurrence
  if (state !== 'done') return null
  const hundredths = Math.round((stateTime - startTimeOf(row)) / (secondsPerHour / 100))
  return Math.max(0, hundredths / 100)
}

const joined = (...words: (string | undefined)[]) => words.filter(Boolean).join(', ')

/** Returns the results of all recipients. */
function resultsOf({ history }: TaskEvent): string {
  const results = history.map(({ result }) => result).filter(result => result !== undefined)
  return results.map(result => plainText(result)).join('\n')
}

const columns: Record<TaskExportColumn, Omit<Column<Row>, 'label'>> = {
  position: { width: 9, cell: ({ position }) => position },
  id: { width: 9, cell: ({ occurrence }) => occurrence.taskID },
  title: { width: 40, cell: ({ event }) => event.title },
  creater: { width: 22, cell: ({ event, formatter }) => formatter.person(event.createrID) },
  recipients: { width: 30, cell: ({ event, formatter }) => formatter.chosen(event.realRecipients) },
  location: { cell: ({ event }) => joined(event.locName, event.locExtra) },
  locationPath: { width: 30, cell: ({ event, path }) => path(event.locationID) },
  category: { width: 20, cell: ({ event }) => joined(event.catName, event.catExtra) },
  categoryPath: { width: 30, cell: ({ event, path }) => path(event.categoryID) },
  ticket: { width: 9, cell: ({ occurrence }) => occurrence.ticket },
  createTime: { width: 18, cell: ({ event, formatter }) => formatter.toLocalDate(event.createTime) },
  priority: { width: 12, cell: ({ event, formatter }) => formatter.priority(event.priority) },
  newestState: { cell: ({ event, formatter }) => formatter.state(event.stateString) },
  userNewestState: {
    width: 22,
    cell: ({ event, formatter }) => formatter.person(event.history.at(-1)?.createrID ?? 0),
  },
  timeNewestState: { width: 18, cell: ({ occurrence, formatter }) => formatter.toLocalDate(occurrence.stateTime) },
  text: { width: 50, cell: ({ event }) => plainText(event.text) },
  deadline: { width: 18, cell: ({ event, formatter }) => formatter.toLocalDate(event.deadline) },
  timeProcess: { width: 12, cell: processingHours },
  link: { width: 30, cell: ({ link }) => link },
  result: { width: 50, cell: ({ event }) => resultsOf(event) },
  comments: { width: 50, cell: ({ comments }) => comments() },
}

const isCommonColumn = (key: string): key is TaskExportColumn => Object.hasOwn(columns, key)

/** Returns the cell for a field of a tool. Users fill in these fields in the form, or when they take an action. */
function toolFieldCell(name: string, tool: TmToolRecord | undefined): Column<Row>['cell'] {
  const fields = [tool?.additionalFields ?? [], ...Object.values(tool?.actionFields ?? {})].flat()
  const field = fields.find(toolField => toolField.name === name)
  return ({ occurrence, actionFieldValue, formatter }) => {
    const value = optionsOf(occurrence).additionalFields?.[name] ?? actionFieldValue(name) ?? ''
    if (field?.type === 'time') return formatter.toLocalDate(Number(value))
    if (field?.type === 'text') return plainText(String(value))
    return String(textOfOption(value, field))
  }
}

/** Maximum number of rows. Spreadsheet programs become slow with more. */
const maxRows = 50_000
const batchSize = 50

/**
 * Returns the entries of a list that the user may read. Tasks without a deadline count as "TODO", whatever their stored
 * type is.
 */
function findRows(
  { server: { db }, session }: ReportContext,
  { minDate, maxDate }: Asked,
  quorlID: number,
  type: string,
) {
  const list = type ? listOfType(db, type, quorlID) : tasksList
  const { quorls } = listReaderOf(db, session, list)
  const timezone = timezoneOfQuorl(db, quorlID)
  const firstDay = parseDay(minDate)
  const lastDay = parseDay(maxDate)
  const rows = db.find<{ eventID: number }>(
    `SELECT eventID FROM taskDays
     WHERE quorlID = $quorl AND list = $list AND $type IN ('', iif(type IN ('TASK', 'TODO'), iif(deadline, 'TASK', 'TODO'), type))
       AND iif(deadline AND list = 'tasks', deadline, createTime) BETWEEN $start AND $end
       AND ${isReadableSql.replaceAll('?1', '$reader')}
     ORDER BY iif(deadline AND list = 'tasks', deadline, createTime), eventID LIMIT ${maxRows + 1}`,
    {
      quorl: quorls.has(quorlID) ? quorlID : 0,
      list: list.list,
      type,
      reader: session.userID,
      start: firstDay === undefined ? 0 : toUnixTime({ day: firstDay, seconds: 0 }, timezone),
      end: lastDay === undefined ? unixNow() : toUnixTime({ day: lastDay + 1, seconds: 0 }, timezone) - 1,
    },
  )
  if (rows.length > maxRows) throw new HttpError(400, 'This is too much at once. Please choose a shorter period.')
  return { eventIDs: rows.map(({ eventID }) => eventID), tool: list.tool, timezone }
}

/** Returns the columns that the user has selected. */
function selectedColumns(
  { server, texts }: ReportContext,
  selection: Asked['cols'],
  quorlID: number,
  tool?: TmToolRecord,
): Column<Row>[] {
  const translatedTool = tool && translateDefaultNames(texts, tool)
  const offered = exportColumns(texts, quorlOptions(server.db, quorlID), translatedTool)
  return offered
    .filter(({ key }) => selection[key])
    .map(({ key, label }) => {
      const column = isCommonColumn(key) ? columns[key] : { cell: toolFieldCell(key, translatedTool) }
      return { label, ...column }
    })
}

function commentsOf(db: Database, occurrence: OccurrenceRow, userID: number): string {
  const comments = commentPool(db, taskRef(occurrence), userID).threads.flatMap(thread =>
    Object.values(thread.comments),
  )
  return comments.map(comment => plainText(comment.text)).join('\n')
}

/** Returns the value that a user entered for a tool's field in a status action. */
function actionFieldValue(db: Database, occurrence: OccurrenceRow, userID: number, fieldName: string): unknown {
  const isCompleted = ['inEvaluation', 'done'].includes(occurrence.state)
  // Ignore the result of a task that was reopened: lost property that was brought back has no owner any more.
  const validSteps = actionFieldValues(db, userID, occurrence).filter(({ action }) => action !== 'do' || isCompleted)
  const fields = validSteps.flatMap(step => step.fields)
  return fields.findLast(({ name }) => name === fieldName)?.value
}

/** Returns a function that returns the path of a type or location, and caches it. */
function createPathReader(db: Database): Row['path'] {
  const paths = new Map<unknown, string>()
  return nodeID => {
    if (!nodeID) return ''
    if (!paths.has(nodeID)) paths.set(nodeID, pathNames(db, Number(nodeID)).join(' > '))
    return paths.get(nodeID)!
  }
}

/** Loads the rows of the table in batches. */
async function* loadRows(
  { server, session, texts }: ReportContext,
  eventIDs: number[],
  timezone: string,
): AsyncGenerator<Row[]> {
  const { db } = server
  const { userID } = session
  const path = createPathReader(db)
  let position = 0
  for await (const batch of inBatches(eventIDs, batchSize)) {
    const occurrences = readOccurrences(db, batch)
    const events = taskEvents(db, userID, occurrences)
    const formatter = createFormatterForEvents(db, events, texts, timezone)
    yield occurrences.map((occurrence, index): Row => ({
      position: ++position,
      event: events[index]!,
      occurrence,
      formatter,
      timezone,
      path,
      comments: () => commentsOf(db, occurrence, userID),
      actionFieldValue: fieldName => actionFieldValue(db, occurrence, userID, fieldName),
      link: `${publicBaseUrl(server)}#!/tasks/detail/${occurrence.taskID}/${occurrence.dayID}`,
    }))
  }
}

type Asked = Omit<TaskExportRequest, 'format'>

/** Exports a list of tasks, repairs, guest requests or the entries of a tool as a table. */
export const taskTable: TableReport<Asked> = {
  type: 'taskListExport',
  caption: ({ t }) => t('Tasks', 'home'),
  group: 'task',
  rightModule: 'tasks',
  parameterSchema: objectSchema(
    { cols: { type: 'object' }, quorlID: idSchema },
    { type: nullableStringSchema(60), minDate: stringSchema(20), maxDate: stringSchema(20) },
  ),
  table(reader, request) {
    const quorlID = requireQuorl(reader, request.quorlID)
    const { eventIDs, tool, timezone } = findRows(reader, request, quorlID, request.type ?? '')
    return tableOf(selectedColumns(reader, request.cols, quorlID, tool), loadRows(reader, eventIDs, timezone))
  },
}
