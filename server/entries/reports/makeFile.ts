import type { PdfRequest } from '../../../api/pdf.ts'
import { makeAside } from '../../core/aside/aside.ts'
import type { Database } from '../../core/data/database.ts'
import { namesOf } from '../../core/house/names.ts'
import type { Cell, SheetForm } from '../../core/paper/spreadsheet.ts'
import { unixNow } from '../../core/time/time.ts'
import type { Paper, PaperReport, Reader, Table, TableReport } from './report.ts'

export const makeSheet = (
  { heads, rows, remark }: Table,
  { texts }: Reader,
  { format = 'xlsx', asAnswer }: Partial<Pick<SheetForm, 'format' | 'asAnswer'>> = {},
): Promise<Buffer> => makeAside('makeSheet', { format, asAnswer, remark, locale: texts.locale, columns: heads }, rows)

export function makePaper(paper: Paper, reader: Reader, { pdfOption, header, footer }: PdfRequest): Promise<Buffer> {
  const page = {
    title: paper.title,
    remark: paper.remark,
    header,
    footer,
    format: pdfOption.format,
    fontSize: pdfOption.fontSize?.point,
    date: namesOf(reader.server.db, {}, reader.texts, reader.timezone).time(unixNow()),
    ...paper.page,
  }
  if ('parts' in paper) return makeAside('makePdf', page, paper.parts)
  const { head, widths, rows } = paper
  return makeAside('makeListPdf', { ...page, head, widths }, rows)
}

/** Writes clock times as the app does in this hotel. */
function timesIn(db: Database, quorlID: number) {
  const row = db.get<{ pattern: string | null }>(
    "SELECT globals ->> '$.dateformat.formats.datetime' AS pattern FROM quorls WHERE ID = ?",
    quorlID,
  )
  return (time: Date) => {
    const [YYYY, MM, DD, HH, mm] = time.toISOString().split(/\D/)
    const parts: Record<string, string | undefined> = { YYYY, MM, DD, HH, mm }
    return (row?.pattern ?? 'DD.MM.YYYY HH:mm').replace(/[a-z]+/gi, part => parts[part] ?? part)
  }
}

/** The same table as a list on paper. */
export const printed = <Asked>(report: TableReport<Asked>): PaperReport<Asked> => ({
  ...report,
  type: report.type.replace(/Export$/, 'PDF'),
  async paper(reader, asked) {
    const { texts } = reader
    const { title = report.caption(texts), heads, rows } = await report.table(reader, asked)
    const number = new Intl.NumberFormat(texts.locale)
    const price = new Intl.NumberFormat(texts.locale, { minimumFractionDigits: 2 })
    const timeText = timesIn(reader.server.db, reader.quorlID)
    const written = (cell: Cell, column: number): string => {
      if (cell instanceof Date) return timeText(cell)
      return typeof cell === 'number' ? (heads[column]!.isPrice ? price : number).format(cell) : (cell ?? '')
    }
    async function* lines() {
      for await (const piece of rows) yield piece.map(row => row.map(written))
    }
    const widths = heads.map(({ width }) => (width ? '*' : 'auto'))
    return { title, head: heads.map(({ label }) => label), widths, rows: lines() }
  },
})
