import type { ConnectForProfile } from '../../../api/account/account.ts'
import type { FastifyInstance } from 'fastify'
import { isAdmin } from '../../core/org/rights.ts'
import { requireCurrentQuorl, sessionOf } from '../../core/org/access.ts'
import { HttpError } from '../../core/httpError.ts'
import { connectedGroups } from '../profile/memberships.ts'

export function connectionRoutes(app: FastifyInstance) {
  const { db } = app

  app.get('/admin/getConnectForProfile.json', (request): ConnectForProfile => {
    const quorlID = requireCurrentQuorl(request)
    const { userID } = sessionOf(request)
    if (!isAdmin(db, userID, quorlID)) throw new HttpError(403, 'You don’t have permission to do this.')
    const connectClearances: ConnectForProfile['connectClearances'] = {}
    const groupsByQuorl: ConnectForProfile['groupsByQuorl'] = {}
    for (const { isOpen, meta, ...group } of connectedGroups(db, userID, quorlID)) {
      ;(connectClearances[group.quorlID] ??= {})[group.ID] = isOpen ? 1 : '0'
      ;(groupsByQuorl[group.quorlID] ??= {})[group.ID] = { ...group, meta: JSON.parse(meta) }
    }
    return { success: true, connectClearances, groupsByQuorl }
  })
}
