import type { Id } from '../../../api/common.ts'
import type { MinibarReport } from '../../../api/minibar.ts'
import type { PdfRequest } from '../../../api/pdf.ts'
import type { FastifyInstance, FastifyRequest } from 'fastify'
import { quorlOf, sessionOf } from '../../core/access.ts'
import { inPieces, makeAside } from '../../core/aside.ts'
import { namesOf } from '../../core/names.ts'
import { timezoneOf } from '../../core/people.ts'
import { periodOf } from '../../core/period.ts'
import { Refusal } from '../../core/refusal.ts'
import { hasRight } from '../../core/rights.ts'
import { requireQuorl } from '../../core/access.ts'
import { id, record, text } from '../../core/schemas.ts'
import type { Cell } from '../../core/spreadsheet.ts'
import { textsFor, type Texts } from '../../core/texts.ts'
import { edges, pageOf, pdfOption, sendPdf } from '../../entries/pdfPage.ts'
import { findUnit } from '../rows.ts'

interface ReportQuery {
  duration: string
  fromDate: string
  toDate: string
  unitID?: Id
  quorlID?: Id
}

interface Table {
  title: string
  columns: { label: string; width?: number }[]
  rows: Cell[][]
}

const paths: Record<MinibarReport, string> = {
  roomCharges: 'roomChargesReport',
  allRoomCharges: 'allRoomChargesReport',
  minibarUsageStats: 'statsReport',
}
const mostRows = 50_000

const query = record({ duration: text(40), fromDate: text(10), toDate: text(10) }, { unitID: id, quorlID: id })

/** What was charged, and how much of each article was taken. */
export function minibarReports(app: FastifyInstance) {
  const { db } = app

  function tableOf(request: FastifyRequest, kind: MinibarReport, asked: ReportQuery, texts: Texts): Table {
    const { userID } = sessionOf(request)
    const unit = kind === 'roomCharges' ? findUnit(db, Number(asked.unitID ?? 0)) : undefined
    if (kind === 'roomCharges' && !unit) throw new Refusal(404, 'There is no such room')
    const quorlID = requireQuorl(request, unit?.quorlID ?? asked.quorlID ?? quorlOf(request))
    if (!(['export', 'report', 'administrate'] as const).some(may => hasRight(db, userID, quorlID, 'minibar', may))) {
      throw new Refusal(403, 'You do not have the right to do this')
    }
    const timezone = timezoneOf(db, userID)
    const { start, end } = periodOf(timezone, { periodStart: asked.fromDate, periodEnd: asked.toDate })
    if (start === undefined || end === undefined) throw new Refusal(400, 'Please enter a valid date')
    const { t } = texts
    const between = [quorlID, start, end] as const

    if (kind === 'minibarUsageStats') {
      const rows = db.all<{ title: string; count: number; price: number; rooms: number }>(
        `SELECT title, sum(count) AS count, sum(price) / 100.0 AS price, count(DISTINCT unitID) AS rooms FROM minibarCharges
         WHERE quorlID = ? AND createTime >= ? AND createTime < ? GROUP BY coalesce(articleID, title) ORDER BY count DESC`,
        ...between,
      )
      return {
        title: t('Minibar usage', 'housekeeping'),
        columns: [
          { label: t('Article', 'housekeeping'), width: 32 },
          { label: t('Pieces', 'housekeeping') },
          { label: t('Rooms', 'housekeeping') },
          { label: t('Price', 'housekeeping') },
        ],
        rows: rows.map(({ title, count, rooms, price }) => [
          title || t('Something else', 'housekeeping'),
          count,
          rooms,
          price,
        ]),
      }
    }

    const rows = db.all<{
      name: string
      title: string
      count: number
      price: number
      userID: number
      createTime: number
    }>(
      `SELECT workUnits.name, title, count, price / 100.0 AS price, userID, createTime
       FROM minibarCharges JOIN workUnits ON workUnits.ID = unitID
       WHERE minibarCharges.quorlID = ? AND createTime >= ? AND createTime < ? AND unitID = coalesce(?, unitID)
       ORDER BY createTime LIMIT ${mostRows}`,
      ...between,
      unit?.ID ?? null,
    )
    const names = namesOf(db, { people: rows.map(row => row.userID) }, texts, timezone)
    return {
      title: [t('Minibar charges', 'housekeeping'), unit?.name].filter(Boolean).join(' '),
      columns: [
        { label: t('Time', 'tasks') },
        { label: t('Room', 'housekeeping') },
        { label: t('Article', 'housekeeping'), width: 32 },
        { label: t('Pieces', 'housekeeping') },
        { label: t('Price', 'housekeeping') },
        { label: t('Name', 'user'), width: 24 },
      ],
      rows: rows.map(({ name, title, count, price, userID, createTime }) => [
        names.clock(createTime),
        name,
        title || t('Something else', 'housekeeping'),
        count,
        price,
        names.person(userID),
      ]),
    }
  }

  for (const [kind, path] of Object.entries(paths) as [MinibarReport, string][]) {
    app.post<{ Body: ReportQuery & { reportType?: 'csv' | 'xlsx' } }>(
      `/minibar/${path}/export`,
      { schema: { body: { ...query, properties: { ...query.properties, reportType: { enum: ['csv', 'xlsx'] } } } } },
      async (request, reply) => {
        const { reportType: format = 'xlsx' } = request.body
        const texts = textsFor(db, sessionOf(request).userID)
        const { columns, rows } = tableOf(request, kind, request.body, texts)
        const file = await makeAside('makeSheet', { format, locale: texts.locale, columns }, inPieces(rows, 500))
        return reply.type(format === 'csv' ? 'application/json' : 'text/plain').send(file)
      },
    )

    app.post<{ Querystring: ReportQuery; Body: PdfRequest }>(
      `/minibar/${path}/pdf`,
      { schema: { querystring: query, body: record({ pdfOption }, edges) } },
      async (request, reply) => {
        const { userID } = sessionOf(request)
        const texts = textsFor(db, userID)
        const { title, columns, rows } = tableOf(request, kind, request.query, texts)
        const names = namesOf(db, {}, texts, timezoneOf(db, userID))
        const number = new Intl.NumberFormat(texts.locale)
        const written = (cell: Cell) =>
          cell instanceof Date
            ? cell.toLocaleString(texts.locale, { timeZone: 'UTC', dateStyle: 'short', timeStyle: 'short' })
            : typeof cell === 'number'
              ? number.format(cell)
              : (cell ?? '')
        const page = {
          ...pageOf(request.body, title, names),
          head: columns.map(({ label }) => label),
          widths: columns.map(({ width }) => (width ? '*' : 'auto')),
        }
        const file = await makeAside(
          'makeListPdf',
          page,
          inPieces(
            rows.map(row => row.map(written)),
            200,
          ),
        )
        return sendPdf(reply, title, file)
      },
    )
  }
}
