import type { Answer } from '../../../api/common.ts'
import type {
  RegisterClientAnswer,
  RegisterClientRequest,
  RemoveClientRequest,
  SenderAnswer,
} from '../../../api/entries/notifications.ts'
import type { FastifyInstance } from 'fastify'
import { sessionOf } from '../../core/org/access.ts'
import { HttpError } from '../../core/httpError.ts'
import { objectSchema, stringSchema } from '../../core/requests/schemas.ts'
import { isPublicHttps } from '../../core/sending/outboundHttp.ts'
import type { PushSubscription } from '../../core/sending/webPush.ts'

/** Lengths in bytes of the keys that a browser generates for its subscription. */
const keyLengths = { p256dh: 65, auth: 16 }

/** Parses the push subscription of a browser, or throws. */
function subscriptionOf(registerID: string): PushSubscription {
  try {
    const { endpoint, keys }: PushSubscription = JSON.parse(registerID)
    const fits = (name: keyof typeof keyLengths) => Buffer.from(keys[name], 'base64url').length === keyLengths[name]
    if (isPublicHttps(endpoint) && fits('p256dh') && fits('auth')) {
      return { endpoint, keys: { p256dh: keys.p256dh, auth: keys.auth } }
    }
  } catch {
    // An unreadable subscription gets the same error as one that is readable but invalid.
  }
  throw new HttpError(400, 'This phone can’t be reached')
}

const registration = { type: stringSchema(20), registerID: stringSchema(4000) }

/** Routes for devices that get push messages while the app is closed. */
export function pushClientRoutes(app: FastifyInstance) {
  const { db } = app

  app.post('/pushService/getSenderID', { config: { staysOpen: true } }, (): SenderAnswer => {
    return { success: true, senderID: app.webPush.publicKey }
  })

  app.post(
    '/pushService/registerMobileClient',
    {
      config: { staysOpen: true },
      schema: {
        body: objectSchema<RegisterClientRequest>(registration, {
          appType: stringSchema(20),
          deviceID: stringSchema(200),
        }),
      },
    },
    (request): RegisterClientAnswer => {
      const { endpoint, keys } = subscriptionOf(request.body.registerID)
      const { hash, userID } = sessionOf(request)
      const previous = db.get<{ userID: number }>(
        'SELECT userID FROM pushClients JOIN sessions ON hash = session WHERE endpoint = ?',
        endpoint,
      )
      // The subscription belongs to another user, who hasn't signed out on this phone. Reply that it isn't valid: the
      // app then creates a new one, which ends this one.
      if (previous && previous.userID !== userID) return { success: true, isValid: 0 }
      db.transaction(() => {
        db.run('DELETE FROM pushClients WHERE endpoint = ? OR session = ?', endpoint, hash)
        db.insert('pushClients', { endpoint, keys: JSON.stringify(keys), session: hash })
      })
      return { success: true, isValid: 1 }
    },
  )

  app.post(
    '/pushService/removeMobileClient',
    { config: { staysOpen: true }, schema: { body: objectSchema<RemoveClientRequest>(registration) } },
    (request): Answer => {
      const { endpoint } = subscriptionOf(request.body.registerID)
      db.run(
        'DELETE FROM pushClients WHERE endpoint = ? AND session IN (SELECT hash FROM sessions WHERE userID = ?)',
        endpoint,
        sessionOf(request).userID,
      )
      return { success: true }
    },
  )
}
