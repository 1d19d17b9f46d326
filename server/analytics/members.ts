import type { AnalysableQuorl, AnalysableQuorls, AnalyticsTool, ForeignTool } from '../../api/analytics/statistics.ts'
import { inWordsOf } from '../../api/texts/givenNames.ts'
import type { FastifyInstance } from 'fastify'
import type { Database } from '../core/data/database.ts'
import { visibleQuorls } from '../core/house/directory.ts'
import { toolsOf } from '../core/house/tools.ts'
import { sessionOf } from '../core/house/access.ts'
import { textsFor, type Texts } from '../core/texts.ts'
import { labelsOf } from './exports/readFigures.ts'
import { openFigures } from './rights.ts'

/** What somebody who doesn't work in a hotel needs to read its figures. */
const toldOutside = (db: Database, quorlID: number, open: Set<AnalyticsTool>, texts: Texts) => ({
  tmTools: inWordsOf(texts, toolsOf(db, quorlID))
    .filter(({ key }) => open.has(key))
    .map(({ key, name, v2_tasks_type, categoryTreeKey, trees = [] }): ForeignTool => ({
      key,
      name,
      v2_tasks_type,
      categoryTreeKey,
      trees: trees.map(({ key, labelPlural }) => ({ key, labelPlural })),
    })),
  ...(open.has('housekeeping') && {
    labels: labelsOf(db, 'credits_table_1', [quorlID])?.map(({ ID, name }) => ({ ID, name })),
  }),
})

/** The hotels that somebody may compare. */
export function members(app: FastifyInstance) {
  app.get('/admin/connectedQuorls/getMembers', (request): AnalysableQuorls => {
    const open = openFigures(request)
    const quorls = app.db.all<Pick<AnalysableQuorl, 'name' | 'createTime'> & { ID: number }>(
      'SELECT ID, name, createTime FROM quorls WHERE ID IN (SELECT value FROM json_each(?)) ORDER BY ID',
      JSON.stringify([...open.keys()]),
    )
    const session = sessionOf(request)
    const own = visibleQuorls(app.db, session).open
    const texts = textsFor(app.db, session.userID)
    return {
      success: true,
      members: quorls.map(quorl => {
        const tools = open.get(quorl.ID)!
        return {
          ...quorl,
          isMember: true,
          tools: [...tools],
          ...(!own.includes(quorl.ID) && toldOutside(app.db, quorl.ID, tools, texts)),
        }
      }),
    }
  })
}
