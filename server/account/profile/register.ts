import type { RegisterAnswer, RegisterRequest } from '../../../api/account/account.ts'
import { passwordPolicy } from '../../../api/account/passwordPolicy.ts'
import type { FastifyInstance, FastifyRequest } from 'fastify'
import { publicBaseUrl } from '../../core/requests/address.ts'
import { requireCurrentQuorl, sessionOf } from '../../core/org/access.ts'
import { runIdempotent } from '../../core/requests/idempotency.ts'
import type { Database } from '../../core/data/database.ts'
import { invalidateUser } from '../../core/org/directory.ts'
import { policiesOf } from '../../core/accounts/passwordPolicy.ts'
import { hashPassword, setPassword } from '../../core/accounts/passwords.ts'
import { quorlOptions } from '../../core/org/people.ts'
import { HttpError } from '../../core/httpError.ts'
import { isAdmin } from '../../core/org/rights.ts'
import { objectSchema, stringSchema, unused } from '../../core/requests/schemas.ts'
import { unusedLogin } from '../../core/accounts/signIn.ts'
import { textsFor, type Texts } from '../../core/texts.ts'
import { unixNow } from '../../core/time/time.ts'
import { joinsPlanningNow } from './absencePlan.ts'
import { saveOptions } from './changeProfile.ts'
import { setConnectedGroups, setExternal, setGroups, showImages } from './memberships.ts'
import { renderPortrait } from './portrait.ts'
import { profileErrors, profileSchema, saveFields } from './profileFields.ts'
import { welcomeNewcomer } from './welcome.ts'

const { givenName, surName, gender, ...possible } = profileSchema
const registration = objectSchema<RegisterRequest>(
  { givenName, surName, gender, pwd1: stringSchema(200), pwd2: stringSchema(200) },
  { ...possible, sendWelcomeMessage: { type: 'boolean' }, userID: unused, userinfo: unused },
)

export function registrationRoutes(app: FastifyInstance) {
  app.post('/user/register', { schema: { body: registration } }, registerUser)
}

async function registerUser(request: FastifyRequest<{ Body: RegisterRequest }>): Promise<RegisterAnswer> {
  const { server: app, body } = request
  const { db } = app
  const quorlID = requireCurrentQuorl(request)
  const adminID = sessionOf(request).userID
  if (!isAdmin(db, adminID, quorlID)) throw new HttpError(403, 'You don’t have permission to do this.')

  const errors = registrationErrors(db, quorlID, body, textsFor(db, adminID))
  if (errors.length) return { success: false, errors }

  const passwordHash = await hashPassword(body.pwd1)
  const savePortrait = await renderPortrait(request, body.ticket)
  // If the app retries the request after a lost response, `runIdempotent` only returns the same answer again.
  let isFirstAttempt = false
  const answer = runIdempotent(request, () =>
    db.transaction(() => {
      isFirstAttempt = true
      const name = `${body.givenName.trim()} ${body.surName.trim()}`
      const { userID, login } = addPerson(db, quorlID, adminID, name)
      setPassword(db, userID, passwordHash)
      db.run('UPDATE users SET isNew = 1, needsPassword = 1 WHERE ID = ?', userID)
      saveFields(db, userID, body, [])
      saveOptions(db, userID, body)
      showImages(db, userID, body.showUserImage)
      setGroups(db, userID, quorlID, (body.groups ?? []).map(Number))
      setConnectedGroups(db, userID, adminID, quorlID, body.connect)
      joinsPlanningNow(db, userID, quorlID)
      if (body.isExternal) setExternal(db, userID, quorlID, body.isExternal)
      savePortrait(userID)
      if (body.sendWelcomeMessage) welcomeNewcomer(db, { userID, quorlID, adminID })
      invalidateUser(app, userID)
      return { success: true, userID, login }
    }),
  )
  if (isFirstAttempt) {
    await sendLogin(app, quorlID, answer, body).catch(error =>
      request.log.error({ err: error }, 'A mail could not be sent'),
    )
  }
  return answer
}

/**
 * Returns the errors in a registration. A hotel may let its administrators register only internal or only external
 * users.
 */
function registrationErrors(db: Database, quorlID: number, request: RegisterRequest, texts: Texts): string[] {
  const actions = quorlOptions(db, quorlID).userProfileRestrictions?.actions ?? {}
  const mayCreateInternal = actions.createInternalUser !== false
  const mayCreateExternal = actions.canCreateExternalUser !== false && actions.createExternalUser !== false
  const mayRegister = request.isExternal ? mayCreateExternal : mayCreateInternal
  const policy = passwordPolicy.requirementsFor(policiesOf(db, quorlID), request.groups)

  const errors: string[] = []
  if (!mayRegister) errors.push('You don’t have permission to register this kind of person')
  errors.push(...profileErrors(request), ...passwordPolicy.faults(policy, request.pwd1, texts))
  if (request.pwd1 !== request.pwd2) errors.push('The passwords do not match.')
  return errors
}

function addPerson(db: Database, quorlID: number, managerID: number, name: string) {
  const { login, loginWords } = unusedLogin(db, name)
  const added = db.run(
    // The welcome message is in the language of the administrator who adds the user.
    `INSERT INTO users (login, loginWords, name, homequorlID, lastChange, browserLanguage)
     VALUES (?, ?, ?, ?, ?, (SELECT browserLanguage FROM users WHERE ID = ?))`,
    login,
    loginWords,
    name,
    quorlID,
    unixNow(),
    managerID,
  )
  const userID = Number(added.lastInsertRowid)
  db.run(
    'INSERT INTO memberships (quorlID, userID, managedBy, acceptTime) VALUES (?, ?, ?, NULL)',
    quorlID,
    userID,
    String(managerID),
  )
  return { userID, login }
}

/** Sends a new user their login by email. It may differ from their name, since other users can have the same name. */
async function sendLogin(
  app: FastifyInstance,
  quorlID: number,
  { userID, login }: ReturnType<typeof addPerson>,
  { email, givenName }: RegisterRequest,
) {
  if (!email || email === 'N/A') return
  const { t } = textsFor(app.db, userID)
  const { name } = app.db.get<{ name: string }>('SELECT name FROM quorls WHERE ID = ?', quorlID)!
  await app.sendMail({
    to: email,
    subject: t('Welcome to %name', 'user', { '%name': name }),
    text: [
      t('Hello %name,', 'user', { '%name': givenName }),
      t('An account was created for you. To sign in, use the name “%login”.', 'user', { '%login': login }),
      t('The person who registered you will give you your first password.', 'user'),
      publicBaseUrl(app),
    ].join('\n\n'),
  })
}
