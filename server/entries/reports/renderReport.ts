import { formatDay, type Day } from '../../../api/time/days.ts'
import type { PdfRequest } from '../../../api/entries/pdf.ts'
import { renderInWorker } from '../../core/concurrency/renderInWorker.ts'
import type { Database } from '../../core/data/database.ts'
import { createFormatter } from '../../core/org/formatter.ts'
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
    date: createFormatter(reader.server.db, {}, reader.texts, reader.timezone).time(unixNow()),
    ...content.page,
  }
  if ('parts' in content) return renderInWorker('makePdf', page, content.parts)
  const { head, widths, rows } = content
  return renderInWorker('makeListPdf', { ...page, head, widths }, rows)
}

/** Returns functions that format dates and times as the app does in this hotel. */
export function dateFormats(db: Database, quorlID: number) {
  const patterns = db.get<{ date: string | null; datetime: string | null }>(
    `SELECT globals ->> '$.dateformat.formats.date' AS date, globals ->> '$.dateformat.formats.datetime' AS datetime
     FROM quorls WHERE ID = ?`,
    quorlID,
  )
  /** `time` is "2026-12-24" or "2026-12-24T18:00:00.000Z", and `pattern` for example "DD.MM.YYYY". */
  const format = (pattern: string, time: string) => {
    const [YYYY, MM, DD, HH, mm] = time.split(/\D/)
    const parts: Record<string, string | undefined> = { YYYY, MM, DD, HH, mm }
    return pattern.replace(/[a-z]+/gi, placeholder => parts[placeholder] ?? placeholder)
  }
  return {
    day: (day: Day) => format(patterns?.date ?? 'DD.MM.YYYY', formatDay(day)),
    time: (time: Date) => format(patterns?.datetime ?? 'DD.MM.YYYY HH:mm', time.toISOString()),
  }
}

/** Returns a function that formats a cell of a table for a PDF, as the app would show it. */
function createCellFormatter({ server, quorlID, texts }: ReportContext, columnHeads: Table['columnHeads']) {
  const number = new Intl.NumberFormat(texts.locale)
  const price = new Intl.NumberFormat(texts.locale, { minimumFractionDigits: 2 })
  const dates = dateFormats(server.db, quorlID)
  return (cell: Cell, columnIndex: number): string => {
    if (cell === null) return ''
    if (typeof cell === 'string') return cell
    if (typeof cell === 'number') return columnHeads[columnIndex]!.isPrice ? price.format(cell) : number.format(cell)
    if (cell instanceof Date) return dates.time(cell)
    return cell.day === null ? '' : dates.day(cell.day)
  }
}

/** Creates a PDF report from an export, with the same table. */
export const pdfReportOf = <Asked>(report: TableReport<Asked>): PdfReport<Asked> => ({
  ...report,
  type: report.type.replace(/Export$/, 'PDF'),
  async content(reader, parameters) {
    const { title = report.caption(reader.texts), columnHeads, rows } = await report.table(reader, parameters)
    const formatCell = createCellFormatter(reader, columnHeads)
    async function* formattedRows() {
      for await (const batch of rows) yield batch.map(row => row.map(formatCell))
    }
    return {
      title,
      head: columnHeads.map(({ label }) => label),
      // Columns with a width share the space that the others leave.
      widths: columnHeads.map(({ width }) => (width ? '*' : 'auto')),
      rows: formattedRows(),
    }
  },
})
