import type { ReportSchedule } from '../../../api/entries/reports.ts'
import type { Day } from '../../core/time/localTime.ts'

/** A schedule as the database holds it. */
export interface ScheduleRow {
  ID: number
  quorlID: number
  createrID: number
  createTime: number
  reportName: string
  reportType: string
  time: string
  outputAs: ReportSchedule['outputAs']
  recipientEmails: string
  outputObjectID: number | null
  meta: string
  /** As JSON: the hotels that it has told of since it was changed last. */
  quorlIDs: string
  reportStatus: ReportSchedule['reportStatus']
  pauseReason: string | null
  nextDay: Day | null
  nextTime: number | null
}
