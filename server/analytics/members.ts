import type { AnalysableQuorl, AnalysableQuorls } from '../../api/figures/statistics.ts'
import type { FastifyInstance } from 'fastify'
import { openFigures } from './rights.ts'

/** The hotels that somebody may compare. */
export function members(app: FastifyInstance) {
  app.get('/admin/connectedQuorls/getMembers', (request): AnalysableQuorls => {
    const open = openFigures(request)
    const quorls = app.db.all<Pick<AnalysableQuorl, 'name' | 'createTime'> & { ID: number }>(
      'SELECT ID, name, createTime FROM quorls WHERE ID IN (SELECT value FROM json_each(?)) ORDER BY ID',
      JSON.stringify([...open.keys()]),
    )
    return {
      success: true,
      members: quorls.map(quorl => ({ ...quorl, isMember: true, tools: [...open.get(quorl.ID)!] })),
    }
  })
}
