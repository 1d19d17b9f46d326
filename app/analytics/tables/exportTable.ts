import { currentGlobals } from '@/core/org/quorlGlobals.ts'
import { quorls } from '@/core/org/quorls.ts'
import { rights } from '@/core/org/rights.ts'
import { reportModal } from '@/entries/reports/reportModal.ts'
import type { ReportOffer } from '@/entries/reports/reportOffer.ts'
import { lang } from '@/i18n/lang.ts'
import { columnsOf } from '@api/analytics/tableColumns.ts'
import type { StatTableName } from '@api/analytics/columns.ts'
import type { TableExportRequest } from '@api/analytics/export.ts'
import { headingsOf, headingText } from '@api/analytics/headings.ts'
import { rightToReport } from '@api/analytics/analysableTools.ts'
import { tableReportType, canBeScheduled } from '@api/analytics/reportTypes.ts'
import type { AnalyticsFilter } from '../filter/analyticsFilter.ts'
import type { TableSettings } from '@api/analytics/tableSettings.ts'
import { hasPeriod, type MetricsTool } from '../filter/metricsTools.ts'
import { isCluster } from '../filter/hotelGroups.ts'
import { useUsersShown } from '../useHistoryState.ts'
import type { AnalyticsView } from '../views.ts'
import { tableSettings } from '../viewSettings.ts'
import { loadLabels } from './loadTable.ts'

function canSchedule({ key }: MetricsTool): boolean {
  const { module, action } = rightToReport(key, quorls.getTmToolByKey(key))
  return rights.hasAccess(currentGlobals.value?.ID ?? '', module, action)
}

/**
 * Returns the filters of a scheduled report. They contain the name of the period, which is relative to the date of each
 * report.
 */
const scheduledFilters = ({ tool, periodName, comparison }: AnalyticsFilter, { startDate, endDate }: TableSettings) =>
  hasPeriod(tool) && {
    duration: periodName,
    ...(periodName === 'custom' && { fromDate: startDate, toDate: endDate }),
    durationCompare: comparison === 'hotels' ? '' : comparison,
  }

const sortNumbers = (columns: number[]) => columns.toSorted((a, b) => a - b)

/** Opens the export dialog for a table. At first, the columns with a heading of their own are selected. */
export async function exportTable(
  table: StatTableName,
  { showsUsers, label }: AnalyticsView,
  selection: AnalyticsFilter,
) {
  const { tool, hotels, comparison } = selection
  const isSingleHotel = !isCluster(hotels) && comparison !== 'hotels'
  const byPerson = showsUsers || (isSingleHotel && useUsersShown(table).value)
  const settings = tableSettings(selection)
  const { startDate, endDate, startDateCompare } = settings
  const columns = columnsOf(table, { ...settings, labels: await loadLabels(table, settings) }).filter(
    column => startDateCompare || column.isComparable !== 'combined',
  )
  const headings = headingsOf(columns, lang)
  const hotelNames = [hotels, ...(comparison === 'hotels' ? [selection.compared!.hotels] : [])]
    .map(({ name }) => name)
    .join(' – ')
  const offer: ReportOffer<{ reportColumns: number[] }> = {
    headline: lang.t('Export figures', 'statistic'),
    formats: ['pdf', 'xlsx', 'csv'],
    print: { kind: 'figures', pageHeaderText: hotelNames },
    staysOpen: true,
    chosen: { reportColumns: columns.filter(({ headerText }) => headerText).map(({ uniqueId }) => uniqueId) },
    fields: () => [
      {
        name: 'reportColumns',
        type: 'choices',
        label: lang.t('Report Columns', 'analytics'),
        required: lang.t('Please choose at least one column', 'asset'),
        options: columns.map(({ uniqueId }, at) => ({ value: uniqueId, label: headingText(headings[at]!) })),
      },
    ],
    schedule:
      canBeScheduled(table) && canSchedule(tool)
        ? ({ reportColumns }, format) => ({
            reportName: [tool.name, label, hotelNames].join(' – '),
            reportType: tableReportType(tool.key, table, format === 'pdf'),
            meta: {
              filters: {
                exportParams: { ...settings, byPerson },
                reportColumns: sortNumbers(reportColumns),
                ...scheduledFilters(selection, settings),
              },
            },
          })
        : undefined,
    request({ reportColumns }, format) {
      const body: TableExportRequest = {
        reportParams: { ...settings, table, byPerson },
        reportColumns: sortNumbers(reportColumns),
      }
      return {
        path: format === 'pdf' ? 'analytics/export/pdf' : 'analytics/export/data',
        // The tables of active users and devices have no period, so their file name has no dates.
        name: hasPeriod(tool) ? `${tool.name} ${startDate} – ${endDate}` : [...new Set([tool.name, label])].join(' – '),
        body,
      }
    },
  }
  return reportModal.open(offer)
}
