import type { Answer, Id } from '../../api/common.ts'
import type { Day } from '../../api/time/days.ts'
import type { RoomHistoryRow, WorkFlag } from '../../api/operations/works/records.ts'
import type { FastifyInstance } from 'fastify'
import { inBatches } from '../core/concurrency/renderInWorker.ts'
import { omitNulls, type Database } from '../core/data/database.ts'
import { createFormatter } from '../core/org/formatter.ts'
import { sessionOf } from '../core/org/access.ts'
import { idSchema, objectSchema, stringSchema } from '../core/requests/schemas.ts'
import { textsForRequest, type Texts } from '../core/texts.ts'
import { tableOf, type Column, type TableReport } from '../entries/reports/report.ts'
import { tableRoute } from '../entries/reports/reportRoutes.ts'
import { plainText } from '../entries/richText.ts'
import { requireDay } from './requestedDays.ts'
import { openWork } from './works/openWork.ts'
import { wordingOf } from './documents/wording.ts'
import { translatedRoutines } from './operationsSettings.ts'
import { workAccessIn } from './rights.ts'
import { findUnit, type WorkRow } from './works/rows.ts'

const maxRows = 20_000
const batchSize = 500

interface HistoryReader {
  userID: number
  texts: Texts
}

/** A row as it is stored. The name of the routine is added later, in the reader's language. */
type StoredRow = Omit<RoomHistoryRow, 'flags' | 'routineName'> & { flags: string; routineID: number }

/**
 * Returns the status changes of all work in the same room. Work of other users is included only if the reader may see
 * it.
 */
function readHistory(db: Database, work: WorkRow, first: Day, last: Day, reader: HistoryReader): RoomHistoryRow[] {
  const { userID: readerID, texts } = reader
  const { readAll } = workAccessIn(db, readerID, work.quorlID, work.flavour)
  const rows = db.all<StoredRow>(
    `SELECT newStatus, createTime, coalesce(workChanges.userID, 0) AS userID, result, workID, routineID,
       routines.type AS routineType, flags
     FROM works JOIN workChanges ON workID = works.ID JOIN routines ON routines.ID = routineID
     WHERE unitID = ?1 AND works.flavour = ?2 AND day BETWEEN ?3 AND ?4 AND (?5 OR works.userID = ?6 OR works.ID = ?7)
     ORDER BY createTime DESC, workChanges.ID DESC LIMIT ?8`,
    work.unitID,
    work.flavour,
    first,
    last,
    readAll ? 1 : 0,
    readerID,
    work.ID,
    maxRows,
  )
  const routines = translatedRoutines(db, work.quorlID, work.flavour, texts)
  const names = new Map(routines.map(({ ID, name }) => [ID, name]))
  return rows.map(({ routineID, flags, ...row }) => ({
    ...omitNulls(row),
    routineName: names.get(routineID) ?? '',
    flags: flags.split(',').filter(Boolean) as WorkFlag[],
  }))
}

/** Exports the history of a room or machine. */
const historyExport: TableReport<{ workID: Id; startDate: string; endDate: string }> = {
  type: 'roomHistoryExport',
  caption: ({ t }) => t('Room History Report', 'housekeeping'),
  group: 'housekeeping',
  rightModule: 'housekeeping',
  parameterSchema: objectSchema({ workID: idSchema, startDate: stringSchema(10, 1), endDate: stringSchema(10) }),
  table(reader, { workID, startDate, endDate }) {
    const { session, texts, timezone } = reader
    const { db } = reader.server
    const { t } = texts
    const work = openWork(reader, workID)
    const [first, last] = [requireDay(startDate), requireDay(endDate || startDate)]
    const rows = readHistory(db, work, first, last, { userID: session.userID, texts })
    const formatter = createFormatter(db, { people: rows.map(row => row.userID) }, texts, timezone)
    const wording = wordingOf(db, work.quorlID, work.flavour, texts)
    const roomName = findUnit(db, work.unitID)!.name

    function stateOf({ newStatus, ...row }: RoomHistoryRow): string {
      if (newStatus === 'abort') return t('Aborted', 'housekeeping')
      return wording.state({ ...row, workStatus: newStatus })
    }

    const columns: Column<RoomHistoryRow>[] = [
      { label: t('Time', 'housekeeping'), width: 18, cell: row => formatter.toLocalDate(row.createTime) },
      { label: t('Room', 'housekeeping'), width: 14, cell: () => roomName },
      { label: t('Work', 'housekeeping'), width: 20, cell: row => row.routineName },
      { label: t('State', 'housekeeping'), width: 26, cell: stateOf },
      { label: t('Name', 'members'), width: 24, cell: row => formatter.person(row.userID) },
      { label: t('Result', 'housekeeping'), width: 50, cell: row => plainText(row.result ?? '') },
    ]
    return tableOf(columns, inBatches(rows, batchSize))
  },
}

/** Routes for the history of a room or machine. */
export function workHistoryRoutes(app: FastifyInstance) {
  const { db } = app

  app.post(
    '/housekeeping/history',
    { schema: { body: objectSchema<{ workID: Id; date: string }>({ workID: idSchema, date: stringSchema(10, 1) }) } },
    (request): Answer & { historyData: RoomHistoryRow[] } => {
      const work = openWork(request, request.body.workID)
      const day = requireDay(request.body.date)
      const reader = { userID: sessionOf(request).userID, texts: textsForRequest(request) }
      return { success: true, historyData: readHistory(db, work, day, day, reader) }
    },
  )

  tableRoute(app, '/housekeeping/historyExport', historyExport)
}
