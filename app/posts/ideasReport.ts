import { fixedDateText, getTimeStamp } from '@/core/time/dateTexts.ts'
import { scheduledDaysOf, canScheduleReports, type ReportOffer } from '@/entries/reports/reportOffer.ts'
import type { ReportRequest } from '@/entries/reports/report.ts'
import { lang } from '@/i18n/lang.ts'
import type { ChosenPeriod } from '@/ui/inputs/PeriodInput.vue'
import {
  ideaExportFields,
  ideaExportLabel,
  type IdeaExportField,
  type IdeaExportRequest,
} from '@api/posts/ideaExport.ts'
import type { PostListRequest } from '@api/posts/posts.ts'

/** What the user selects in the dialog. */
interface ExportOptions {
  period: ChosenPeriod
  reportFields: IdeaExportField[]
}

const dayText = (time: number | null) => (time ? fixedDateText(time) : null)

/** Sorts the selected columns in the default order. */
const inOrder = (selectedFields: IdeaExportField[]) => ideaExportFields.filter(field => selectedFields.includes(field))

/** Export of the listed ideas as a table. */
export function ideasReport(filters: PostListRequest): ReportOffer<ExportOptions> {
  const { periodStart, periodEnd, ...filtersWithoutPeriod } = filters
  const from = getTimeStamp(periodStart) || null
  const to = getTimeStamp(periodEnd) || null
  return {
    headline: lang.t('Export', 'tasks'),
    formats: ['xlsx', 'csv'],
    staysOpen: true,
    chosen: { period: { name: from || to ? 'custom' : null, from, to }, reportFields: [...ideaExportFields] },
    fields: () => [
      { name: 'period', type: 'period', label: lang.t('Timespan:', 'tasks') },
      {
        section: lang.t('Columns', 'tasks'),
        fields: [
          {
            name: 'reportFields',
            type: 'choices',
            label: lang.t('What the table shows', 'ideas'),
            required: true,
            options: ideaExportFields.map(value => ({ value, label: ideaExportLabel(value, lang) })),
          },
        ],
      },
    ],
    schedule: canScheduleReports('idea') ? options => scheduledReport(filtersWithoutPeriod, options) : undefined,
    request: ({ period, reportFields }) => ({
      path: 'ideas/export',
      name: lang.t('Ideas Report', 'ideas'),
      body: {
        ...filters,
        periodStart: dayText(period.from),
        periodEnd: dayText(period.to),
        reportFields: inOrder(reportFields),
      } satisfies IdeaExportRequest,
    }),
  }
}

/** Returns the settings for creating the same table by schedule. */
function scheduledReport(
  filters: Omit<PostListRequest, 'periodStart' | 'periodEnd'>,
  { period, reportFields }: ExportOptions,
): ReportRequest {
  const { filter, ...otherFilters } = filters
  // A scheduled report without a filter includes all ideas, so leave out a filter for all of them.
  const isForAllIdeas = filter === '/all' || filter === '/otherUser'
  const ownership = isForAllIdeas ? {} : { filter: filter?.replace('/otherUser/', '/mine/') }
  return {
    reportType: 'ideasExport',
    meta: {
      reportFields: inOrder(reportFields),
      filters: { ...otherFilters, ...ownership, ...scheduledDaysOf(period) },
    },
  }
}
