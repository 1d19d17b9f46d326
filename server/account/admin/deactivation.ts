import type { Answer, Id } from '../../../api/common.ts'
import type { FastifyInstance } from 'fastify'
import { endSessionsOf } from '../../core/accounts/sessions.ts'
import type { Database } from '../../core/data/database.ts'
import { invalidateUser } from '../../core/org/directory.ts'
import { isAdmin } from '../../core/org/rights.ts'
import { requireQuorl, sessionOf } from '../../core/org/access.ts'
import { HttpError } from '../../core/httpError.ts'
import { idSchema, objectSchema } from '../../core/requests/schemas.ts'
import { secondsPerDay } from '../../core/time/time.ts'
import { joinsPlanningNow } from '../profile/absencePlan.ts'
import { isMember, ranksBelow } from '../profile/profileRights.ts'
import { moveHome } from '../profile/memberships.ts'

function deactivate(db: Database, userID: number, quorlID: number) {
  setActivated(db, userID, quorlID, '0')
  leaveHome(db, userID, quorlID)
  moveHome(db, userID)
  endSessionsOf(db, userID)
}

function activate(db: Database, userID: number, quorlID: number) {
  setActivated(db, userID, quorlID, '1')
  restoreHome(db, userID, quorlID)
  moveHome(db, userID)
  joinsPlanningNow(db, userID, quorlID)
}

const setActivated = (db: Database, userID: number, quorlID: number, isActivated: '0' | '1') =>
  db.run('UPDATE memberships SET isActivated = ? WHERE userID = ? AND quorlID = ?', isActivated, userID, quorlID)

/** Remembers until when this was the user's home hotel. */
const leaveHome = (db: Database, userID: number, quorlID: number) =>
  db.run(
    `UPDATE memberships SET homeUntil = unixepoch()
     WHERE userID = ?1 AND quorlID = ?2 AND quorlID = (SELECT homequorlID FROM users WHERE ID = ?1)`,
    userID,
    quorlID,
  )

/**
 * Restores the previous home hotel if the user was deactivated only recently, maybe by mistake. After a longer time the
 * new home hotel stays: a hotel that somebody has left long ago must not control their password.
 */
const restoreHome = (db: Database, userID: number, quorlID: number) =>
  db.run(
    `UPDATE users SET homequorlID = ?2 WHERE ID = ?1 AND EXISTS (
       SELECT 1 FROM memberships WHERE userID = ?1 AND quorlID = ?2 AND homeUntil > unixepoch() - ?3)`,
    userID,
    quorlID,
    30 * secondsPerDay,
  )

/** Route for deactivating users who have left. Their texts stay under their name, and they can be activated again. */
export function deactivationRoutes(app: FastifyInstance) {
  const { db } = app

  app.post(
    '/admin/setHasLeft',
    {
      schema: {
        body: objectSchema<{ userID: Id; quorlID: Id; hasLeft: boolean }>({
          userID: idSchema,
          quorlID: idSchema,
          hasLeft: { type: 'boolean' },
        }),
      },
    },
    (request): Answer => {
      const quorlID = requireQuorl(request, request.body.quorlID)
      const userID = Number(request.body.userID)
      const { hasLeft } = request.body
      const ownID = sessionOf(request).userID
      const mayDecide = isAdmin(db, ownID, quorlID) && !ranksBelow(db, ownID, userID, quorlID)
      // Nobody can deactivate themselves.
      if (!mayDecide || userID === ownID || !isMember(db, userID, quorlID)) {
        throw new HttpError(403, 'You don’t have permission to do this.')
      }
      db.transaction(() => {
        if (hasLeft) deactivate(db, userID, quorlID)
        else activate(db, userID, quorlID)
        invalidateUser(app, userID)
      })
      return { success: true }
    },
  )
}
