import type { PdfRequest } from '../../../api/entries/pdf.ts'
import type { CoveredDays, ReportColumns, ReportFilterDefinition } from '../../../api/entries/reports.ts'
import type { TableCell } from 'pdfmake/interfaces.js'
import type { Session } from '../../core/accounts/sessions.ts'
import { timezoneOf } from '../../core/org/people.ts'
import type { Action, Module } from '../../core/org/rights.ts'
import type { PdfPage, PdfPart } from '../../core/documents/pdf.ts'
import type { Cell } from '../../core/documents/spreadsheet.ts'
import { sessionOf, type RequestContext } from '../../core/org/access.ts'
import { HttpError } from '../../core/httpError.ts'
import { textsFor, type Texts } from '../../core/texts.ts'

// Reports are files that are used outside of the app. Scheduled jobs create them as well, so their content depends only
// on the user and the parameters, never on a request.

/** The user for whom a report is created. It contains what this user may see, in their language and time zone. */
export interface ReportContext extends RequestContext {
  session: Session
  /** The hotel to use if the request names none. The user's access to it isn't checked yet. */
  quorlID: number
  texts: Texts
  timezone: string
}

export function reportContext(request: RequestContext, quorlID?: number): ReportContext {
  const session = sessionOf(request)
  const { server } = request
  const { userID, homequorlID } = session
  return {
    server,
    session,
    quorlID: quorlID ?? homequorlID,
    texts: textsFor(server.db, userID),
    timezone: timezoneOf(server.db, userID),
  }
}

/** Table rows in batches. Between two batches, the server handles other requests. */
export type Batches<One> = Iterable<One[]> | AsyncIterable<One[]>

interface ColumnHeader {
  label: string
  width?: number
  /** Whether numbers in this column have two decimals in a PDF. */
  isPrice?: true
}

/** A table for a spreadsheet or a PDF. */
export interface Table {
  /** Title of the table. Default: the caption of the report type. */
  title?: string
  /** A sentence above the table. */
  remark?: string
  columnHeads: ColumnHeader[]
  rows: Batches<Cell[]>
}

export interface Column<Row> extends ColumnHeader {
  cell(row: Row): Cell
}

/** Creates a table by calculating each column for each row. */
export function tableOf<Row>(columns: Column<Row>[], rows: Batches<Row>, title?: string): Table {
  const cellsOf = (row: Row) => columns.map(column => column.cell(row))
  async function* calculatedRows() {
    for await (const batch of rows) yield batch.map(cellsOf)
  }
  return { title, columnHeads: columns.map(({ cell: _cell, ...head }) => head), rows: calculatedRows() }
}

/** The content of a PDF: either text, or a table whose header is repeated on each page. */
export type PdfContent = {
  title: string
  remark?: string
  /** Page settings that replace those of the request. */
  page?: Partial<PdfPage>
} & ({ parts: Batches<PdfPart> } | { head: string[]; widths: string[]; rows: Batches<TableCell[]> })

/** A range of dates. Either end may be open. */
export interface DateFilter {
  dateFilter: string
  periodStart: string
  periodEnd: string
}

/**
 * A range of dates in the format of requests. An empty `fromDate` means from the beginning, an empty `toDate` means
 * until now.
 */
export interface DateSpan {
  fromDate: string
  toDate: string
}

interface ReportType<Parameters> {
  /** The name of the report type in requests and schedules. */
  type: string
  /** The name of the report for users. */
  caption(texts: Texts): string
  /** Key of the group in which reports of this type are listed. */
  group: string
  /** The module of this report. Users with the right "report" in it can open reports that others have created. */
  rightModule: Module
  /** Another right in the module of this report that gives access to reports of others. */
  rightAction?: Action
  /** JSON schema of the parameters. */
  parameterSchema: { type: string; required: string[]; properties: Record<string, object> }
  /**
   * Returns the parameters for a scheduled report that covers these days. Without this, the report can't be scheduled.
   */
  scheduledParameters?(parameters: Parameters, days: DateSpan): object
  /** The dates that a scheduled report can cover. Default: "some". */
  coveredPeriod?: CoveredDays
  /** Additional filters for scheduled reports, by the name of the parameter. Dates are in `dateFilters`. */
  filters?(reader: ReportContext, parameters: Partial<Parameters>): Record<string, ReportFilterDefinition>
  /** The columns that the user can select for the report, if any. */
  columns?(reader: ReportContext, parameters: Partial<Parameters>): ReportColumns
  /** Returns the hotels that the report covers. By default, only the hotel for which it is created. */
  quorls?(reader: ReportContext, parameters: Parameters): number[]
  /** Whether the report includes all of these hotels, even those where the user doesn't work. */
  includesAllHotels?: true
  /** Whether the user may read the entry that the report is about. */
  isReadable?(request: RequestContext, parameters: Parameters): boolean
}

export interface TableReport<Parameters> extends ReportType<Parameters> {
  table(reader: ReportContext, parameters: Parameters): Table | Promise<Table>
}

export interface PdfReport<Parameters> extends ReportType<Parameters> {
  content(reader: ReportContext, parameters: Parameters & PdfRequest): PdfContent | Promise<PdfContent>
}

/** Returns false if `open` throws an `HttpError`. Turns an access check that throws into a condition. */
export function isOpen(open: () => unknown): boolean {
  try {
    open()
    return true
  } catch (error) {
    if (error instanceof HttpError) return false
    throw error
  }
}

/** The usual `scheduledParameters`: replaces the dates of the stored parameters. */
export const withDateSpan = <Parameters>(parameters: Parameters, days: DateSpan): Parameters => ({
  ...parameters,
  ...days,
})

export type Report = TableReport<never> | PdfReport<never>
