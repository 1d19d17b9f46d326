import type { ChangePinRequest, CheckPinAnswer } from '../../../api/account/account.ts'
import type { Answer } from '../../../api/common.ts'
import type { FastifyInstance } from 'fastify'
import { isPin, setPin } from '../../core/accounts/pins.ts'
import { sessionOf } from '../../core/org/access.ts'
import { idSchema, objectSchema, stringSchema } from '../../core/requests/schemas.ts'
import { requireEditing } from '../profile/profileRights.ts'
import { isPasswordOf } from './passwords.ts'

const pinText = stringSchema(100)

export function pinRoutes(app: FastifyInstance) {
  const { db } = app

  app.post(
    '/user/checkPin',
    { config: { staysOpen: true }, schema: { body: objectSchema<{ pin: string }>({ pin: pinText }) } },
    async (request): Promise<CheckPinAnswer> => ({
      success: true,
      pinCorrect: await app.checkPin(sessionOf(request).userID, request.body.pin),
    }),
  )

  app.post(
    '/user/changePin',
    {
      config: { staysOpen: true },
      schema: {
        body: objectSchema<ChangePinRequest>({ newPin: pinText }, { userID: idSchema, pwd: stringSchema(200) }),
      },
    },
    async (request): Promise<Answer> => {
      const { newPin, pwd = '' } = request.body
      const ownID = sessionOf(request).userID
      const userID = requireEditing(request, request.body.userID ?? ownID)
      // The first-login wizard sends this request even if no PIN is required.
      if (!newPin) return { success: true }
      if (!isPin(newPin)) return { success: false, error: 'A PIN needs at least 4 digits' }

      const { needsPin, signsOn } = db.get<{ needsPin: number; signsOn: number }>(
        'SELECT needsPin, signsOn FROM users WHERE ID = ?',
        userID,
      )!
      // Users with single sign-on have no password here, and those who need a new PIN have just entered theirs.
      const needsNoPassword = userID === ownID && (needsPin || signsOn)
      if (!needsNoPassword && !(await isPasswordOf(request, userID, pwd))) {
        return { success: false, error: 'The old password is incorrect.' }
      }
      await setPin(db, userID, newPin)
      return { success: true }
    },
  )
}
