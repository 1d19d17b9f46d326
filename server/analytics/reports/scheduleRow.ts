import type { ReportSchedule } from '../../../api/entries/reports.ts'
import type { Day } from '../../core/time/localTime.ts'

/** A row of the table `reportSchedules`. */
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
  /** JSON array: the hotels that the report has covered since the schedule was last changed. */
  quorlIDs: string
  reportStatus: ReportSchedule['reportStatus']
  pauseReason: string | null
  nextDay: Day | null
  nextTime: number | null
}
