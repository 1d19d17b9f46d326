import type { PdfRequest } from '../../../api/entries/pdf.ts'
import type { FastifyInstance, FastifyReply } from 'fastify'
import type { SheetForm } from '../../core/paper/spreadsheet.ts'
import { namedQuorl } from '../../core/house/access.ts'
import { record, text, textOrNull } from '../../core/requests/schemas.ts'
import { savedAs } from '../files/download.ts'
import { makePaper, makeSheet } from './makeFile.ts'
import { readerOf, type Paper, type PaperReport, type Reader, type Report, type TableReport } from './report.ts'

declare module 'fastify' {
  interface FastifyInstance {
    /** All reports, by their type. */
    reports: Map<string, Report>
  }
}

const format = { enum: ['csv', 'xlsx'] }

/**
 * Registers a report, with a route that returns it as a spreadsheet. `formatKey` is the name of the parameter for the
 * format.
 */
export function tableRoute<Asked>(
  app: FastifyInstance,
  path: string,
  report: TableReport<Asked>,
  formatKey = 'format',
) {
  app.reports.set(report.type, report)
  const { asked } = report
  const body = { ...asked, properties: { ...asked.properties, [formatKey]: format } }
  app.post(path, { schema: { body } }, async (request, reply) => {
    const parameters = request.body as Asked & Record<string, SheetForm['format'] | undefined>
    const { [formatKey]: format } = parameters
    const reader = readerOf(request, namedQuorl(request))
    const file = await makeSheet(await report.table(reader, parameters), reader, { format, asAnswer: true })
    return reply.type(format === 'csv' ? 'application/json' : 'text/plain').send(file)
  })
}

const number = { type: 'number' }
const pdfOption = record(
  {},
  { fontSize: record({}, { point: number }), format: text(20), picturesPerRow: number, table: { type: 'object' } },
)
const headerText = textOrNull(1000)
const headerSchema = {
  anyOf: [
    record({}, { left: headerText, center: headerText, right: headerText }),
    { type: 'array', items: headerText, maxItems: 3 },
  ],
}
export const ofPaper = record({ pdfOption }, { header: headerSchema, footer: headerSchema })

/** Like `tableRoute()`, for PDFs. The parameters are in the body, beside the page settings, or in the address. */
export function paperRoute<Asked>(
  app: FastifyInstance,
  path: string,
  report: PaperReport<Asked>,
  source: 'body' | 'query' | 'params' = 'body',
) {
  app.reports.set(report.type, report)
  const { asked } = report
  const body = {
    ...ofPaper,
    required: [...asked.required, ...ofPaper.required],
    properties: { ...asked.properties, ...ofPaper.properties },
  }
  const schema = source === 'body' ? { body } : { body: ofPaper, [source === 'query' ? 'querystring' : source]: asked }
  app.post(path, { schema }, async (request, reply) => {
    const page = request.body as Asked & PdfRequest
    const reader = readerOf(request, namedQuorl(request))
    const paper = await report.paper(reader, source === 'body' ? page : { ...(request[source] as Asked), ...page })
    return sendPaper(reply, paper, reader, page)
  })
}

export const sendPaper = async (reply: FastifyReply, paper: Paper, reader: Reader, page: PdfRequest) =>
  reply
    .type('application/pdf')
    .header('content-disposition', savedAs(`${paper.title}.pdf`))
    .send(await makePaper(paper, reader, page))
