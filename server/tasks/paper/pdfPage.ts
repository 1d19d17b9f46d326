import type { TaskPdfRequest } from '../../../api/tasks.ts'
import type { FastifyReply } from 'fastify'
import type { PdfPage } from '../../core/pdf.ts'
import { record, text, textOrNull } from '../../core/schemas.ts'
import { unixNow } from '../../core/time.ts'
import { savedAs } from '../../entries/files/download.ts'
import type { Names } from './names.ts'

const number = { type: 'number' }
export const pdfOption = record(
  {},
  { fontSize: record({}, { point: number }), format: text(20), picturesPerRow: number, table: { type: 'object' } },
)
const words = textOrNull(1000)
const line = record({}, { left: words, center: words, right: words })
export const edges = { header: line, footer: line }

type Wish = Pick<TaskPdfRequest, 'pdfOption' | 'header' | 'footer'>

export const pageOf = ({ pdfOption, header, footer }: Wish, title: string, names: Names): PdfPage => ({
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
