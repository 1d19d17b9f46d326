import type { Answer, Id } from '../../../api/common.ts'
import type { FastifyInstance } from 'fastify'
import { endSessionsOf } from '../../core/accounts/sessions.ts'
import type { Database } from '../../core/data/database.ts'
import { personChanged } from '../../core/house/directory.ts'
import { isAdmin } from '../../core/house/rights.ts'
import { requireQuorl, sessionOf } from '../../core/house/access.ts'
import { Refusal } from '../../core/refusal.ts'
import { id, record } from '../../core/requests/schemas.ts'
import { day } from '../../core/time/time.ts'
import { isThereFromNow } from '../profile/absencePlan.ts'
import { isMember, ranksBelow } from '../profile/editing.ts'
import { moveHome } from '../profile/places.ts'

const leaveHome = (db: Database, userID: number, quorlID: number) =>
  db.run(
    `UPDATE memberships SET homeUntil = unixepoch()
     WHERE userID = ?1 AND quorlID = ?2 AND quorlID = (SELECT homequorlID FROM users WHERE ID = ?1)`,
    userID,
    quorlID,
  )

/**
 * Somebody may have tapped the wrong name: taken on again soon, she is at home where she was. Later she stays at home where
 * she is: a hotel that she left long ago has no say in her password any more.
 */
const comeHome = (db: Database, userID: number, quorlID: number) =>
  db.run(
    `UPDATE users SET homequorlID = ?2 WHERE ID = ?1 AND EXISTS (
       SELECT 1 FROM memberships WHERE userID = ?1 AND quorlID = ?2 AND homeUntil > unixepoch() - ?3)`,
    userID,
    quorlID,
    30 * day,
  )

/** Who has left is shut out. What she wrote stays under her name, and she may come back. */
export function leaving(app: FastifyInstance) {
  const { db } = app

  app.post(
    '/admin/setHasLeft',
    {
      schema: {
        body: record<{ userID: Id; quorlID: Id; hasLeft: boolean }>({
          userID: id,
          quorlID: id,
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
      // Nobody shuts out herself.
      if (!mayDecide || userID === ownID || !isMember(db, userID, quorlID)) {
        throw new Refusal(403, 'You are not allowed to do this.')
      }
      db.transaction(() => {
        db.run(
          'UPDATE memberships SET isActivated = ? WHERE userID = ? AND quorlID = ?',
          hasLeft ? '0' : '1',
          userID,
          quorlID,
        )
        if (hasLeft) leaveHome(db, userID, quorlID)
        else comeHome(db, userID, quorlID)
        moveHome(db, userID)
        if (hasLeft) endSessionsOf(db, userID)
        else isThereFromNow(db, userID, quorlID)
        personChanged(app, userID)
      })
      return { success: true }
    },
  )
}
