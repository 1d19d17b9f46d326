import type { Answer, Id } from '../../api/common.ts'
import type { FastifyInstance } from 'fastify'
import { sessionOf } from '../core/access.ts'
import { Refusal } from '../core/refusal.ts'
import { id, record } from '../core/schemas.ts'
import { unixNow } from '../core/time.ts'
import { languages } from '../gettext.ts'

const language = { enum: ['', ...Object.values(languages).map(known => known.ID)] }

export function settings(app: FastifyInstance) {
  app.post<{ Body: { userID: Id; language: string } }>(
    '/user/changeUserSettings',
    { schema: { body: record({ userID: id, language }) } },
    (request): Answer => {
      const { userID } = sessionOf(request)
      if (Number(request.body.userID) !== userID) throw new Refusal(403, 'Only your own settings')
      app.db.run(
        'UPDATE users SET language = ?, lastChange = ? WHERE ID = ?',
        request.body.language || null,
        unixNow(),
        userID,
      )
      return { success: true }
    },
  )
}
