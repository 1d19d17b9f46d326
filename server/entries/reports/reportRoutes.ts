import type { PdfRequest } from '../../../api/entries/pdf.ts'
import type { FastifyInstance, FastifyReply } from 'fastify'
import type { SheetSettings } from '../../core/documents/spreadsheet.ts'
import { currentQuorl } from '../../core/org/access.ts'
import { objectSchema, stringSchema, nullableStringSchema } from '../../core/requests/schemas.ts'
import { contentDisposition } from '../files/download.ts'
import { renderPdf, renderSheet } from './renderReport.ts'
import {
  reportContext,
  type PdfContent,
  type PdfReport,
  type ReportContext,
  type Report,
  type TableReport,
} from './report.ts'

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
export function tableRoute<Parameters>(
  app: FastifyInstance,
  path: string,
  report: TableReport<Parameters>,
  formatKey = 'format',
) {
  app.reports.set(report.type, report)
  const { parameterSchema } = report
  const body = { ...parameterSchema, properties: { ...parameterSchema.properties, [formatKey]: format } }
  app.post(path, { schema: { body } }, async (request, reply) => {
    const parameters = request.body as Parameters & Record<string, SheetSettings['format'] | undefined>
    const { [formatKey]: format } = parameters
    const reader = reportContext(request, currentQuorl(request))
    const file = await renderSheet(await report.table(reader, parameters), reader, { format, asAnswer: true })
    return reply.type(format === 'csv' ? 'application/json' : 'text/plain').send(file)
  })
}

const number = { type: 'number' }
const pdfOption = objectSchema(
  {},
  {
    fontSize: objectSchema({}, { point: number }),
    format: stringSchema(20),
    picturesPerRow: number,
    table: { type: 'object' },
  },
)
const headerText = nullableStringSchema(1000)
const headerSchema = {
  anyOf: [
    objectSchema({}, { left: headerText, center: headerText, right: headerText }),
    { type: 'array', items: headerText, maxItems: 3 },
  ],
}
export const pdfRequestSchema = objectSchema({ pdfOption }, { header: headerSchema, footer: headerSchema })

/** Like `tableRoute()`, for PDFs. The parameters are in the body, beside the page settings, or in the address. */
export function pdfRoute<Parameters>(
  app: FastifyInstance,
  path: string,
  report: PdfReport<Parameters>,
  source: 'body' | 'query' | 'params' = 'body',
) {
  app.reports.set(report.type, report)
  app.post(path, { schema: pdfRouteSchema(report.parameterSchema, source) }, async (request, reply) => {
    const body = request.body as Parameters & PdfRequest
    const parameters = source === 'body' ? body : { ...(request[source] as Parameters), ...body }
    const reader = reportContext(request, currentQuorl(request))
    const content = await report.content(reader, parameters)
    return sendPdf(reply, content, reader, body)
  })
}

/** Returns the schemas of a request for a PDF. */
function pdfRouteSchema(parameterSchema: Report['parameterSchema'], source: 'body' | 'query' | 'params') {
  switch (source) {
    case 'query':
      return { body: pdfRequestSchema, querystring: parameterSchema }
    case 'params':
      return { body: pdfRequestSchema, params: parameterSchema }
    case 'body': {
      const required = [...parameterSchema.required, ...pdfRequestSchema.required]
      const properties = { ...parameterSchema.properties, ...pdfRequestSchema.properties }
      return { body: { ...pdfRequestSchema, required, properties } }
    }
  }
}

export const sendPdf = async (reply: FastifyReply, content: PdfContent, reader: ReportContext, page: PdfRequest) =>
  reply
    .type('application/pdf')
    .header('content-disposition', contentDisposition(`${content.title}.pdf`))
    .send(await renderPdf(content, reader, page))
