import type { OtherEmailSettingsRequest } from '../../api/account/account.ts'
import type { Answer, Id } from '../../api/common.ts'
import { isEmailAddress } from '../../api/account/emailAddress.ts'
import type { FastifyInstance } from 'fastify'
import { personChanged } from '../core/house/directory.ts'
import { noticeKinds } from '../core/house/noticeKinds.ts'
import { quorlOptions } from '../core/house/people.ts'
import { sessionOf } from '../core/house/access.ts'
import { Refusal } from '../core/refusal.ts'
import { id, record, text, time } from '../core/requests/schemas.ts'
import { withTypeSwitched } from './pushService.ts'
import { changeAccount } from './formerEmail.ts'
import { readEmailOptions, saveEmailOptions } from './emailOptions.ts'
import { saveFields } from './profile/profileFields.ts'

const flag = { type: 'boolean' }

export function emailSettings(app: FastifyInstance) {
  const { db } = app

  app.post(
    '/user/changeEmail',
    {
      config: { staysOpen: true },
      schema: { body: record<{ userID: Id; email: string }>({ userID: id, email: text(200) }) },
    },
    async (request): Promise<Answer> => {
      const session = sessionOf(request)
      const { userID, email } = request.body
      if (Number(userID) !== session.userID) throw new Refusal(403, 'You are not allowed to do this.')
      if (quorlOptions(db, session.homequorlID).userProfileRestrictions?.lockedProfileFields?.email) {
        throw new Refusal(403, 'Your hotel manages its staff’s e-mail addresses')
      }
      if (!isEmailAddress(email)) throw new Refusal(400, 'Please enter a valid e-mail address')
      await changeAccount(app, session.userID, true, () => {
        if (saveFields(db, session.userID, { email }, [])) personChanged(app, session.userID)
      })
      return { success: true }
    },
  )

  app.post(
    '/user/setSingleEmailSetting',
    {
      config: { staysOpen: true },
      schema: { body: record<{ key: string; active: boolean }>({ key: text(50), active: flag }) },
    },
    (request): Answer => {
      const { userID } = sessionOf(request)
      const { key, active } = request.body
      if (!noticeKinds(db, userID).some(kind => kind.type === key)) throw new Refusal(400, 'This no longer exists.')
      saveEmailOptions(db, userID, { off: withTypeSwitched(readEmailOptions(db, userID).off, key, active) })
      return { success: true }
    },
  )

  app.post(
    '/user/setOtherEmailSettings',
    {
      config: { staysOpen: true },
      schema: {
        body: record<OtherEmailSettingsRequest>(
          { sendNoHTML: flag, sendDailySummary: flag, dailySummaryTime: time },
          { subscribeNewsletter: flag },
        ),
      },
    },
    (request): Answer => {
      const { subscribeNewsletter, sendNoHTML, sendDailySummary, dailySummaryTime } = request.body
      saveEmailOptions(db, sessionOf(request).userID, {
        ...(subscribeNewsletter !== undefined && { newsletter: subscribeNewsletter }),
        htmlFormat: !sendNoHTML,
        dailySummary: { active: sendDailySummary, time: dailySummaryTime },
      })
      return { success: true }
    },
  )
}
