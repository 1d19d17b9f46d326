import type { NodeCountAnswer, NodeCountRequest } from '../../../api/analytics/entryCharts.ts'
import type { FastifyInstance } from 'fastify'
import { readBranches } from '../../core/house/trees.ts'
import { idOrNothing, record, text, textOrNull } from '../../core/requests/schemas.ts'
import { rootOf } from '../../tasks/categories.ts'
import { askedInTexts, daysInTexts, hotelOf } from './asked.ts'
import { familyOf } from './families.ts'
import { byLocation, byTree, countFiled } from './filing.ts'

/** How many entries there were in each place and of each type. What was typed by hand is told apart. */
export function nodes(app: FastifyInstance) {
  const possible = { quorlID: idOrNothing, ...daysInTexts, treeKey: textOrNull(100) }
  const schema = { body: record<NodeCountRequest & { type: string }>({ type: text(60, 1) }, possible) }
  const route = (path: string, what: 'nodes' | 'words', isByLocation: boolean) =>
    app.post(`/tmStatistic/${path}`, { schema }, async (request): Promise<NodeCountAnswer> => {
      const { type, treeKey } = request.body
      const asked = askedInTexts(request, request.body)
      const family = familyOf(app.db, type, hotelOf(request, request.body))!
      const filing = isByLocation ? byLocation : byTree(family, treeKey)
      const name = isByLocation ? 'Ort' : 'Typ'
      const rows = countFiled(app.db, asked, filing, what)
      const root = what === 'nodes' && rootOf(app.db, filing.tree, asked.quorlIDs[0]!)
      return {
        success: true,
        res: rows.map(row => ({ ID: row.ID ?? '', Anzahl: row.count, [name]: row.name ?? '' })),
        ...(root && {
          tree: readBranches(
            app.db,
            root,
            rows.flatMap(({ ID }) => ID ?? []),
          ),
        }),
      }
    })
  route('locationCountExport', 'nodes', true)
  route('typeCountExport', 'nodes', false)
  route('treeCountExport', 'nodes', false)
  route('manualLocationsExport', 'words', true)
  route('manualTypesExport', 'words', false)
  route('manualTreesExport', 'words', false)
}
