import type { Answer, Id } from '../../../api/common.ts'
import type { FastifyInstance } from 'fastify'
import { invalidateUser } from '../../core/org/directory.ts'
import { isMainAdmin } from '../../core/org/rights.ts'
import { requireQuorl, sessionOf } from '../../core/org/access.ts'
import { HttpError } from '../../core/httpError.ts'
import { idSchema, objectSchema } from '../../core/requests/schemas.ts'
import { isMember } from '../profile/profileRights.ts'

export function administratorRoutes(app: FastifyInstance) {
  const { db } = app

  app.post(
    '/admin/setAdministrator',
    {
      schema: {
        body: objectSchema<{ userID: Id; quorlID: Id; isAdmin: boolean }>({
          userID: idSchema,
          quorlID: idSchema,
          isAdmin: { type: 'boolean' },
        }),
      },
    },
    (request): Answer => {
      const ownID = sessionOf(request).userID
      const userID = Number(request.body.userID)
      const quorlID = requireQuorl(request, request.body.quorlID)
      // Administrators can't remove themselves, so that each hotel keeps one.
      if (userID === ownID || !isMainAdmin(db, ownID, quorlID) || !isMember(db, userID, quorlID)) {
        throw new HttpError(403, 'You don’t have permission to do this.')
      }
      db.transaction(() => {
        // Administrators are in both groups. In only one of them they couldn't reset the passwords of the others.
        const groups = "SELECT ID FROM groups WHERE quorlID = ?2 AND isPublic = 0 AND name IN ('Admin', 'MainAdmin')"
        db.run(
          request.body.isAdmin
            ? `INSERT OR IGNORE INTO groupMembers (userID, groupID) SELECT ?1, ID FROM (${groups})`
            : `DELETE FROM groupMembers WHERE userID = ?1 AND groupID IN (${groups})`,
          userID,
          quorlID,
        )
        invalidateUser(app, userID)
      })
      return { success: true }
    },
  )
}
