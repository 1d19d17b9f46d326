import type { ReportRequest } from '@/entries/reports/report.ts'
import { canScheduleReports } from '@/entries/reports/reportOffer.ts'
import type { CompletionPdfRequest } from '@api/tasks/checklistStatistic.ts'
import type { ReportMeta } from '@api/entries/reports.ts'
import type { StatisticSubject } from './statisticRows.ts'

/**
 * Returns the settings for scheduling a PDF about completed checklists, if the user may schedule reports. Without
 * `days`, the schedule form asks for the period.
 */
export function completionReport(
  { subject, title, quorlID }: StatisticSubject,
  filters: Partial<CompletionPdfRequest['filters']> = {},
  days: ReportMeta['filters'] = {},
): ReportRequest | undefined {
  if (!canScheduleReports('tasks', quorlID)) return undefined
  const pdfFilters = { groupBy: 'auto', ...subject, ...filters, itemTitle: title }
  return {
    reportName: title,
    reportType: 'checklistCompletionStatisticsPDF',
    quorlID,
    meta: { filters: { filters: pdfFilters, ...days } },
  }
}
