import type { AnalysableQuorl, AnalysableQuorls, AnalyticsTool, ForeignTool } from '../../api/analytics/statistics.ts'
import { translateDefaultNames } from '../../api/texts/defaultNames.ts'
import type { FastifyInstance } from 'fastify'
import type { Database } from '../core/data/database.ts'
import { visibleQuorls } from '../core/org/directory.ts'
import { toolsOf } from '../core/org/tools.ts'
import { sessionOf } from '../core/org/access.ts'
import { textsFor, type Texts } from '../core/texts.ts'
import { labelsOf } from './exports/loadTableData.ts'
import { metricAccess } from './rights.ts'

/** Returns the details that the app needs to show the metrics of a hotel of which the user isn't a member. */
function detailsForNonMembers(db: Database, quorlID: number, accessibleTools: Set<AnalyticsTool>, texts: Texts) {
  const customTools = translateDefaultNames(texts, toolsOf(db, quorlID)).filter(({ key }) => accessibleTools.has(key))
  const labels = accessibleTools.has('housekeeping') ? labelsOf(db, 'credits_table_1', [quorlID]) : undefined
  return {
    tmTools: customTools.map(({ key, name, v2_tasks_type, categoryTreeKey, trees = [] }): ForeignTool => ({
      key,
      name,
      v2_tasks_type,
      categoryTreeKey,
      trees: trees.map(tree => ({ key: tree.key, labelPlural: tree.labelPlural })),
    })),
    labels: labels?.map(({ ID, name }) => ({ ID, name })),
  }
}

/** Route that returns the hotels whose metrics the user may see. */
export function analysableHotelRoutes(app: FastifyInstance) {
  app.get('/admin/connectedQuorls/getMembers', (request): AnalysableQuorls => {
    const access = metricAccess(request)
    const quorls = app.db.all<Pick<AnalysableQuorl, 'name' | 'createTime'> & { ID: number }>(
      'SELECT ID, name, createTime FROM quorls WHERE ID IN (SELECT value FROM json_each(?)) ORDER BY ID',
      JSON.stringify([...access.keys()]),
    )
    const session = sessionOf(request)
    const memberQuorls = visibleQuorls(app.db, session).accessibleIDs
    const texts = textsFor(app.db, session.userID)
    return {
      success: true,
      members: quorls.map(quorl => {
        const tools = access.get(quorl.ID)!
        const record = { ...quorl, isMember: true, tools: [...tools] }
        if (memberQuorls.includes(quorl.ID)) return record
        return { ...record, ...detailsForNonMembers(app.db, quorl.ID, tools, texts) }
      }),
    }
  })
}
