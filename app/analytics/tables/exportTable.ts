/*
 * Opens the export dialog for a table and builds what its choices send. The selection first
 * becomes request settings, then the columns are loaded with them, and both feed the one offer
 * that is handed to the modal. From there the chosen column IDs go either into the request for a
 * file or into the definition of a scheduled report, and both use the same settings and the same
 * `byPerson`.
 */
import { currentGlobals } from '@/core/org/quorlGlobals.ts'
import { quorls } from '@/core/org/quorls.ts'
import { rights } from '@/core/org/rights.ts'
import { reportModal } from '@/entries/reports/reportModal.ts'
import type { ReportRequest } from '@/entries/reports/report.ts'
import type { ReportOffer } from '@/entries/reports/reportOffer.ts'
import { lang } from '@/i18n/lang.ts'
import { columnsOf } from '@api/analytics/tableColumns.ts'
import type { StatColumn, StatTableName } from '@api/analytics/columns.ts'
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

/**
 * The right depends on the tool, but it is checked in the user's current hotel, even if the
 * selection shows other hotels.
 */
function canSchedule({ key }: MetricsTool): boolean {
  const { module, action } = rightToReport(key, quorls.getTmToolByKey(key))
  return rights.hasAccess(currentGlobals.value?.ID ?? '', module, action)
}

/**
 * Returns the filters of a scheduled report. They contain the name of the period, which is relative to the date of each
 * report.
 */
function scheduledFilters({ tool, periodName, comparison }: AnalyticsFilter, { startDate, endDate }: TableSettings) {
  if (!hasPeriod(tool)) return {}
  // A comparison of hotels isn't a period, so it is left empty here. Its two groups of hotels are
  // already part of the settings in `exportParams`.
  const filters = { duration: periodName, durationCompare: comparison === 'hotels' ? '' : comparison }
  // The name "custom" alone doesn't tell which days are meant, so the dates go along with it.
  return periodName === 'custom' ? { ...filters, fromDate: startDate, toDate: endDate } : filters
}

/**
 * Compares as numbers, since the default order is that of texts and would put 10 before 9. The
 * result is a copy, so the dialog's own selection keeps its order.
 */
const sortNumbers = (columns: number[]) => columns.toSorted((a, b) => a - b)

/** What the user selects in the dialog: the IDs of the columns. */
interface ExportOptions {
  reportColumns: number[]
}

/** Opens the export dialog for a table. At first, the columns with a heading of their own are selected. */
export async function exportTable(table: StatTableName, view: AnalyticsView, selection: AnalyticsFilter) {
  const { tool, hotels, comparison, compared } = selection
  const isSingleHotel = !isCluster(hotels) && comparison !== 'hotels'
  // This has to be read before the first `await`: the state is looked up by the history entry that
  // is current at the time of the call.
  const byPerson = view.showsUsers || (isSingleHotel && useUsersShown(table).value)
  const settings = tableSettings(selection)
  const columns = await loadColumns(table, settings)
  const headings = headingsOf(columns, lang)
  const hotelNames = comparison === 'hotels' ? `${hotels.name} – ${compared!.hotels.name}` : hotels.name

  // The filters don't contain the name of the table, so it only enters through `reportType`. The
  // request for a file sends it as `table` instead.
  const scheduledReport = ({ reportColumns }: ExportOptions, reportType: string): ReportRequest => ({
    reportName: [tool.name, view.label, hotelNames].join(' – '),
    reportType,
    meta: {
      filters: {
        exportParams: { ...settings, byPerson },
        reportColumns: sortNumbers(reportColumns),
        ...scheduledFilters(selection, settings),
      },
    },
  })
  const offer: ReportOffer<ExportOptions> = {
    headline: lang.t('Export figures', 'statistic'),
    formats: ['pdf', 'xlsx', 'csv'],
    print: { kind: 'figures', pageHeaderText: hotelNames },
    staysOpen: true,
    chosen: { reportColumns: columns.filter(({ headerText }) => headerText).map(({ uniqueId }) => uniqueId) },
    // Columns without a heading of their own are offered too, just not selected at first. Headings
    // are matched by position, so `columns` must keep its order and length after `headings` is
    // made.
    fields: () => [
      {
        name: 'reportColumns',
        type: 'choices',
        label: lang.t('Report Columns', 'analytics'),
        required: lang.t('Please choose at least one column', 'asset'),
        options: columns.map(({ uniqueId }, index) => ({ value: uniqueId, label: headingText(headings[index]!) })),
      },
    ],
    schedule:
      canBeScheduled(table) && canSchedule(tool)
        ? (options, format) => scheduledReport(options, tableReportType(tool.key, table, format === 'pdf'))
        : undefined,
    request: ({ reportColumns }, format) => ({
      path: format === 'pdf' ? 'analytics/export/pdf' : 'analytics/export/data',
      name: fileName(tool, view, settings),
      body: {
        reportParams: { ...settings, table, byPerson },
        reportColumns: sortNumbers(reportColumns),
      } satisfies TableExportRequest,
    }),
  }
  return reportModal.open(offer)
}

/** Returns the columns that can be exported. Without a comparison, those that combine both periods are left out. */
async function loadColumns(table: StatTableName, settings: TableSettings): Promise<StatColumn[]> {
  // The labels come first because the columns are derived from them. They are undefined for tables
  // without a column for each label.
  const labels = await loadLabels(table, settings)
  const columns = columnsOf(table, { ...settings, labels })
  // The settings have no `startDateCompare` when hotels are compared either, so the combined
  // columns are dropped in that case too.
  return settings.startDateCompare ? columns : columns.filter(({ isComparable }) => isComparable !== 'combined')
}

/** Returns the name of the file. The tables of active users and devices have no period, so their name has no dates. */
function fileName(tool: MetricsTool, { label }: AnalyticsView, { startDate, endDate }: TableSettings): string {
  if (hasPeriod(tool)) return `${tool.name} ${startDate} – ${endDate}`
  // If the tool and the tab are both called "Devices", the name is "Devices" rather than "Devices
  // – Devices".
  return tool.name === label ? label : `${tool.name} – ${label}`
}
