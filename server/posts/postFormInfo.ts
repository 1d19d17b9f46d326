import type { Id } from '../../api/common.ts'
import { postFormatOf, type LastContactedAnswer, type PostKind, type PostReadersAnswer } from '../../api/posts/posts.ts'
import type { FastifyInstance } from 'fastify'
import type { Database } from '../core/data/database.ts'
import { adminsOf } from '../core/org/rights.ts'
import { requireQuorl, sessionOf } from '../core/org/access.ts'
import { idSchema, objectSchema } from '../core/requests/schemas.ts'
import type { RecipientRow } from './rows.ts'

const inQuorl = { schema: { body: objectSchema<{ quorlID: Id }>({ quorlID: idSchema }) } }

const maxContacted = 6

/**
 * Returns the recipients of the user's last handovers, without deactivated users and groups that have only such
 * members.
 */
const lastContacted = (db: Database, userID: number, quorlID: number) =>
  db.all<RecipientRow>(
    `SELECT userID, groupID FROM postRecipients JOIN posts ON posts.ID = postID
     WHERE kind = 'handover' AND createrID = ?1 AND quorlID = ?2 AND isTemplate = 0 AND isReader = 0
       AND (userID IN (SELECT userID FROM memberships WHERE quorlID = ?2 AND isActivated != '0')
         OR groupID IN (SELECT groupID FROM groupMembers JOIN memberships USING (userID)
           WHERE quorlID = ?2 AND isActivated != '0'))
     GROUP BY userID, groupID ORDER BY max(postID) DESC LIMIT ${maxContacted}`,
    userID,
    quorlID,
  )

/**
 * Routes that the form of a post calls when it opens: who can always read the post, and for handovers also the user's
 * latest recipients.
 */
export function postFormRoutes(app: FastifyInstance, kind: PostKind) {
  const { db } = app
  const { path } = postFormatOf(kind)

  app.post(`/${path}/alwaysAllowedToRead`, inQuorl, (request): PostReadersAnswer => {
    const quorlID = requireQuorl(request, request.body.quorlID)
    return { success: true, notPublicRead: { user: adminsOf(db, quorlID), group: [] } }
  })
  if (kind !== 'handover') return

  app.post(`/${path}/lastContacted`, inQuorl, (request): LastContactedAnswer => {
    const quorlID = requireQuorl(request, request.body.quorlID)
    const rows = lastContacted(db, sessionOf(request).userID, quorlID)
    const userIDs = rows.map(({ userID }) => userID).filter(ID => ID !== null)
    const groupIDs = rows.map(({ groupID }) => groupID).filter(ID => ID !== null)
    return { success: true, recentRecipients: { user: userIDs, group: groupIDs } }
  })
}
