import type { PdfRequest } from '../../../api/entries/pdf.ts'
import type { ReportMeta } from '../../../api/entries/reports.ts'
import type { FastifyInstance } from 'fastify'
import { rename, writeFile } from 'node:fs/promises'
import { requireRoom } from '../../entries/files/storedFile.ts'
import { makePaper, makeSheet } from '../../entries/reports/makeFile.ts'
import type { PaperReport, TableReport } from '../../entries/reports/report.ts'
import { askedOn } from './asked.ts'
import { leftOutText, openHotels, placeName } from './hotels.ts'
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
    /** Where it keeps nobody waiting. */
    makeReport(run: RunRow, schedule: ScheduleRow): Promise<MadeReport>
  }
}

/** Lays the file of a run down. It only reads the database, and so can be done in another thread. */
export async function makeReport(app: FastifyInstance, run: RunRow, schedule: ScheduleRow): Promise<MadeReport> {
  const report = reportOf(app, schedule.reportType, schedule.quorlID)
  const asked = askedOn(report, JSON.parse(schedule.meta) as ReportMeta, run.day)
  const { reader, quorlIDs, leftOut } = openHotels(app, schedule, report, asked)
  const remark = leftOutText(app.db, leftOut, reader.texts)
  const isPaper = 'paper' in report
  let file: Buffer
  if (isPaper) {
    const { header, ...others }: PdfRequest = { pdfOption: {}, ...asked }
    // Hotels come and go, and get other names.
    const page = { ...others, header: { ...header, left: placeName(app.db, quorlIDs, reader.texts) } }
    const paper = await (report as unknown as PaperReport<object>).paper(reader, page)
    file = await makePaper({ ...paper, remark }, reader, page)
  } else {
    const table = await (report as unknown as TableReport<object>).table(reader, asked)
    file = await makeSheet({ ...table, remark: [remark, table.remark].filter(Boolean).join(' · ') }, reader)
  }
  await requireRoom(app.settings.dataDir)
  const path = reportFile(app, run)
  await writeFile(`${path}.part`, file, { flush: true })
  await rename(`${path}.part`, path)
  return { ending: isPaper ? 'pdf' : 'xlsx', quorlIDs, leftOut }
}
