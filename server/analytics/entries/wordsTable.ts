import type { ManualExportRequest } from '../../../api/analytics/entryCharts.ts'
import type { FastifyInstance } from 'fastify'
import { id, record, text, textOrNull } from '../../core/requests/schemas.ts'
import { tableRoute } from '../../entries/reports/reportRoutes.ts'
import { tableOf, type TableReport } from '../../entries/reports/report.ts'
import { askedEntries, daysInTexts, spanOfTexts } from './asked.ts'
import { familyOf } from './families.ts'
import { byLocation, byTree, countFiled } from './filing.ts'

/** What people typed where no place or type of the tree fitted: administrators see what is missing there. */
const wordsTable = (name: string): TableReport<ManualExportRequest> => ({
  type: name,
  caption: ({ t }) => t('Entries typed by hand', 'statistic'),
  group: 'task',
  accessedType: 'tasks',
  asked: record(
    { quorlID: id, type: text(100, 1), itemType: text(60, 1) },
    { ...daysInTexts, treeKey: textOrNull(100) },
  ),
  table(reader, { quorlID, type, itemType, treeKey, ...days }) {
    const { db } = reader.server
    const { t } = reader.texts
    const asked = askedEntries(reader, Number(quorlID), itemType, spanOfTexts(days))
    const isByLocation = type.toLowerCase() === 'location'
    const filing = isByLocation ? byLocation : byTree(familyOf(db, itemType, Number(quorlID))!, treeKey)
    return tableOf(
      [
        { label: isByLocation ? t('Location', 'tasks') : t('Type', 'tasks'), width: 40, cell: ({ name }) => name },
        { label: t('Count', 'statistic'), width: 12, cell: ({ count }) => count },
      ],
      [countFiled(db, asked, filing, 'words')],
    )
  },
})

export function wordsExports(app: FastifyInstance) {
  for (const name of ['manualTypesExport', 'manualTreesExport']) tableRoute(app, `/tmExport/${name}`, wordsTable(name))
}
