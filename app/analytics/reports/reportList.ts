import { lang } from '@/i18n/lang.ts'
import { choice, order, type FilterField } from '@/ui/list/filterFields.ts'
import type { ListDescription } from '@/ui/list/listDescription.ts'
import type { ReportSchedule, ReportTypeInfo } from '@api/reports.ts'

/** Links name what a report is called; here one searches by any word of it. */
const byName = (): FilterField => ({ params: { reportName: '' }, summary: ({ reportName }) => reportName || undefined })

const sorts = () => [
  { value: '', label: lang.t('Next execution time', 'report') },
  { value: 'nameAsc', label: lang.t('Name ascending', 'asset') },
  { value: 'nameDesc', label: lang.t('Name descending', 'asset') },
  { value: 'createTimeAsc', label: lang.t('Create time ascending', 'asset') },
  { value: 'createTimeDesc', label: lang.t('Create time descending', 'asset') },
]

/** The reports that come by themselves in the running hotel, the next one on top. */
export const reportList = (types: Record<string, ReportTypeInfo>): ListDescription<ReportSchedule> => ({
  title: lang.t('Reports', 'header'),
  url: 'report/reportSchedulerList',
  items: 'reportSchedulerList',
  key: ({ ID }) => String(ID),
  search: { type: 3 },
  searchesItself: true,
  filters: [
    byName(),
    choice({
      name: 'reportType',
      label: lang.t('Type', 'report'),
      options: [
        { value: '', label: lang.t('All', 'tasks') },
        ...Object.entries(types).map(([value, { caption }]) => ({
          value,
          label: value.endsWith('PDF') ? `${caption} (${lang.t('PDF', 'tasks')})` : caption,
        })),
      ],
      folded: true,
    }),
    order({ label: lang.t('Sort', 'asset'), options: sorts(), folded: true }),
  ],
  section: () => lang.t('Scheduled reports', 'report'),
  empty: lang.t(
    'No report comes by itself yet. To have one come, choose "Schedule" where you export something.',
    'report',
  ),
  hasBack: true,
  rowHeight: 72,
})
