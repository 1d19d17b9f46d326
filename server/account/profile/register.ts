import type { RegisterAnswer, RegisterRequest } from '../../../api/account/account.ts'
import { passwordPolicy } from '../../../api/account/passwordPolicy.ts'
import type { FastifyInstance } from 'fastify'
import { publicBaseUrl } from '../../core/requests/address.ts'
import { quorlOf, sessionOf } from '../../core/org/access.ts'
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
  const { db } = app

  app.post('/user/register', { schema: { body: registration } }, async (request): Promise<RegisterAnswer> => {
    const { body } = request
    const quorlID = quorlOf(request)
    const adminID = sessionOf(request).userID
    if (!isAdmin(db, adminID, quorlID)) throw new HttpError(403, 'You are not allowed to do this.')

    const errors = registrationErrors(db, quorlID, body, textsFor(db, adminID))
    if (errors.length) return { success: false, errors }

    const hash = await hashPassword(body.pwd1)
    const savePortrait = await renderPortrait(request, body.ticket)
    let isNew = false
    const answer = runIdempotent(request, () =>
      db.transaction(() => {
        isNew = true
        const person = addPerson(db, quorlID, adminID, `${body.givenName.trim()} ${body.surName.trim()}`)
        setPassword(db, person.userID, hash)
        db.run('UPDATE users SET isNew = 1, needsPassword = 1 WHERE ID = ?', person.userID)
        saveFields(db, person.userID, body, [])
        saveOptions(db, person.userID, body)
        showImages(db, person.userID, body.showUserImage)
        setGroups(db, person.userID, quorlID, (body.groups ?? []).map(Number))
        setConnectedGroups(db, person.userID, adminID, quorlID, body.connect)
        joinsPlanningNow(db, person.userID, quorlID)
        if (body.isExternal) setExternal(db, person.userID, quorlID, body.isExternal)
        savePortrait(person.userID)
        if (body.sendWelcomeMessage) welcomeNewcomer(db, { userID: person.userID, quorlID, adminID })
        invalidateUser(app, person.userID)
        return { success: true, ...person }
      }),
    )
    if (isNew) {
      await sendLogin(app, quorlID, answer, body).catch(error =>
        request.log.error({ err: error }, 'A mail could not be sent'),
      )
    }
    return answer
  })
}

/**
 * Returns the errors in a registration. A hotel may let its administrators register only internal or only external
 * users.
 */
function registrationErrors(db: Database, quorlID: number, request: RegisterRequest, texts: Texts): string[] {
  const { createInternalUser, canCreateExternalUser, createExternalUser } =
    quorlOptions(db, quorlID).userProfileRestrictions?.actions ?? {}
  const isRefused = request.isExternal
    ? canCreateExternalUser === false || createExternalUser === false
    : createInternalUser === false
  const policy = passwordPolicy.get(policiesOf(db, quorlID), request.groups)
  return [
    ...(isRefused ? ['You may not register this kind of person'] : []),
    ...profileErrors(request),
    ...passwordPolicy.faults(policy, request.pwd1, texts),
    ...(request.pwd1 === request.pwd2 ? [] : ['The passwords do not match.']),
  ]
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
      t('An account was opened for you. Your name to sign in is "%login".', 'user', { '%login': login }),
      t('Whoever registered you will tell you your first password.', 'user'),
      publicBaseUrl(app),
    ].join('\n\n'),
  })
}
