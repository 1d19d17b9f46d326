import type { Answer, Id } from '../../../api/common.ts'
import type { FastifyInstance } from 'fastify'
import { endSessionsOf } from '../../core/accounts/sessions.ts'
import { personChanged } from '../../core/house/directory.ts'
import { isAdmin } from '../../core/house/rights.ts'
import { requireQuorl, sessionOf } from '../../core/house/access.ts'
import { Refusal } from '../../core/refusal.ts'
import { id, record } from '../../core/requests/schemas.ts'
import { isThereFromNow } from '../profile/absencePlan.ts'
import { isMember, ranksBelow } from '../profile/editing.ts'
import { moveHome } from '../profile/places.ts'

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
        // Somebody may have tapped the wrong name: taken on again, she is at home where she was.
        if (hasLeft) db.run('UPDATE users SET formerHomeID = ?2 WHERE ID = ?1 AND homequorlID = ?2', userID, quorlID)
        else db.run('UPDATE users SET homequorlID = ?2 WHERE ID = ?1 AND formerHomeID = ?2', userID, quorlID)
        moveHome(db, userID)
        if (hasLeft) endSessionsOf(db, userID)
        else isThereFromNow(db, userID, quorlID)
        personChanged(app, userID)
      })
      return { success: true }
    },
  )
}
