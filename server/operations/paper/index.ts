import type { FastifyInstance } from 'fastify'
import { dayList } from './dayList.ts'
import { dayReport } from './dayReport.ts'
import { workExport } from './workExport.ts'

/** The day's works as files. */
export function workPapers(app: FastifyInstance) {
  dayList(app)
  dayReport(app)
  workExport(app)
}
