import type { PdfRequest } from '../../../api/entries/pdf.ts'
import type { ReportMeta } from '../../../api/entries/reports.ts'
import type { FastifyInstance } from 'fastify'
import { rename, writeFile } from 'node:fs/promises'
import { requireDiskSpace } from '../../entries/files/storedFile.ts'
import { renderPdf, renderSheet } from '../../entries/reports/renderReport.ts'
import type { PdfReport, ReportContext, TableReport } from '../../entries/reports/report.ts'
import { scheduledRequest } from './scheduledRequest.ts'
import { leftOutText, requireHotels, quorlsName } from './hotelAccess.ts'
import { reportFile } from './reportFile.ts'
import { reportOf } from './reportTypes.ts'
import type { RunRow } from './runRow.ts'
import type { ScheduleRow } from './scheduleRow.ts'

export interface MadeReport {
  ending: 'pdf' | 'xlsx'
  quorlIDs: number[]
  leftOut: number[]
}

declare module 'fastify' {
  interface FastifyInstance {
    /** Generates the file of a report run in a worker thread, so that requests don't have to wait. */
    makeReport(run: RunRow, schedule: ScheduleRow): Promise<MadeReport>
  }
}

/** Writes the file of a report run. This only reads the database, so a worker thread can do it. */
export async function makeReport(app: FastifyInstance, run: RunRow, schedule: ScheduleRow): Promise<MadeReport> {
  const report = reportOf(app, schedule.reportType, schedule.quorlID)
  const params = scheduledRequest(report, JSON.parse(schedule.meta) as ReportMeta, run.day)
  const { reader, quorlIDs, leftOut } = requireHotels(app, schedule, report, params)
  const remark = leftOutText(app.db, leftOut, reader.texts)
  const isPdf = 'content' in report
  const file = isPdf
    ? await createPdf(report as unknown as PdfReport<object>, reader, params, quorlIDs, remark)
    : await createSheet(report as unknown as TableReport<object>, reader, params, remark)

  await requireDiskSpace(app.settings.dataDir)
  const path = reportFile(app, run)
  // Rename the file when it is complete, so that a crash leaves no partial report.
  await writeFile(`${path}.part`, file, { flush: true })
  await rename(`${path}.part`, path)
  return { ending: isPdf ? 'pdf' : 'xlsx', quorlIDs, leftOut }
}

async function createPdf(
  report: PdfReport<object>,
  reader: ReportContext,
  params: object,
  quorlIDs: number[],
  remark: string | undefined,
): Promise<Buffer> {
  const request: PdfRequest = { pdfOption: {}, ...params }
  // Hotels may have changed or been renamed since the schedule was saved.
  const hotelNames = quorlsName(reader.server.db, quorlIDs, reader.texts)
  const page = { ...request, header: { ...request.header, left: hotelNames } }
  const content = await report.content(reader, page)
  return renderPdf({ ...content, remark }, reader, page)
}

async function createSheet(
  report: TableReport<object>,
  reader: ReportContext,
  params: object,
  remark: string | undefined,
): Promise<Buffer> {
  const table = await report.table(reader, params)
  const remarks = [remark, table.remark].filter(Boolean).join(' · ')
  return renderSheet({ ...table, remark: remarks }, reader)
}
