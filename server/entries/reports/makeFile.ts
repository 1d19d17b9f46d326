import type { PdfRequest } from '../../../api/pdf.ts'
import { makeAside } from '../../core/aside/aside.ts'
import { dateOrderIn } from '../../core/house/dateOrder.ts'
import { namesOf } from '../../core/house/names.ts'
import type { Cell, SheetForm } from '../../core/paper/spreadsheet.ts'
import type { DateOrder } from '../../core/time/dayOf.ts'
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

/** Who writes dates in numbers as a hotel does that doesn't begin with the day. */
const numbered: Partial<Record<DateOrder, string>> = { mdy: 'en-US-u-hc-h23', ymd: 'sv-SE' }

/** The same table as a list on paper. */
export const printed = <Asked>(report: TableReport<Asked>): PaperReport<Asked> => ({
  ...report,
  type: report.type.replace(/Export$/, 'PDF'),
  async paper(reader, asked) {
    const { texts } = reader
    const { title = report.caption(texts), heads, rows } = await report.table(reader, asked)
    const number = new Intl.NumberFormat(texts.locale)
    const dates = numbered[dateOrderIn(reader.server.db, reader.quorlID)] ?? texts.locale
    const written = (cell: Cell): string =>
      cell instanceof Date
        ? cell.toLocaleString(dates, { timeZone: 'UTC', dateStyle: 'short', timeStyle: 'short' })
        : typeof cell === 'number'
          ? number.format(cell)
          : (cell ?? '')
    async function* lines() {
      for await (const piece of rows) yield piece.map(row => row.map(written))
    }
    const widths = heads.map(({ width }) => (width ? '*' : 'auto'))
    return { title, head: heads.map(({ label }) => label), widths, rows: lines() }
  },
})
