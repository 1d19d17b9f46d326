import { reportModal } from '@/entries/reports/reportModal.ts'
import type { ReportOffer } from '@/entries/reports/reportOffer.ts'
import { lang } from '@/i18n/lang.ts'
import { columnsOf } from '@api/figures/catalogue.ts'
import type { StatTableName } from '@api/figures/columns.ts'
import type { FigureExportRequest } from '@api/figures/export.ts'
import { headingsOf, headingText } from '@api/figures/headings.ts'
import type { TableSettings } from '@api/figures/tableSettings.ts'
import { figureTool } from '../choice/figureTools.ts'
import { labelsOf } from './askedTable.ts'

/** Offers a table of figures as a file, with the columns that one chooses: at first those with a name of their own. */
export async function exportTable(table: StatTableName, settings: TableSettings, byPerson?: boolean) {
  const { selectedTool, startDate, endDate, startDateCompare } = settings
  const columns = columnsOf(table, { ...settings, labels: await labelsOf(table, settings) }).filter(
    column => startDateCompare || column.isComparable !== 'combined',
  )
  const headings = headingsOf(columns, lang)
  const offer: ReportOffer<{ reportColumns: number[] }> = {
    headline: lang.t('Export figures', 'statistic'),
    formats: ['pdf', 'xlsx', 'csv'],
    print: { kind: 'figures' },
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
    request({ reportColumns }, format) {
      const body: FigureExportRequest = {
        reportParams: { ...settings, table, byPerson },
        reportColumns: reportColumns.toSorted((a, b) => a - b),
      }
      return {
        path: format === 'pdf' ? 'analytics/export/pdf' : 'analytics/export/data',
        name: `${figureTool(selectedTool).name} ${startDate} – ${endDate}`,
        body,
      }
    },
  }
  return reportModal.open(offer)
}
