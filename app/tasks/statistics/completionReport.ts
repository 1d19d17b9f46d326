import type { ReportRequest } from '@/entries/reports/report.ts'
import { canScheduleReports } from '@/entries/reports/reportOffer.ts'
import type { CompletionPdfRequest } from '@api/tasks/checklistStatistic.ts'
import type { ReportMeta } from '@api/entries/reports.ts'
import type { StatisticSubject } from './statisticRows.ts'

/**
 * Returns the settings for scheduling a PDF about completed checklists, if the user may schedule reports. Without
 * `days`, the schedule form asks for the period.
 */
export const completionReport = (
  { subject, title, quorlID }: StatisticSubject,
  filters: Partial<CompletionPdfRequest['filters']> = {},
  days: ReportMeta['filters'] = {},
): ReportRequest | undefined =>
  canScheduleReports('tasks', quorlID)
    ? {
        reportName: title,
        reportType: 'checklistCompletionStatisticsPDF',
        quorlID,
        meta: { filters: { filters: { groupBy: 'auto', ...subject, ...filters, itemTitle: title }, ...days } },
      }
    : undefined
