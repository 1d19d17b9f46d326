import type { Id } from '../../../api/common.ts'
import type { FastifyInstance } from 'fastify'
import { inBatches } from '../../core/concurrency/renderInWorker.ts'
import { createFormatter } from '../../core/org/formatter.ts'
import { timezoneOfQuorl } from '../../core/org/people.ts'
import { hasRight } from '../../core/org/rights.ts'
import { requireQuorl } from '../../core/org/access.ts'
import { HttpError } from '../../core/httpError.ts'
import { idSchema, objectSchema } from '../../core/requests/schemas.ts'
import { pdfReportOf } from '../../entries/reports/renderReport.ts'
import {
  withDateSpan,
  tableOf,
  type ReportContext,
  type Table,
  type TableReport,
} from '../../entries/reports/report.ts'
import { pdfRoute, tableRoute } from '../../entries/reports/reportRoutes.ts'
import { periodSchema, requirePeriod, type RequestedPeriod } from '../requestedDays.ts'
import { findUnit, type UnitRow } from '../works/rows.ts'

interface SalesRequest extends RequestedPeriod {
  unitID?: Id
  quorlID?: Id
}

const salesSchema = objectSchema(periodSchema, { unitID: idSchema, quorlID: idSchema })
const maxRows = 50_000

/** The hotel and the period of a report. */
interface SalesScope {
  quorlID: number
  /** The hotel's time zone, which determines when a day begins. */
  timezone: string
  /** Unix seconds. */
  start: number
  end: number
}

/** Returns the hotel and the period, or throws if the user may not see the sales of its minibars. */
function requireSalesAccess(reader: ReportContext, request: SalesRequest): SalesScope {
  const { server, session } = reader
  const quorlID = requireQuorl(reader, request.quorlID ?? reader.quorlID)
  const hasAccess = (['export', 'report', 'administrate'] as const).some(action =>
    hasRight(server.db, session.userID, quorlID, 'minibar', action),
  )
  if (!hasAccess) throw new HttpError(403, 'You don’t have permission to do this.')
  const timezone = timezoneOfQuorl(server.db, quorlID)
  const [start, end] = requirePeriod(timezone, request)
  return { quorlID, timezone, start, end }
}

/**
 * Returns the title of the report. It contains the hotel and the period, which an empty report would not show
 * otherwise.
 */
function titleOf({ server, texts }: ReportContext, caption: string, scope: SalesScope): string {
  const { quorlID, timezone, start, end } = scope
  const { name } = server.db.get<{ name: string }>('SELECT name FROM quorls WHERE ID = ?', quorlID)!
  const dateFormat = new Intl.DateTimeFormat(texts.locale, { dateStyle: 'medium', timeZone: timezone })
  return [caption, name, dateFormat.formatRange(start * 1000, (end - 1) * 1000)].join(', ')
}

interface Charge {
  name: string
  title: string
  count: number
  price: number
  salesOutlet: number | null
  userID: number
  createTime: number
}

/** Returns the minibar charges of one room, or of all rooms. */
function chargesTable(reader: ReportContext, request: SalesRequest, unit?: UnitRow): Table {
  const { server, texts } = reader
  const { t } = texts
  const scope = requireSalesAccess(reader, request)
  const rows = server.db.all<Charge>(
    `SELECT workUnits.name, title, count, price / 100.0 AS price, salesOutlet, userID, createTime
     FROM minibarCharges JOIN workUnits ON workUnits.ID = unitID
     WHERE minibarCharges.quorlID = ? AND createTime >= ? AND createTime < ? AND unitID = coalesce(?, unitID)
     ORDER BY createTime LIMIT ${maxRows + 1}`,
    scope.quorlID,
    scope.start,
    scope.end,
    unit?.ID ?? null,
  )
  if (rows.length > maxRows) throw new HttpError(400, 'This is too much at once. Please choose a shorter period.')
  const formatter = createFormatter(server.db, { people: rows.map(row => row.userID) }, texts, scope.timezone)
  const caption = t('Minibar charges', 'housekeeping')
  return tableOf(
    [
      { label: t('Time', 'tasks'), cell: row => formatter.toLocalDate(row.createTime) },
      { label: t('Room', 'housekeeping'), cell: row => row.name },
      { label: t('Product', 'housekeeping'), width: 32, cell: row => row.title || t('Something else', 'housekeeping') },
      { label: t('Pieces', 'housekeeping'), cell: row => row.count },
      { label: t('Price', 'housekeeping'), isPrice: true, cell: row => row.price },
      { label: t('Sales outlet', 'housekeeping'), cell: row => row.salesOutlet },
      { label: t('Name', 'members'), width: 24, cell: row => formatter.person(row.userID) },
    ],
    inBatches(rows, 500),
    titleOf(reader, unit?.name ? `${caption} ${unit.name}` : caption, scope),
  )
}

interface Sale {
  name: string
  count: number
  price: number
  rooms: number
}

/** Returns the quantity of each product that was taken, under its current name. */
function salesTable(reader: ReportContext, request: SalesRequest): Table {
  const { t } = reader.texts
  const scope = requireSalesAccess(reader, request)
  const rows = reader.server.db.all<Sale>(
    `SELECT coalesce(minibarArticles.title, charges.title) AS name, sum(count) AS count,
       sum(charges.price) / 100.0 AS price, count(DISTINCT unitID) AS rooms
     FROM minibarCharges AS charges LEFT JOIN minibarArticles ON minibarArticles.ID = articleID
     WHERE charges.quorlID = ? AND createTime >= ? AND createTime < ? GROUP BY name ORDER BY count DESC`,
    scope.quorlID,
    scope.start,
    scope.end,
  )
  return tableOf(
    [
      { label: t('Product', 'housekeeping'), width: 32, cell: row => row.name || t('Something else', 'housekeeping') },
      { label: t('Pieces', 'housekeeping'), cell: row => row.count },
      { label: t('Rooms', 'housekeeping'), cell: row => row.rooms },
      { label: t('Price', 'housekeeping'), isPrice: true, cell: row => row.price },
    ],
    inBatches(rows, 500),
    titleOf(reader, t('Minibar usage', 'housekeeping'), scope),
  )
}

/** What all reports about minibars have in common. */
const ofMinibars = {
  group: 'housekeeping',
  rightModule: 'minibar',
  parameterSchema: salesSchema,
  scheduledParameters: withDateSpan,
  quorls(reader: ReportContext, { quorlID, unitID }: SalesRequest) {
    const unit = findUnit(reader.server.db, Number(unitID ?? 0))
    return [unit?.quorlID ?? Number(quorlID ?? reader.quorlID)]
  },
} as const

const reports: [path: string, report: TableReport<SalesRequest>][] = [
  [
    'roomChargesReport',
    {
      ...ofMinibars,
      type: 'mb_roomChargesExport',
      caption: ({ t }) => t('Minibar charges for one room', 'housekeeping'),
      table(reader, request) {
        const unit = findUnit(reader.server.db, Number(request.unitID ?? 0))
        if (!unit) throw new HttpError(404, 'This no longer exists.')
        return chargesTable(reader, { ...request, quorlID: unit.quorlID }, unit)
      },
    },
  ],
  [
    'allRoomChargesReport',
    {
      ...ofMinibars,
      type: 'mb_allRoomChargesExport',
      caption: ({ t }) => t('Minibar charges', 'housekeeping'),
      table: (reader, request) => chargesTable(reader, request),
    },
  ],
  [
    'statsReport',
    {
      ...ofMinibars,
      type: 'mb_minibarUsageStatsExport',
      caption: ({ t }) => t('Minibar usage', 'housekeeping'),
      table: salesTable,
    },
  ],
]

export function minibarReportRoutes(app: FastifyInstance) {
  for (const [path, report] of reports) {
    tableRoute(app, `/minibar/${path}/export`, report, 'reportType')
    pdfRoute(app, `/minibar/${path}/pdf`, pdfReportOf(report), 'query')
  }
}
