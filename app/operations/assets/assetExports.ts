import {
  daysOf,
  scheduledDaysOf,
  canScheduleReports,
  needsDays,
  type ReportOffer,
} from '@/entries/reports/reportOffer.ts'
import { report } from '@/entries/reports/report.ts'
import { reportModal } from '@/entries/reports/reportModal.ts'
import { lang } from '@/i18n/lang.ts'
import type { ChosenPeriod } from '@/ui/inputs/PeriodInput.vue'
import type { MoreItem } from '@/ui/MoreMenu.vue'
import { assetExportColumns, assetExportFields, type AssetExportField } from '@api/operations/assetExport.ts'
import type { AssetListRequest } from '@api/operations/assets.ts'
import type { ReportFilterDetail, ReportMeta } from '@api/entries/reports.ts'
import { mdiCalendarClockOutline, mdiCounter, mdiTableArrowDown } from '@mdi/js'

const sortFields = (selectedFields: AssetExportField[]) =>
  assetExportFields.filter(field => selectedFields.includes(field))

/** Converts the filters of the asset list to those of a report, where a date filter contains its period. */
function toReport({ dateFilter, periodStart = '', periodEnd = '', ...filters }: AssetListRequest): ReportMeta {
  const hasPeriod = Boolean(periodStart || periodEnd)
  // Without a period, the report includes all assets for which this date is set.
  if (!dateFilter || !hasPeriod) return { filters: { ...filters, dateFilter } }
  const dateDetail: ReportFilterDetail = { key: dateFilter, ...periodDetail(periodStart, periodEnd) }
  return { filters: { ...filters }, reportFilterDetails: [dateDetail] }
}

/** At least one of the days is set. */
function periodDetail(start: string, end: string): Omit<ReportFilterDetail, 'key'> {
  if (start && end) return { operator: 'custom', value: start, valueTo: end }
  return start ? { operator: 'from', value: start } : { operator: 'to', value: end }
}

/** Export of the listed assets, with a selection of columns. */
const assetReport = (filters: AssetListRequest): ReportOffer<{ reportFields: AssetExportField[] }> => ({
  headline: lang.t('Export assets', 'asset'),
  formats: ['xlsx', 'csv'],
  staysOpen: true,
  chosen: { reportFields: [...assetExportFields] },
  fields: () => [
    {
      name: 'reportFields',
      type: 'choices',
      label: lang.t('Columns', 'tasks'),
      required: lang.t('Please choose at least one column', 'asset'),
      options: assetExportColumns(lang).map(({ key, label }) => ({ value: key, label })),
    },
  ],
  schedule: canScheduleReports('asset')
    ? ({ reportFields }) => ({
        reportType: 'assetExport',
        meta: { ...toReport(filters), reportFields: sortFields(reportFields) },
      })
    : undefined,
  request: ({ reportFields }) => ({
    path: 'assetManagement/amExport/assets',
    name: lang.t('Assets Report', 'asset'),
    body: { ...filters, reportFields: sortFields(reportFields) },
  }),
})

const periodNames = [
  'overall',
  'thisMonth',
  'lastMonth',
  'thisQuarter',
  'lastQuarter',
  'thisYear',
  'lastYear',
  'last30Days',
  'custom',
]

/** Export of the meter readings of the listed assets. */
const readingsReport = (filters: AssetListRequest): ReportOffer<{ period: ChosenPeriod }> => ({
  headline: lang.t('Export readings', 'asset'),
  formats: ['xlsx', 'csv'],
  staysOpen: true,
  chosen: { period: { name: 'overall', from: null, to: null } },
  fields: () => [
    { name: 'period', type: 'period', names: periodNames, label: lang.t('Timespan:', 'tasks'), check: needsDays },
  ],
  schedule: canScheduleReports('asset')
    ? ({ period }) => {
        const meta = toReport(filters)
        return {
          reportType: 'assetsMeasurementsExport',
          meta: { ...meta, filters: { ...meta.filters, ...scheduledDaysOf(period) } },
        }
      }
    : undefined,
  request: ({ period }) => ({
    path: 'assetManagement/amExport/assetmeasurements',
    name: lang.t('Assets Measurements Report', 'asset'),
    body: { ...filters, ...(period.name === 'overall' ? { duration: 'all' } : daysOf(period)) },
  }),
})

/** Menu item that schedules a report of all assets, regardless of the list's filters. */
function scheduleMenu(): MoreItem[] {
  if (!canScheduleReports('asset')) return []
  return [{ text: lang.t('Schedule report', 'report'), icon: mdiCalendarClockOutline, run: () => report.open({}) }]
}

/**
 * Menu items that export the listed assets and their readings. `query` returns the parameters of the list's request.
 */
export const assetExportMenu = (query: () => object): MoreItem[] => [
  {
    text: lang.t('Export assets', 'asset'),
    icon: mdiTableArrowDown,
    run: () => reportModal.open(assetReport(query() as AssetListRequest)),
  },
  {
    text: lang.t('Export readings', 'asset'),
    icon: mdiCounter,
    run: () => reportModal.open(readingsReport(query() as AssetListRequest)),
  },
  ...scheduleMenu(),
]
