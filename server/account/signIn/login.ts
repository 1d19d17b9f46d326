import type { LoginAnswer, LoginNameAnswer, LoginNameRequest, LoginRequest } from '../../../api/account/session.ts'
import type { FastifyInstance, FastifyRequest } from 'fastify'
import { ownOrigin, signOnAddress } from './identity.ts'
import { fileToken } from '../../core/accounts/fileTokens.ts'
import { rememberDevice } from '../../core/accounts/knownDevices.ts'
import { expirePassword } from '../../core/accounts/passwordPolicy.ts'
import { requiredStep } from '../../core/accounts/requiredSteps.ts'
import { createSession, xsrfToken } from '../../core/accounts/sessions.ts'
import { resolveLogin } from '../../core/accounts/signIn.ts'
import { redeemTicket } from '../../core/accounts/tickets.ts'
import type { Database } from '../../core/data/database.ts'
import { objectSchema, stringSchema, nullableStringSchema, unused } from '../../core/requests/schemas.ts'
import { languageOfBrowser } from '../../core/texts.ts'
import { unixNow } from '../../core/time/time.ts'
import { appVersions, sessionUser } from './sessionUser.ts'

const loginName = objectSchema<LoginNameRequest>(
  { name: stringSchema(200) },
  { appType: stringSchema(20), appOS: stringSchema(20), appVersion: unused },
)

const jsonLogin = objectSchema<LoginRequest>(
  { username: stringSchema(200), password: nullableStringSchema(200) },
  {
    appToken: stringSchema(100),
    appType: stringSchema(20),
    appOS: stringSchema(20),
    webAppVersion: stringSchema(20),
    deviceID: stringSchema(200),
    version: unused,
    manufacturer: unused,
    model: unused,
    browser: unused,
    browserVersion: unused,
  },
)

/**
 * Whether a user may sign in with this app. The app of an edition opens only the hotels of that edition, the main app
 * opens all.
 */
function isAllowedByEdition(db: Database, appType: string, userID: number): boolean {
  if (appType === '' || appType === 'stavora') return true
  const home = db.get<{ edition: string }>(
    'SELECT edition FROM quorls WHERE ID = (SELECT homequorlID FROM users WHERE ID = ?)',
    userID,
  )
  return home?.edition === appType
}

export function loginRoutes(app: FastifyInstance) {
  const { db } = app

  app.post(
    '/user/loginName',
    { config: { isPublic: true }, schema: { body: loginName } },
    (request): LoginNameAnswer => {
      const { name, appOS = '' } = request.body
      // Unknown names get the same response as those with a password, so that it doesn't reveal who exists.
      if (!db.get('SELECT 1 FROM users WHERE login = ? AND signsOn = 1', resolveLogin(db, name))) {
        return { error: '', loginType: 'password' }
      }
      const loginRedirect = signOnAddress(name, ownOrigin(request), appOS)
      return { error: '', loginType: 'singleSignOn', authType: 'oauth', loginRedirect }
    },
  )

  app.post('/user/json-login', { config: { isPublic: true }, schema: { body: jsonLogin } }, logIn)
}

async function logIn(request: FastifyRequest<{ Body: LoginRequest }>): Promise<LoginAnswer> {
  const { db, signIn } = request.server
  const { username, password, appToken = '', appType = '' } = request.body
  const { deviceID = '', appOS = '', webAppVersion = '' } = request.body
  // Users who have signed in at the identity provider send a token instead of a password.
  const userID =
    password === null
      ? signedOnUser(db, username, appToken)
      : await signIn({ name: username, password, address: request.ip, deviceID })
  if (!userID) return { success: false, error: 'Wrong name or password', appVersions }
  if (!isAllowedByEdition(db, appType, userID)) return { success: false, error: 'wrongAppType', appVersions }

  const sessionID = createSession(db, userID, { deviceID, appOS, webAppVersion })
  expirePassword(db, userID)
  // These aren't essential: users can sign in even if the disk is full.
  db.tryToWrite(() => {
    db.update('users', userID, { lastLogin: unixNow(), browserLanguage: languageOfBrowser(request) })
    rememberDevice(db, userID, deviceID)
  })
  return {
    success: true,
    sessionID,
    xsrf_token: xsrfToken(sessionID),
    user: { ...sessionUser(db, userID), fileToken: fileToken(db, sessionID) },
    appVersions,
    info: requiredStep(db, userID).info,
  }
}

/** Returns the user who comes back with a token after signing in at the identity provider. */
function signedOnUser(db: Database, username: string, appToken: string): number | undefined {
  const user = db.get<{ ID: number }>('SELECT ID FROM users WHERE login = ?', resolveLogin(db, username))
  return user && redeemTicket(db, 'signOn', user.ID, appToken) ? user.ID : undefined
}
