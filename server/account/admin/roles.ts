import type { Answer, Id } from '../../../api/common.ts'
import type { FastifyInstance } from 'fastify'
import { invalidateUser } from '../../core/org/directory.ts'
import { isAdmin, modulesByLock } from '../../core/org/rights.ts'
import { sessionOf } from '../../core/org/access.ts'
import { HttpError } from '../../core/httpError.ts'
import { idSchema, objectSchema, stringSchema } from '../../core/requests/schemas.ts'
import { setExternal, setInternal } from '../profile/memberships.ts'

const changeRole = objectSchema<{ userID: Id; role: string; externalOptions: string[] | null }>({
  userID: idSchema,
  role: stringSchema(50),
  externalOptions: { type: 'array', items: { enum: Object.keys(modulesByLock) }, uniqueItems: true, nullable: true },
})

export function roleRoutes(app: FastifyInstance) {
  const { db } = app

  app.post('/admin/changeRole', { schema: { body: changeRole } }, (request): Answer => {
    const { role, externalOptions } = request.body
    const userID = Number(request.body.userID)
    const person = db.get<{ homequorlID: number }>('SELECT homequorlID FROM users WHERE ID = ?', userID)
    // The same error for an unknown user, so that it doesn't reveal who exists.
    if (!person || !isAdmin(db, sessionOf(request).userID, person.homequorlID)) {
      throw new HttpError(403, 'Only administrators of the person’s own hotel can change their role')
    }
    db.transaction(() => {
      if (role === 'external') setExternal(db, userID, person.homequorlID, externalOptions ?? [])
      else setInternal(db, userID, person.homequorlID)
      db.run('UPDATE users SET role = ? WHERE ID = ?', role, userID)
      invalidateUser(app, userID)
    })
    return { success: true }
  })
}
