import { currentGlobals } from '@/core/house/quorlGlobals.ts'
import { quorls } from '@/core/house/quorls.ts'
import { rights } from '@/core/house/rights.ts'
import { reportModal } from '@/entries/reports/reportModal.ts'
import type { ReportOffer } from '@/entries/reports/reportOffer.ts'
import { lang } from '@/i18n/lang.ts'
import { columnsOf } from '@api/analytics/catalogue.ts'
import type { StatTableName } from '@api/analytics/columns.ts'
import type { FigureExportRequest } from '@api/analytics/export.ts'
import { headingsOf, headingText } from '@api/analytics/headings.ts'
import { rightToReport } from '@api/analytics/openTools.ts'
import { figureReportType, isReported } from '@api/analytics/reportTypes.ts'
import type { Choice } from '../choice/choice.ts'
import type { TableSettings } from '@api/analytics/tableSettings.ts'
import { hasDays, type FigureTool } from '../choice/figureTools.ts'
import { isCluster } from '../choice/hotelGroups.ts'
import { arePeopleShown } from '../keptHere.ts'
import type { FigureView } from '../views.ts'
import { tableSettings } from '../viewSettings.ts'
import { labelsOf } from './askedTable.ts'

function mayReport({ key }: FigureTool): boolean {
  const { module, action } = rightToReport(key, quorls.getTmToolByKey(key))
  return rights.hasAccess(currentGlobals.value?.ID ?? '', module, action)
}

/** The days by their names: those of each report are counted from its own. */
const daysToCome = ({ tool, periodName, comparison }: Choice, { startDate, endDate }: TableSettings) =>
  hasDays(tool) && {
    duration: periodName,
    ...(periodName === 'custom' && { fromDate: startDate, toDate: endDate }),
    durationCompare: comparison === 'hotels' ? '' : comparison,
  }

const inOrder = (columns: number[]) => columns.toSorted((a, b) => a - b)

/** Offers a table of figures as a file, with the columns that one chooses: at first those with a name of their own. */
export async function exportTable(table: StatTableName, { isOfPeople, label }: FigureView, choice: Choice) {
  const { tool, hotels, comparison } = choice
  const isOfHotel = !isCluster(hotels) && comparison !== 'hotels'
  const byPerson = isOfPeople || (isOfHotel && arePeopleShown(table).value)
  const settings = tableSettings(choice)
  const { startDate, endDate, startDateCompare } = settings
  const columns = columnsOf(table, { ...settings, labels: await labelsOf(table, settings) }).filter(
    column => startDateCompare || column.isComparable !== 'combined',
  )
  const headings = headingsOf(columns, lang)
  const place = [hotels, ...(comparison === 'hotels' ? [choice.compared!.hotels] : [])]
    .map(({ name }) => name)
    .join(' – ')
  const offer: ReportOffer<{ reportColumns: number[] }> = {
    headline: lang.t('Export figures', 'statistic'),
    formats: ['pdf', 'xlsx', 'csv'],
    print: { kind: 'figures', place },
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
      isReported(table) && mayReport(tool)
        ? ({ reportColumns }, format) => ({
            reportName: [tool.name, label, place].join(' – '),
            reportType: figureReportType(tool.key, table, format === 'pdf'),
            meta: {
              filters: {
                exportParams: { ...settings, byPerson },
                reportColumns: inOrder(reportColumns),
                ...daysToCome(choice, settings),
              },
            },
          })
        : undefined,
    request({ reportColumns }, format) {
      const body: FigureExportRequest = {
        reportParams: { ...settings, table, byPerson },
        reportColumns: inOrder(reportColumns),
      }
      return {
        path: format === 'pdf' ? 'analytics/export/pdf' : 'analytics/export/data',
        // Who works here is told as of now.
        name: hasDays(tool) ? `${tool.name} ${startDate} – ${endDate}` : [...new Set([tool.name, label])].join(' – '),
        body,
      }
    },
  }
  return reportModal.open(offer)
}
