/*
 * Exports lists of tasks, or of a tool's entries, as csv or xlsx with the columns the reader
 * chose. A request first passes requireQuorl, then findRows collects the ids of the matching,
 * readable days, and only after that are the details read, in small pieces. For each day a Row
 * brings together what the column functions need, and these turn it into cells. The rows flow
 * through a generator into makeAside, so the details of all days need not be gathered here first.
 */
import type { TmToolRecord } from '../../../api/directory.ts'
import { exportColumns } from '../../../api/taskExport.ts'
import type { TaskEvent, TaskExportColumn, TaskExportRequest } from '../../../api/tasks.ts'
import type { FastifyInstance, FastifyRequest } from 'fastify'
import { requireQuorl, sessionOf } from '../../core/access.ts'
import { publicAddress } from '../../core/address.ts'
import { inPieces, makeAside } from '../../core/aside.ts'
import { momentOf, readDay } from '../../core/localTime.ts'
import { quorlOptions } from '../../core/people.ts'
import { id, record, text, textOrNull } from '../../core/schemas.ts'
import type { Cell } from '../../core/spreadsheet.ts'
import { textsFor, type Texts } from '../../core/texts.ts'
import { hour, unixNow } from '../../core/time.ts'
import { commentPool } from '../../entries/commentPool.ts'
import { plainText } from '../../entries/richText.ts'
import { pathNames } from '../categories.ts'
import { plannedDay } from '../reading/plannedDay.ts'
import { listOfType, tasksList } from '../kinds.ts'
import { readerOf } from '../lists/listRoutes.ts'
import { namesFor, type Names } from './names.ts'
import { isReadable } from '../rights.ts'
import { taskEvents } from '../reading/record.ts'
import { optionsOf, placeOfDay, readDays, type DayRow } from '../reading/rows.ts'

/**
 * Everything a column may need for one line. path and comments are functions, so the database is
 * asked only if a chosen column calls them.
 */
interface Row {
  position: number
  event: TaskEvent
  day: DayRow
  names: Names
  /** Of the hotel. */
  timezone: string
  path(nodeID: unknown): string
  comments(): string
  link: string
}

/** The days of a series are stored together: each counts from its own morning on. */
const beginOf = ({ day, timezone }: Row) =>
  day.repeatType === 'noRepeat'
    ? day.createTime
    : Math.max(day.createTime, momentOf({ day: plannedDay(day) ?? 0, seconds: 0 }, timezone))

const joined = (...words: (string | undefined)[]) => words.filter(Boolean).join(', ')
/**
 * Undefined while the history is empty, so users of it need a fallback, as userNewestState has
 * with the id 0.
 */
const lastOf = ({ history }: TaskEvent) => history.at(-1)

/**
 * How each usual column gets its cell; labels come from exportColumns. timeProcess stays empty
 * until the day is done. It rounds to hundredths of an hour: 100 minutes are 166.67 hundredths, so
 * 167, which gives 1.67. A day finished before its own morning counts as 0, not as a negative
 * time.
 */
const columns: Record<TaskExportColumn, { width?: number; cell: (row: Row) => Cell }> = {
  position: { width: 9, cell: ({ position }) => position },
  id: { width: 9, cell: ({ day }) => day.taskID },
  title: { width: 40, cell: ({ event }) => event.title },
  creater: { width: 22, cell: ({ event, names }) => names.person(event.createrID) },
  recipients: { width: 30, cell: ({ event, names }) => names.chosen(event.realRecipients) },
  location: { cell: ({ event }) => joined(event.locName, event.locExtra) },
  locationPath: { width: 30, cell: ({ event, path }) => path(event.locationID) },
  category: { width: 20, cell: ({ event }) => joined(event.catName, event.catExtra) },
  categoryPath: { width: 30, cell: ({ event, path }) => path(event.categoryID) },
  ticket: { width: 9, cell: ({ day }) => day.ticket },
  createTime: { width: 18, cell: ({ event, names }) => names.clock(event.createTime) },
  priority: { width: 12, cell: ({ event, names }) => names.priority(event.priority) },
  newestState: { cell: ({ event, names }) => names.state(event.stateString) },
  userNewestState: {
    width: 22,
    cell: ({ event, names }) => names.person(lastOf(event)?.createrID ?? 0),
  },
  timeNewestState: { width: 18, cell: ({ day, names }) => names.clock(day.stateTime) },
  text: { width: 50, cell: ({ event }) => plainText(event.text) },
  deadline: { width: 18, cell: ({ event, names }) => names.clock(event.deadline) },
  timeProcess: {
    width: 12,
    // In hours.
    cell: row =>
      row.day.state === 'done'
        ? Math.max(0, Math.round((row.day.stateTime - beginOf(row)) / (hour / 100)) / 100)
        : null,
  },
  link: { width: 30, cell: ({ link }) => link },
  result: {
    width: 50,
    // Entries of the history without a result add nothing, so no blank lines appear between the
    // others.
    cell: ({ event }) => event.history.flatMap(({ result }) => (result ? plainText(result) : [])).join('\n'),
  },
  comments: { width: 50, cell: ({ comments }) => comments() },
}

/**
 * Asks for own keys only: a tool's field called "toString" must not be taken for a usual column.
 */
const isUsual = (key: string): key is TaskExportColumn => Object.hasOwn(columns, key)

/** What a tool's own field holds. */
const ownCell =
  (name: string) =>
  ({ day }: Row): Cell =>
    String(optionsOf(day).additionalFields?.[name] ?? '')

/** More than this no program opens with pleasure. */
const mostRows = 50_000
/**
 * How many entries are read in one step; it bounds the events, names and comments held for a
 * piece.
 */
const atOnce = 50

const body = record(
  { cols: { type: 'object' }, quorlID: id },
  { type: textOrNull(60), minDate: text(20), maxDate: text(20), format: { enum: ['csv', 'xlsx'] } },
)

/** Lists as tables for the usual programs. */
export function taskExports(app: FastifyInstance) {
  const { db } = app

  // Finds which entries belong in the table, in the order of the rows. An empty type means the
  // list of tasks, otherwise the type decides the list and its tool.
  function findRows(request: FastifyRequest<{ Body: TaskExportRequest }>, quorlID: number, type: string) {
    const session = sessionOf(request)
    const list = type ? listOfType(db, type, quorlID) : tasksList
    const reader = readerOf(db, session, list)
    // The days asked for begin and end by the clock of the quorl, not of the reader. Its row must
    // exist.
    const { timezone } = db.get<{ timezone: string }>('SELECT timezone FROM quorls WHERE ID = ?', quorlID)!
    const [start, end] = [readDay(request.body.minDate), readDay(request.body.maxDate)]
    // In the list of tasks a deadline decides the date, elsewhere and without one the creation
    // does. The last day is included: the range ends one second before the next local morning,
    // which also holds for days of 23 or 25 hours. Without a last day it ends now, so later
    // deadlines stay out. If the limit is reached, the latest rows are the ones left out. A quorl
    // the reader does not belong to is replaced by 0. The readable condition counts its
    // parameters, so its ?1 is renamed to fit the named ones here.
    const rows = db.find<{ eventID: number }>(
      `SELECT eventID FROM taskDays
       WHERE quorlID = $quorl AND list = $list AND ($type = '' OR type = $type)
         AND iif(deadline AND list = 'tasks', deadline, createTime) BETWEEN $start AND $end
         AND ${isReadable.replaceAll('?1', '$reader')}
       ORDER BY iif(deadline AND list = 'tasks', deadline, createTime), eventID LIMIT ${mostRows}`,
      {
        quorl: reader.quorls.has(quorlID) ? quorlID : 0,
        list: list.list,
        type,
        reader: session.userID,
        start: start === undefined ? 0 : momentOf({ day: start, seconds: 0 }, timezone),
        end: end === undefined ? unixNow() : momentOf({ day: end + 1, seconds: 0 }, timezone) - 1,
      },
    )
    return { eventIDs: rows.map(({ eventID }) => eventID), tool: list.tool, timezone }
  }

  function chosenColumns(cols: Record<string, boolean>, quorlID: number, tool: TmToolRecord | undefined, texts: Texts) {
    const offered = exportColumns(texts, quorlOptions(db, quorlID), tool)
    // The order is that of the offered columns, not of the request, and a chosen key that is not
    // offered is ignored. Keys outside the usual columns are read from the tool's own fields,
    // where a missing value becomes an empty text.
    return offered
      .filter(({ key }) => cols[key])
      .map(({ key, label }) => ({ label, ...(isUsual(key) ? columns[key] : { cell: ownCell(key) }) }))
  }

  // The three addresses behave alike; the type in the body selects the list, not the path.
  for (const path of ['task2Export', 'tm2Export', 'tmToolExport']) {
    app.post<{ Body: TaskExportRequest }>(`/tmExport/${path}`, { schema: { body } }, async (request, reply) => {
      const { cols, format = 'xlsx', type } = request.body
      const { userID } = sessionOf(request)
      const quorlID = requireQuorl(request, request.body.quorlID)
      const { eventIDs, tool, timezone } = findRows(request, quorlID, type ?? '')
      const texts = textsFor(db, userID)
      const chosen = chosenColumns(cols, quorlID, tool, texts)
      const paths = new Map<unknown, string>()
      // Remembers paths for the whole export, as many rows share a place or category. Without a
      // node the path is empty and nothing is looked up.
      const path = (nodeID: unknown) => {
        if (!paths.has(nodeID)) paths.set(nodeID, nodeID ? pathNames(db, Number(nodeID)).join(' > ') : '')
        return paths.get(nodeID)!
      }

      async function* rows() {
        // Stands outside the loop so that numbering runs on: after a first piece of 50 rows the
        // next one starts at 51.
        let position = 0
        for await (const IDs of inPieces(eventIDs, atOnce)) {
          const days = readDays(db, IDs)
          const events = taskEvents(db, userID, days)
          // Names are read once for the piece, not once for each row.
          const names = namesFor(db, events, texts, timezone)
          // Days and events are paired by their index, so taskEvents must return one event for
          // each day in the same order.
          yield days.map((day, index) => {
            const row: Row = {
              position: ++position,
              event: events[index]!,
              day,
              names,
              timezone,
              path,
              comments: () => commentsOf(day, userID),
              link: `${publicAddress(app)}#!/tasks/detail/${day.taskID}/${day.dayID}`,
            }
            return chosen.map(column => column.cell(row))
          })
        }
      }
      // Heads and cells both follow the order of chosen, which keeps each value under its label.
      const heads = chosen.map(({ label, width }) => ({ label, width }))
      const answer = await makeAside(
        'makeSheet',
        { format, locale: texts.locale, columns: heads, asAnswer: true },
        rows(),
      )
      return reply.type(format === 'csv' ? 'application/json' : 'text/plain').send(answer)
    })
  }

  // Flattens all threads into one cell with a line for each comment, without their formatting. The
  // pool is read for the person who exports.
  function commentsOf(day: DayRow, userID: number): string {
    const comments = commentPool(db, placeOfDay(day), userID).threads.flatMap(thread => Object.values(thread.comments))
    return comments.map(comment => plainText(comment.text)).join('\n')
  }
}
