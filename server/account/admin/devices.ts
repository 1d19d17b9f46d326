import type { Answer, Id } from '../../../api/common.ts'
import type { FastifyInstance } from 'fastify'
import { visibleQuorls } from '../../core/org/directory.ts'
import { sessionOf } from '../../core/org/access.ts'
import { HttpError } from '../../core/httpError.ts'
import { idSchema, objectSchema, stringSchema } from '../../core/requests/schemas.ts'
import { unixNow } from '../../core/time/time.ts'

export function deviceApprovalRoutes(app: FastifyInstance) {
  const { db } = app

  app.post(
    '/admin/requestDeviceApproval',
    {
      config: { staysOpen: true },
      schema: {
        body: objectSchema<{ quorlID: Id; deviceID: string }>({ quorlID: idSchema, deviceID: stringSchema(200, 1) }),
      },
    },
    (request): Answer => {
      const session = sessionOf(request)
      const { quorlID, deviceID } = request.body
      if (deviceID !== session.deviceID) throw new HttpError(403, 'You don’t have permission to do this.')
      if (!visibleQuorls(db, session).locked[quorlID]) throw new HttpError(403, 'This hotel is not locked for you')
      // Repeating the request changes nothing, not even if the administrator has already rejected the device.
      db.run(
        `INSERT OR IGNORE INTO devices (quorlID, deviceID, state, userID, requestTime) VALUES (?, ?, 'requested', ?, ?)`,
        Number(quorlID),
        deviceID,
        session.userID,
        unixNow(),
      )
      return { success: true }
    },
  )
}
