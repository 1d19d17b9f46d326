import { formatDay, type Day } from '../../../api/time/days.ts'
import type { PdfRequest } from '../../../api/entries/pdf.ts'
import { renderInWorker } from '../../core/concurrency/renderInWorker.ts'
import type { Database } from '../../core/data/database.ts'
import { namesOf } from '../../core/org/names.ts'
import type { Cell, SheetSettings } from '../../core/documents/spreadsheet.ts'
import { unixNow } from '../../core/time/time.ts'
import type { PdfContent, PdfReport, ReportContext, Table, TableReport } from './report.ts'

export const renderSheet = (
  { columnHeads, rows, remark }: Table,
  { texts }: ReportContext,
  { format = 'xlsx', asAnswer }: Partial<Pick<SheetSettings, 'format' | 'asAnswer'>> = {},
): Promise<Buffer> =>
  renderInWorker('makeSheet', { format, asAnswer, remark, locale: texts.locale, columns: columnHeads }, rows)

export function renderPdf(
  content: PdfContent,
  reader: ReportContext,
  { pdfOption, header, footer }: PdfRequest,
): Promise<Buffer> {
  const page = {
    title: content.title,
    remark: content.remark,
    header,
    footer,
    format: pdfOption.format,
    fontSize: pdfOption.fontSize?.point,
    date: namesOf(reader.server.db, {}, reader.texts, reader.timezone).time(unixNow()),
    ...content.page,
  }
  if ('parts' in content) return renderInWorker('makePdf', page, content.parts)
  const { head, widths, rows } = content
  return renderInWorker('makeListPdf', { ...page, head, widths }, rows)
}

/** Formats dates and times as the app does in this hotel. */
function dateFormats(db: Database, quorlID: number) {
  const patterns = db.get<{ date: string | null; datetime: string | null }>(
    `SELECT globals ->> '$.dateformat.formats.date' AS date, globals ->> '$.dateformat.formats.datetime' AS datetime
     FROM quorls WHERE ID = ?`,
    quorlID,
  )
  const format = (pattern: string, time: string) => {
    const [YYYY, MM, DD, HH, mm] = time.split(/\D/)
    const parts: Record<string, string | undefined> = { YYYY, MM, DD, HH, mm }
    return pattern.replace(/[a-z]+/gi, part => parts[part] ?? part)
  }
  return {
    day: (day: Day) => format(patterns?.date ?? 'DD.MM.YYYY', formatDay(day)),
    time: (time: Date) => format(patterns?.datetime ?? 'DD.MM.YYYY HH:mm', time.toISOString()),
  }
}

/** Creates a PDF report from an export, with the same table. */
export const pdfReportOf = <Asked>(report: TableReport<Asked>): PdfReport<Asked> => ({
  ...report,
  type: report.type.replace(/Export$/, 'PDF'),
  async content(reader, parameters) {
    const { texts } = reader
    const { title = report.caption(texts), columnHeads, rows } = await report.table(reader, parameters)
    const number = new Intl.NumberFormat(texts.locale)
    const price = new Intl.NumberFormat(texts.locale, { minimumFractionDigits: 2 })
    const dates = dateFormats(reader.server.db, reader.quorlID)
    const formatCell = (cell: Cell, column: number): string => {
      if (typeof cell === 'number') return (columnHeads[column]!.isPrice ? price : number).format(cell)
      if (cell instanceof Date) return dates.time(cell)
      if (cell === null || typeof cell === 'string') return cell ?? ''
      return cell.day === null ? '' : dates.day(cell.day)
    }
    async function* lines() {
      for await (const batch of rows) yield batch.map(row => row.map(formatCell))
    }
    const widths = columnHeads.map(({ width }) => (width ? '*' : 'auto'))
    return { title, head: columnHeads.map(({ label }) => label), widths, rows: lines() }
  },
})
