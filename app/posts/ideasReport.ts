import { getDateText, getTimeStamp } from '@/core/time/dateTexts.ts'
import { scheduledDaysOf, canScheduleReports, type ReportOffer } from '@/entries/reports/reportOffer.ts'
import { lang } from '@/i18n/lang.ts'
import type { ChosenPeriod } from '@/ui/inputs/PeriodInput.vue'
import {
  ideaExportFields,
  ideaExportLabel,
  type IdeaExportField,
  type IdeaExportRequest,
} from '@api/posts/ideaExport.ts'
import type { PostListRequest } from '@api/posts/posts.ts'

interface Chosen {
  period: ChosenPeriod
  reportFields: IdeaExportField[]
}

const dayText = (time: number | null) => (time ? getDateText(time, '', true) : null)

/** Sorts the selected columns in the default order. */
const inOrder = (chosen: IdeaExportField[]) => ideaExportFields.filter(field => chosen.includes(field))

/** Export of the listed ideas as a table. */
export function ideasReport(filters: PostListRequest): ReportOffer<Chosen> {
  const { periodStart, periodEnd, filter, ...others } = filters
  // A scheduled report without a filter includes all ideas, so leave out a filter for all of them.
  const isOfAll = filter === '/all' || filter === '/otherUser'
  const [from, to] = [getTimeStamp(periodStart) || null, getTimeStamp(periodEnd) || null]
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
    schedule: canScheduleReports('idea')
      ? ({ period, reportFields }) => ({
          reportType: 'ideasExport',
          meta: {
            reportFields: inOrder(reportFields),
            filters: {
              ...others,
              ...(!isOfAll && { filter: filter?.replace('/otherUser/', '/mine/') }),
              ...scheduledDaysOf(period),
            },
          },
        })
      : undefined,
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
