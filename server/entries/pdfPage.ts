import type { PdfRequest } from '../../api/pdf.ts'
import type { FastifyReply } from 'fastify'
import type { Names } from '../core/names.ts'
import type { PdfPage } from '../core/pdf.ts'
import { record, text, textOrNull } from '../core/schemas.ts'
import { unixNow } from '../core/time.ts'
import { savedAs } from './files/download.ts'

// What every request for a PDF says of the paper.

const number = { type: 'number' }
export const pdfOption = record(
  {},
  { fontSize: record({}, { point: number }), format: text(20), picturesPerRow: number, table: { type: 'object' } },
)
const words = textOrNull(1000)
const edge = {
  anyOf: [record({}, { left: words, center: words, right: words }), { type: 'array', items: words, maxItems: 3 }],
}
export const edges = { header: edge, footer: edge }

export const pageOf = (
  { pdfOption, header, footer }: PdfRequest,
  title: string,
  names: Pick<Names, 'time'>,
): PdfPage => ({
  title,
  header,
  footer,
  format: pdfOption.format,
  fontSize: pdfOption.fontSize?.point,
  date: names.time(unixNow()),
})

export const sendPdf = (reply: FastifyReply, title: string, file: Buffer) =>
  reply
    .type('application/pdf')
    .header('content-disposition', savedAs(`${title}.pdf`))
    .send(file)
