import type { ConnectForProfile } from '../../../api/account.ts'
import type { FastifyInstance } from 'fastify'
import { quorlOf, sessionOf } from '../../core/access.ts'
import { Refusal } from '../../core/refusal.ts'
import { isAdmin } from '../../core/rights.ts'
import { connectedGroups } from '../places.ts'

export function connections(app: FastifyInstance) {
  const { db } = app

  app.get('/admin/getConnectForProfile.json', (request): ConnectForProfile => {
    const quorlID = quorlOf(request)
    if (!isAdmin(db, sessionOf(request).userID, quorlID)) throw new Refusal(403, 'Only administrators connect people')
    const connectClearances: ConnectForProfile['connectClearances'] = {}
    const groupsByQuorl: ConnectForProfile['groupsByQuorl'] = {}
    for (const { isOpen, meta, ...group } of connectedGroups(db, quorlID)) {
      ;(connectClearances[group.quorlID] ??= {})[group.ID] = isOpen ? 1 : '0'
      ;(groupsByQuorl[group.quorlID] ??= {})[group.ID] = { ...group, meta: JSON.parse(meta) }
    }
    return { success: true, connectClearances, groupsByQuorl }
  })
}
