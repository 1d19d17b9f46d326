import type { NodeCountAnswer, NodeCountRequest } from '../../../api/analytics/entryCharts.ts'
import type { FastifyInstance } from 'fastify'
import { readBranches } from '../../core/org/trees.ts'
import { optionalIdSchema, objectSchema, stringSchema, nullableStringSchema } from '../../core/requests/schemas.ts'
import { rootNodeID } from '../../tasks/categories.ts'
import { entriesByDates, dateProperties, requestedHotel } from './requireEntries.ts'
import { familyOf } from './families.ts'
import { byLocation, byTree, countGroups } from './grouping.ts'

interface CountOptions {
  /** Whether to count the selected nodes, or the free texts that users entered instead. */
  what: 'nodes' | 'words'
  isByLocation?: boolean
}

/** Routes that count entries by location and by type. Entries with free text are counted by separate routes. */
export function countByNodeRoutes(app: FastifyInstance) {
  const { db } = app
  const schema = {
    body: objectSchema<NodeCountRequest & { type: string }>(
      { type: stringSchema(60, 1) },
      { quorlID: optionalIdSchema, ...dateProperties, treeKey: nullableStringSchema(100) },
    ),
  }

  function addRoute(path: string, { what, isByLocation = false }: CountOptions) {
    app.post(`/tmStatistic/${path}`, { schema }, async (request): Promise<NodeCountAnswer> => {
      const { type, treeKey } = request.body
      const selection = entriesByDates(request, request.body)
      const family = familyOf(db, type, requestedHotel(request, request.body))!
      const grouping = isByLocation ? byLocation : byTree(family, treeKey)
      const groups = countGroups(db, selection, grouping, what)
      // The fields of the response have German names.
      const nameField = isByLocation ? 'Ort' : 'Typ'
      const res = groups.map(({ ID, name, count }) => ({ ID: ID ?? '', Anzahl: count, [nameField]: name ?? '' }))
      if (what === 'words') return { success: true, res }

      const rootID = rootNodeID(db, grouping.tree, selection.quorlIDs[0]!)
      if (!rootID) return { success: true, res }
      const nodeIDs = groups.flatMap(({ ID }) => ID ?? [])
      return { success: true, res, tree: readBranches(db, rootID, nodeIDs) }
    })
  }

  addRoute('locationCountExport', { what: 'nodes', isByLocation: true })
  addRoute('typeCountExport', { what: 'nodes' })
  addRoute('treeCountExport', { what: 'nodes' })
  addRoute('manualLocationsExport', { what: 'words', isByLocation: true })
  addRoute('manualTypesExport', { what: 'words' })
  addRoute('manualTreesExport', { what: 'words' })
}
