import type { OtherEmailSettingsRequest } from '../../api/account/account.ts'
import type { Answer, Id } from '../../api/common.ts'
import { isEmailAddress } from '../../api/account/emailAddress.ts'
import type { FastifyInstance } from 'fastify'
import type { EmailOptions } from '../core/accounts/userOptions.ts'
import { invalidateUser } from '../core/org/directory.ts'
import { notificationKinds } from '../core/org/notificationKinds.ts'
import { quorlOptions } from '../core/org/people.ts'
import { sessionOf } from '../core/org/access.ts'
import { HttpError } from '../core/httpError.ts'
import { idSchema, objectSchema, stringSchema, timeSchema } from '../core/requests/schemas.ts'
import { switchType } from './pushService.ts'
import { changeAccount } from './previousEmail.ts'
import { readEmailOptions, saveEmailOptions } from './emailOptions.ts'
import { saveFields } from './profile/profileFields.ts'

const flag = { type: 'boolean' }

export function emailSettingRoutes(app: FastifyInstance) {
  const { db } = app

  app.post(
    '/user/changeEmail',
    {
      config: { staysOpen: true },
      schema: { body: objectSchema<{ userID: Id; email: string }>({ userID: idSchema, email: stringSchema(200) }) },
    },
    async (request): Promise<Answer> => {
      const session = sessionOf(request)
      const { userID, email } = request.body
      if (Number(userID) !== session.userID) throw new HttpError(403, 'You don’t have permission to do this.')
      if (quorlOptions(db, session.homequorlID).userProfileRestrictions?.lockedProfileFields?.email) {
        throw new HttpError(403, 'Your hotel manages its staff’s e-mail addresses')
      }
      if (!isEmailAddress(email)) throw new HttpError(400, 'Please enter a valid e-mail address')
      await changeAccount(app, session.userID, { isTrusted: false }, () => {
        if (saveFields(db, session.userID, { email }, [])) invalidateUser(app, session.userID)
      })
      return { success: true }
    },
  )

  app.post(
    '/user/setSingleEmailSetting',
    {
      config: { staysOpen: true },
      schema: { body: objectSchema<{ key: string; active: boolean }>({ key: stringSchema(50), active: flag }) },
    },
    (request): Answer => {
      const { userID } = sessionOf(request)
      const { key, active } = request.body
      const isKnown = notificationKinds(db, userID).some(kind => kind.type === key)
      if (!isKnown) throw new HttpError(400, 'This no longer exists.')
      const { off: disabledTypes } = readEmailOptions(db, userID)
      saveEmailOptions(db, userID, { off: switchType(disabledTypes, key, active) })
      return { success: true }
    },
  )

  app.post(
    '/user/setOtherEmailSettings',
    {
      config: { staysOpen: true },
      schema: {
        body: objectSchema<OtherEmailSettingsRequest>(
          { sendNoHTML: flag, sendDailySummary: flag, dailySummaryTime: timeSchema },
          { subscribeNewsletter: flag },
        ),
      },
    },
    (request): Answer => {
      const { subscribeNewsletter, sendNoHTML, sendDailySummary, dailySummaryTime } = request.body
      const changes: EmailOptions = {
        htmlFormat: !sendNoHTML,
        dailySummary: { active: sendDailySummary, time: dailySummaryTime },
      }
      if (subscribeNewsletter !== undefined) changes.newsletter = subscribeNewsletter
      saveEmailOptions(db, sessionOf(request).userID, changes)
      return { success: true }
    },
  )
}
