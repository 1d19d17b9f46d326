import type { EmailSettings, PushSettings, UpdatePushSettingsRequest } from '../../api/account/account.ts'
import type { Answer } from '../../api/common.ts'
import type { FastifyInstance } from 'fastify'
import { changeOptions, type PushOptions } from '../core/accounts/userOptions.ts'
import { notificationKinds } from '../core/org/notificationKinds.ts'
import { sessionOf } from '../core/org/access.ts'
import { HttpError } from '../core/httpError.ts'
import { objectSchema, stringSchema } from '../core/requests/schemas.ts'
import { readEmailOptions } from './emailOptions.ts'
import { readPushOptions } from './push/options.ts'

const isHour = (value: unknown) => typeof value === 'number' && value >= 0 && value <= 24
const isFlag = (value: unknown): value is boolean => typeof value === 'boolean'
/**
 * Whether the value is an ID: a number, or a string of digits. Values that JavaScript would only convert to digits,
 * such as arrays, are not accepted.
 */
const isId = (value: unknown) => ['number', 'string'].includes(typeof value) && /^\d{1,15}$/.test(String(value))
const isRecord = (value: unknown): value is Record<string, unknown> => typeof value === 'object' && value !== null

/** Checks the value of each setting. */
const checks: { [setting in keyof PushOptions]: (value: unknown) => boolean } = {
  switch: isFlag,
  vibration: isFlag,
  sound: isFlag,
  iconCounter: isFlag,
  muteQuorls: value => Array.isArray(value) && value.length <= 1000 && value.every(isId),
  timer: value =>
    isRecord(value) &&
    isHour(value.start) &&
    isHour(value.end) &&
    isRecord(value.weekdays) &&
    Object.entries(value.weekdays).every(([day, isOn]) => /^[1-7]$/.test(day) && isFlag(isOn)),
}

const isValidSetting = (name: string, value: unknown): boolean =>
  Object.hasOwn(checks, name) && checks[name as keyof PushOptions]!(value)

/** Routes for the settings of push messages and emails. */
export function pushService(app: FastifyInstance) {
  const { db } = app

  app.post('/pushService/getPushSettings', { config: { staysOpen: true } }, (request): PushSettings => {
    const { userID } = sessionOf(request)
    const { off, ...settings } = readPushOptions(db, userID)
    const types = notificationKinds(db, userID).map(kind => ({ ...kind, active: !off.includes(kind.type) }))
    return { success: true, ...settings, types }
  })

  app.post(
    '/pushService/updatePushSettings',
    {
      config: { staysOpen: true },
      schema: {
        body: objectSchema<UpdatePushSettingsRequest>({ type: stringSchema(50), value: stringSchema(20_000) }),
      },
    },
    (request): Answer => {
      const { userID } = sessionOf(request)
      const { type } = request.body
      const value = parse(request.body.value)
      const options = readPushOptions(db, userID)
      // `type` is either a kind of notification to switch on or off, or the name of a setting.
      const isNotificationKind = notificationKinds(db, userID).some(kind => kind.type === type)
      if (isNotificationKind && isFlag(value)) {
        options.off = switchType(options.off, type, value)
      } else if (isValidSetting(type, value)) {
        Object.assign(options, { [type]: value })
      } else {
        throw new HttpError(400, 'This no longer exists.')
      }
      changeOptions(db, userID, { push: options })
      return { success: true }
    },
  )

  app.post('/pushService/getEmailSettings', { config: { staysOpen: true } }, (request): EmailSettings => {
    const { userID } = sessionOf(request)
    const { off, ...eMailSettings } = readEmailOptions(db, userID)
    const { email } = db.get<{ email: string | null }>('SELECT email FROM users WHERE ID = ?', userID)!
    return {
      success: true,
      sendsMails: !!app.settings.smtpUrl,
      eMail: email ?? '',
      eMailSettings,
      singleSettings: notificationKinds(db, userID).map(({ type, name }) => ({
        key: type,
        name,
        active: !off.includes(type),
      })),
    }
  })
}

function parse(json: string): unknown {
  try {
    return JSON.parse(json)
  } catch {
    return undefined
  }
}

/** Returns the list of disabled types after switching one on or off. */
export function switchType(disabledTypes: string[], type: string, isOn: boolean): string[] {
  const otherTypes = disabledTypes.filter(disabled => disabled !== type)
  return isOn ? otherTypes : [...otherTypes, type]
}
