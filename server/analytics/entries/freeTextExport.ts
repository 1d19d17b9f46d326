import type { ManualExportRequest } from '../../../api/analytics/entryCharts.ts'
import type { FastifyInstance } from 'fastify'
import { idSchema, objectSchema, stringSchema, nullableStringSchema } from '../../core/requests/schemas.ts'
import { tableRoute } from '../../entries/reports/reportRoutes.ts'
import { tableOf, type TableReport } from '../../entries/reports/report.ts'
import { requireEntries, dateProperties, rangeOfDates } from './requireEntries.ts'
import { familyOf } from './families.ts'
import { byLocation, byTree, countGroups } from './grouping.ts'

/**
 * A report with the free texts that users entered because no location or type fitted. It shows administrators what is
 * missing in the trees.
 */
const wordsTable = (name: string): TableReport<ManualExportRequest> => ({
  type: name,
  caption: ({ t }) => t('Entries typed by hand', 'statistic'),
  group: 'task',
  rightModule: 'tasks',
  parameterSchema: objectSchema(
    { quorlID: idSchema, type: stringSchema(100, 1), itemType: stringSchema(60, 1) },
    { ...dateProperties, treeKey: nullableStringSchema(100) },
  ),
  table(reader, { quorlID, type, itemType, treeKey, ...days }) {
    const { db } = reader.server
    const { t } = reader.texts
    const selection = requireEntries(reader, Number(quorlID), itemType, rangeOfDates(days))
    const isByLocation = type.toLowerCase() === 'location'
    const family = familyOf(db, itemType, Number(quorlID))!
    const grouping = isByLocation ? byLocation : byTree(family, treeKey)
    const groups = countGroups(db, selection, grouping, 'words')
    return tableOf(
      [
        { label: isByLocation ? t('Location', 'tasks') : t('Type', 'tasks'), width: 40, cell: ({ name }) => name },
        { label: t('Count', 'statistic'), width: 12, cell: ({ count }) => count },
      ],
      [groups],
    )
  },
})

export function freeTextExportRoutes(app: FastifyInstance) {
  for (const name of ['manualTypesExport', 'manualTreesExport']) tableRoute(app, `/tmExport/${name}`, wordsTable(name))
}
