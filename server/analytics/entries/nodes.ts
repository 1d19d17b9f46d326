import type { NodeCountAnswer, NodeCountRequest } from '../../../api/analytics/entryCharts.ts'
import type { FastifyInstance } from 'fastify'
import { readBranches } from '../../core/org/trees.ts'
import { optionalIdSchema, objectSchema, stringSchema, nullableStringSchema } from '../../core/requests/schemas.ts'
import { rootNodeID } from '../../tasks/categories.ts'
import { entriesByDates, dateProperties, requestedHotel } from './requireEntries.ts'
import { familyOf } from './families.ts'
import { byLocation, byTree, countGroups } from './grouping.ts'

/** Routes that count entries by location and by type. Entries with free text are counted by separate routes. */
export function countByNodeRoutes(app: FastifyInstance) {
  const possible = { quorlID: optionalIdSchema, ...dateProperties, treeKey: nullableStringSchema(100) }
  const schema = { body: objectSchema<NodeCountRequest & { type: string }>({ type: stringSchema(60, 1) }, possible) }
  const route = (path: string, what: 'nodes' | 'words', isByLocation: boolean) =>
    app.post(`/tmStatistic/${path}`, { schema }, async (request): Promise<NodeCountAnswer> => {
      const { type, treeKey } = request.body
      const selection = entriesByDates(request, request.body)
      const family = familyOf(app.db, type, requestedHotel(request, request.body))!
      const filing = isByLocation ? byLocation : byTree(family, treeKey)
      const name = isByLocation ? 'Ort' : 'Typ'
      const rows = countGroups(app.db, selection, filing, what)
      const root = what === 'nodes' && rootNodeID(app.db, filing.tree, selection.quorlIDs[0]!)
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
