import type { PdfRequest } from '../../../api/entries/pdf.ts'
import type { CoveredDays, ReportColumns, ReportFilterDefinition } from '../../../api/entries/reports.ts'
import type { TableCell } from 'pdfmake/interfaces.js'
import type { Session } from '../../core/accounts/sessions.ts'
import { timezoneOf } from '../../core/house/people.ts'
import type { Action, Module } from '../../core/house/rights.ts'
import type { PdfPage, PdfPart } from '../../core/paper/pdf.ts'
import type { Cell } from '../../core/paper/spreadsheet.ts'
import { sessionOf, type Asker } from '../../core/house/access.ts'
import { Refusal } from '../../core/refusal.ts'
import { textsFor, type Texts } from '../../core/texts.ts'

// Files that leave the house. What they hold follows from who reads them and what she asks for, never from a request:
// a clock has them made as well.

/** Who a file is for: it holds what she may see, in her language and by her clocks. */
export interface Reader extends Asker {
  session: Session
  /** Where nothing names a hotel. Nobody has checked yet whether it is hers. */
  quorlID: number
  texts: Texts
  timezone: string
}

export function readerOf(asker: Asker, quorlID?: number): Reader {
  const session = sessionOf(asker)
  const { server } = asker
  const { userID, homequorlID } = session
  return {
    server,
    session,
    quorlID: quorlID ?? homequorlID,
    texts: textsFor(server.db, userID),
    timezone: timezoneOf(server.db, userID),
  }
}

/** What can be long comes a few at a time: in between others have their answers. */
export type Pieces<One> = Iterable<One[]> | AsyncIterable<One[]>

interface Head {
  label: string
  width?: number
  /** Its numbers have two decimals on paper. */
  isPrice?: true
}

/** For the usual programs, and on paper. */
export interface Table {
  /** Where it says more than the caption of its type. */
  title?: string
  /** A sentence above it, for whoever reads it. */
  remark?: string
  heads: Head[]
  rows: Pieces<Cell[]>
}

export interface Column<Row> extends Head {
  cell(row: Row): Cell
}

export function tableOf<Row>(columns: Column<Row>[], rows: Pieces<Row>, title?: string): Table {
  async function* cells() {
    for await (const piece of rows) yield piece.map(row => columns.map(column => column.cell(row)))
  }
  return { title, heads: columns.map(({ cell: _cell, ...head }) => head), rows: cells() }
}

/** Something to read, or a list: each page of a list begins with its head. */
export type Paper = {
  title: string
  remark?: string
  /** What stands around its pages in place of what was asked for. */
  page?: Partial<PdfPage>
} & ({ parts: Pieces<PdfPart> } | { head: string[]; widths: string[]; rows: Pieces<TableCell[]> })

/** A date that lies between two days, each of which may be open. */
export interface DateFilter {
  dateFilter: string
  periodStart: string
  periodEnd: string
}

/** As they travel; empty from the beginning, and up to now. */
export interface AskedSpan {
  fromDate: string
  toDate: string
}

interface ReportType<Asked> {
  /** Its name in requests and schedules. */
  type: string
  /** What people call it. */
  caption(texts: Texts): string
  /** Types that stand together. */
  group: string
  /** The module whose right "report" opens what others have had made. */
  accessedType: Module
  /** Another right of it that does so. */
  accessedBy?: Action
  /** The schema of what can be asked of it. */
  asked: { type: string; required: string[]; properties: Record<string, object> }
  /** What is asked for when it comes by itself, on its day. Without this it is only made when somebody wants it. */
  onDays?(asked: Asked, days: AskedSpan): object
  /** Which days it can cover then; "some" without it. */
  covers?: CoveredDays
  /** What else can narrow it then, by the names that a request has for it. Dates come in `dateFilters`. */
  filters?(reader: Reader, asked: Partial<Asked>): Record<string, ReportFilterDefinition>
  /** Which columns it can have, where one may choose. */
  columns?(reader: Reader, asked: Partial<Asked>): ReportColumns
  /** The hotels that it tells of, where that isn't the one for which it is made. */
  quorls?(reader: Reader, asked: Asked): number[]
  /** Whether she may see all of these: some are open to people who don't work there. */
  areOpen?: true
  /** Whether somebody may read the one entry that it is about. */
  isReadable?(asker: Asker, asked: Asked): boolean
}

export interface TableReport<Asked> extends ReportType<Asked> {
  table(reader: Reader, asked: Asked): Table | Promise<Table>
}

export interface PaperReport<Asked> extends ReportType<Asked> {
  paper(reader: Reader, asked: Asked & PdfRequest): Paper | Promise<Paper>
}

/** Whether somebody may open something, by what refuses her otherwise. */
export function isOpen(open: () => unknown): boolean {
  try {
    open()
    return true
  } catch (refusal) {
    if (refusal instanceof Refusal) return false
    throw refusal
  }
}

/** Most name the days in this way. */
export const betweenDays = <Asked>(asked: Asked, days: AskedSpan): Asked => ({ ...asked, ...days })

export type Report = TableReport<never> | PaperReport<never>
