import { ajax } from '@/core/requests/ajax.ts'
import type { Answer, Id } from '@api/common.ts'
import type {
  ReportFiltersAnswer,
  ReportMeta,
  ReportRun,
  ReportSchedule,
  ReportScheduleAnswer,
  ReportScheduleForm,
  ReportTypesAnswer,
} from '@api/entries/reports.ts'

type Schedule = Answer & { reportScheduler: ReportSchedule }
type Schedules = Answer & { reportSchedulerList: ReportSchedule[] }
type Runs = Answer & { reportQueueList: ReportRun[] }

export const reportApi = {
  saveReportSchedule: (form: ReportScheduleForm) =>
    ajax('report/saveReportSchedule').change<ReportScheduleAnswer>(form),
  deleteReport: (ID: Id) => ajax(`report/deleteReport/${ID}`).change<Answer>(),
  pauseReport: (reportSchedulerID: Id, status: ReportSchedule['reportStatus']) =>
    ajax('report/changeStatus').change<Answer>({ reportSchedulerID, status }),

  reportTypesList: () => ajax('report/reportTypesList').postc<ReportTypesAnswer>({}),
  /** The available filters and columns of a report type. */
  reportFiltersList: (reportType: string, quorlID?: Id, meta?: ReportMeta) =>
    ajax('report/reportFilters', { quiet: true }).post<ReportFiltersAnswer>({ reportType, quorlID, meta }),
  /** All scheduled reports of one type in a hotel. */
  reportSchedulerList: (reportType: string, quorlID: Id) =>
    ajax('report/reportSchedulerList', { quiet: true }).post<Schedules>({ reportType, quorlID }),
  /** Loads one scheduled report. With `isStored`, returns the cached response first. */
  reportSchedulerDetail(reportSchedulerID: Id, isStored = false) {
    const request = ajax('report/reportSchedulerDetail', { quiet: !isStored })
    const body = { reportSchedulerID }
    return isStored ? request.postc<Schedule>(body) : request.post<Schedule>(body)
  },
  /** Reports that were created for the user, the latest first. */
  reportQueueNotifications: () =>
    ajax('report/reportQueueList').postc<Runs>({ status: 'completed', listType: 'notification' }),
  /** The last five runs of one scheduled report. */
  reportQueueHistory: (reportSchedulerID: Id) =>
    ajax('report/reportQueueList').postc<Runs>({ listType: 'queue', reportSchedulerID, limit: '5' }),
}
