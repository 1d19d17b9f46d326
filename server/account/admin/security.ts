import type { SecuritySettings, SecuritySettingsForUser } from '../../../api/account/account.ts'
import type { Id } from '../../../api/common.ts'
import type { FastifyInstance } from 'fastify'
import { policiesForUser, policiesOf } from '../../core/accounts/passwordPolicy.ts'
import { requireCurrentQuorl } from '../../core/org/access.ts'
import { idSchema, objectSchema } from '../../core/requests/schemas.ts'
import { requireEditing } from '../profile/profileRights.ts'

export function securityRoutes(app: FastifyInstance) {
  const { db } = app

  app.get('/admin/getSecuritySettings', (request): SecuritySettings => ({
    success: true,
    settings: { settings: policiesOf(db, requireCurrentQuorl(request)) },
  }))

  app.post(
    '/admin/getSecuritySettingsForUser',
    { config: { staysOpen: true }, schema: { body: objectSchema<{ userID: Id }>({ userID: idSchema }) } },
    (request): SecuritySettingsForUser => ({
      success: true,
      settings: policiesForUser(db, requireEditing(request, request.body.userID)),
    }),
  )
}
