import type { FastifyInstance } from 'fastify'
import { pdfRoute, tableRoute } from '../../entries/reports/reportRoutes.ts'
import { dayList } from './dayList.ts'
import { dayReport } from './dayReport.ts'
import { workExport } from './workExport.ts'

/** Routes for exporting works as files. */
export function workReports(app: FastifyInstance) {
  pdfRoute(app, '/housekeeping/allocatedWork/pdf', dayList, 'query')
  pdfRoute(app, '/housekeeping/workDayReportPdf', dayReport, 'query')
  tableRoute(app, '/qvStatistic/export', workExport)
}
