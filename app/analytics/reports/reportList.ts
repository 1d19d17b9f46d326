import { lang } from '@/i18n/lang.ts'
import {
  selectFilterField,
  orderFilterField,
  periodFilterField,
  type FilterField,
  type FilterParams,
} from '@/ui/list/filterFields.ts'
import type { ListDescription } from '@/ui/list/listDescription.ts'
import type { ReportSchedule, ReportTypeInfo } from '@api/entries/reports.ts'
import type { ReportArea } from './reportArea.ts'

/** Filters the list by the name of a report. Only links use this: the page itself has a search instead. */
const nameFilter = (): FilterField => ({
  params: { reportName: '' },
  summary: ({ reportName }) => reportName || undefined,
})

const sortField = () =>
  orderFilterField({
    label: lang.t('Sort', 'asset'),
    options: [
      { value: '', label: lang.t('Next execution time', 'report') },
      { value: 'nameAsc', label: lang.t('Name ascending', 'asset') },
      { value: 'nameDesc', label: lang.t('Name descending', 'asset') },
      { value: 'createTimeAsc', label: lang.t('Create time ascending', 'asset') },
      { value: 'createTimeDesc', label: lang.t('Create time descending', 'asset') },
    ],
    folded: true,
  })

const scheduleList = () => ({
  url: 'report/reportSchedulerList',
  items: 'reportSchedulerList',
  key: ({ ID }: ReportSchedule) => String(ID),
  searchesItself: true as const,
  hasBack: true,
  rowHeight: 72,
})

export const captionOf = (type: string, info?: ReportTypeInfo): string =>
  type.endsWith('PDF') ? `${info?.caption ?? type} (${lang.t('PDF', 'tasks')})` : (info?.caption ?? type)

/** The page of all scheduled reports, with the next run first. */
export const reportList = (types: Record<string, ReportTypeInfo>): ListDescription<ReportSchedule> => ({
  ...scheduleList(),
  title: lang.t('Reports', 'header'),
  search: { type: 3 },
  filters: [
    nameFilter(),
    selectFilterField({
      name: 'reportType',
      label: lang.t('Type', 'report'),
      options: [
        { value: '', label: lang.t('All', 'tasks') },
        ...Object.entries(types).map(([value, info]) => ({ value, label: captionOf(value, info) })),
      ],
      folded: true,
    }),
    sortField(),
  ],
  section: () => lang.t('Scheduled reports', 'report'),
  empty: lang.t('No scheduled reports yet. To create one, choose “Schedule” when you export something.', 'report'),
})

/** List settings for the scheduled reports of one module. This filter is fixed, and ignores the URL. */
const listOfArea = ({ name }: ReportArea, params: FilterParams) => ({
  ...scheduleList(),
  title: lang.t('Statistics', 'statistic'),
  search: { type: 3, ...params },
  only: { params, isReadable: () => false, summary: () => name } satisfies FilterField,
})

export function areaReports(area: ReportArea, begin: () => unknown): ListDescription<ReportSchedule> {
  const { only, ...list } = listOfArea(area, { reportType: area.listed })
  return {
    ...list,
    filters: [only, sortField()],
    begin,
    empty: lang.t('No scheduled reports yet. Tap the plus to create one.', 'report'),
  }
}

/** Scheduled reports that save their documents in analytics, with a filter for the dates of the documents. */
export function areaDocuments(area: ReportArea): ListDescription<ReportSchedule> {
  const { only, ...list } = listOfArea(area, { reportType: area.listed, outputAs: 'analytics' })
  return {
    ...list,
    filters: [only, periodFilterField()],
    empty: lang.t('No documents yet. Scheduled reports saved in analytics will show up here.', 'report'),
  }
}
