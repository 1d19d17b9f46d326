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
    /** All files that can be made, by their types. */
    reports: Map<string, Report>
  }
}

const format = { enum: ['csv', 'xlsx'] }

/** The request by which people take a table at once. `formatKey` names the format in it. */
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
    const wish = request.body as Asked & Record<string, SheetForm['format'] | undefined>
    const { [formatKey]: format } = wish
    const reader = readerOf(request, namedQuorl(request))
    const file = await makeSheet(await report.table(reader, wish), reader, { format, asAnswer: true })
    return reply.type(format === 'csv' ? 'application/json' : 'text/plain').send(file)
  })
}

const number = { type: 'number' }
const pdfOption = record(
  {},
  { fontSize: record({}, { point: number }), format: text(20), picturesPerRow: number, table: { type: 'object' } },
)
const words = textOrNull(1000)
const edge = {
  anyOf: [record({}, { left: words, center: words, right: words }), { type: 'array', items: words, maxItems: 3 }],
}
export const ofPaper = record({ pdfOption }, { header: edge, footer: edge })

/** The same for paper. What is asked for stands beside what is said of the paper, or in the address. */
export function paperRoute<Asked>(
  app: FastifyInstance,
  path: string,
  report: PaperReport<Asked>,
  place: 'body' | 'query' | 'params' = 'body',
) {
  app.reports.set(report.type, report)
  const { asked } = report
  const body = {
    ...ofPaper,
    required: [...asked.required, ...ofPaper.required],
    properties: { ...asked.properties, ...ofPaper.properties },
  }
  const schema = place === 'body' ? { body } : { body: ofPaper, [place === 'query' ? 'querystring' : place]: asked }
  app.post(path, { schema }, async (request, reply) => {
    const page = request.body as Asked & PdfRequest
    const reader = readerOf(request, namedQuorl(request))
    const paper = await report.paper(reader, place === 'body' ? page : { ...(request[place] as Asked), ...page })
    return sendPaper(reply, paper, reader, page)
  })
}

export const sendPaper = async (reply: FastifyReply, paper: Paper, reader: Reader, page: PdfRequest) =>
  reply
    .type('application/pdf')
    .header('content-disposition', savedAs(`${paper.title}.pdf`))
    .send(await makePaper(paper, reader, page))
