import type { NewPasswordRequest } from '../../../api/account/session.ts'
import { foldWords, otherSpellings } from '../../../api/texts/words.ts'
import type { FastifyInstance, FastifyReply, FastifyRequest } from 'fastify'
import { passwordFaults } from '../../core/accounts/passwordPolicy.ts'
import { hashPassword, setPassword } from '../../core/accounts/passwords.ts'
import { randomSecret } from '../../core/accounts/secrets.ts'
import { isActiveUserSql } from '../../core/accounts/sessions.ts'
import { resolveLogin } from '../../core/accounts/signIn.ts'
import { issueTicket, redeemTicket, ticketOwner } from '../../core/accounts/tickets.ts'
import type { Database } from '../../core/data/database.ts'
import { invalidateUser } from '../../core/org/directory.ts'
import { publicBaseUrl } from '../../core/requests/address.ts'
import { acceptForms, alert, html, sendPage } from '../../core/requests/pages.ts'
import { idSchema, objectSchema, stringSchema } from '../../core/requests/schemas.ts'
import { textsFor, textsForRequest, type Texts } from '../../core/texts.ts'
import { secondsPerHour, secondsPerMinute, unixNow } from '../../core/time/time.ts'
import { emailForLinksSql, restoreEmail } from '../previousEmail.ts'

const requestSchema = objectSchema<NewPasswordRequest>(
  { name: stringSchema(200) },
  { givenName: stringSchema(200), surName: stringSchema(200), quorlID: idSchema },
)

interface PasswordForm {
  token: string
  password: string
  repeated: string
}

export function newPasswordRoutes(app: FastifyInstance) {
  const { db } = app
  acceptForms(app)

  app.post('/user/requestNewPWD', { config: { isPublic: true }, schema: { body: requestSchema } }, ({ body, log }) => {
    // Send the link after the response, so that the response time doesn't reveal whether the user exists.
    setImmediate(() => sendLink(app, body).catch(error => log.error({ err: error }, 'A mail could not be sent')))
    return { success: true }
  })

  app.get(
    '/user/newPassword',
    {
      config: { isPublic: true },
      schema: { querystring: objectSchema<{ token: string }>({ token: stringSchema(100) }) },
    },
    ({ query: { token } }, reply) => {
      const userID = ticketOwner(db, 'newPassword', token)
      return userID ? sendForm(db, reply, userID, token) : sendExpired(reply)
    },
  )

  app.post(
    '/user/newPassword',
    {
      config: { isPublic: true },
      schema: {
        body: objectSchema<PasswordForm>({
          token: stringSchema(100),
          password: stringSchema(200),
          repeated: stringSchema(200),
        }),
      },
    },
    savePassword,
  )
}

/** Sets the password that a user has entered in the form. Responds with a page that shows the result. */
async function savePassword(request: FastifyRequest<{ Body: PasswordForm }>, reply: FastifyReply) {
  const { server: app, log } = request
  const { db } = app
  const { token, password, repeated } = request.body
  const userID = ticketOwner(db, 'newPassword', token)
  if (!userID) return sendExpired(reply)
  const texts = textsFor(db, userID)
  const [error] = passwordFaults(db, userID, password, texts)
  if (error) return sendForm(db, reply, userID, token, error)
  if (password !== repeated) {
    return sendForm(db, reply, userID, token, texts.t('The passwords do not match.', 'user'))
  }

  const hash = await hashPassword(password)
  let restoredEmail: string | undefined
  const isSet = db.transaction(() => {
    // Another request may have used the link in the meantime.
    if (!redeemTicket(db, 'newPassword', userID, token)) return false
    setPassword(db, userID, hash)
    restoredEmail = restoreEmail(db, userID)
    if (restoredEmail) invalidateUser(app, userID)
    return true
  })
  if (!isSet) return sendExpired(reply)
  log.warn({ userID }, 'A password was changed by a link')
  return sendConfirmation(reply, texts, restoredEmail)
}

function sendConfirmation(reply: FastifyReply, texts: Texts, restoredEmail: string | undefined) {
  const { t } = texts
  return sendPage(
    reply,
    texts,
    t('Your new password is set', 'user'),
    html`
      <p>${t('You can sign in with it now.', 'user')}</p>
      ${
        restoredEmail &&
        html`
          <p>${t('The e-mail address for your account is %email again.', 'user', { '%email': restoredEmail })}</p>
        `
      }
      <a href="/">${t('To the app', 'user')}</a>
    `,
  )
}

interface NamedPerson {
  ID: number
  givenName: string
  surName: string
  /** Whether the person works in the hotel of the request. */
  isHere: 0 | 1
}

/** Compares names whatever their spelling: "Tomas" matches Tomáš, and "Mueller" Müller. */
function matchesName(name: string, typedName: string): boolean {
  const nameWords = foldWords(name)
  const typedWords = foldWords(typedName)
  const spellings = [...nameWords, ...otherSpellings(name)]
  return typedWords.length === nameWords.length && typedWords.every(word => spellings.includes(word))
}

/** Returns the people with exactly this name. If there are none, returns those whose name is similar. */
function peopleNamed(people: NamedPerson[], givenName: string, surName: string): NamedPerson[] {
  const exactMatches = people.filter(person => person.givenName === givenName && person.surName === surName)
  if (exactMatches.length) return exactMatches
  return people.filter(person => matchesName(person.givenName, givenName) && matchesName(person.surName, surName))
}

const findByLogin = (db: Database, typedName: string): number | undefined =>
  db.get<{ ID: number }>('SELECT ID FROM users WHERE login = ?', resolveLogin(db, typedName))?.ID

/**
 * Returns the ID of the user who wants a new password. First and last name count more than the login, which may be that
 * of the phone's previous user.
 */
function findPerson(db: Database, request: NewPasswordRequest, needsEmail: boolean): number | undefined {
  const givenName = request.givenName?.trim()
  const surName = request.surName?.trim()
  const userWithLogin = findByLogin(db, request.name)
  if (!givenName || !surName) return userWithLogin

  const people = db.all<NamedPerson>(
    `SELECT ID, givenName, surName,
       ID IN (SELECT userID FROM memberships WHERE quorlID = ?1 AND isActivated != '0') AS isHere
     FROM users WHERE (${emailForLinksSql} IS NOT NULL OR NOT ?2) AND ${isActiveUserSql}`,
    Number(request.quorlID ?? 0),
    Number(needsEmail),
    unixNow(),
  )
  const colleagues = people.filter(person => person.isHere)
  let matches = peopleNamed(colleagues, givenName, surName)
  // The sign-in page sends only one hotel, though several may use it.
  if (!matches.length) matches = peopleNamed(people, givenName, surName)
  // The login may differ from the name, for instance after a wedding.
  if (!matches.length) return findByLogin(db, `${givenName} ${surName}`)
  if (matches.length === 1) return matches[0]!.ID
  // Of several users with the same name, only the login says who it is.
  return matches.find(({ ID }) => ID === userWithLogin)?.ID
}

async function sendLink(app: FastifyInstance, request: NewPasswordRequest) {
  const { db } = app
  const now = unixNow()
  // Without a mail server, the email is stored on this server, and its operator passes on the link. So the user needs
  // no email address.
  const needsEmail = !!app.settings.smtpUrl
  const person = db.get<{ ID: number; name: string; email: string | null }>(
    `SELECT ID, name, ${emailForLinksSql} AS email FROM users
     WHERE ID = ?1 AND (${emailForLinksSql} IS NOT NULL OR NOT ?4) AND ${isActiveUserSql}
       AND NOT EXISTS (SELECT 1 FROM tickets WHERE userID = ?1 AND purpose = 'newPassword' AND createTime > ?2)`,
    findPerson(db, request, needsEmail) ?? null,
    // Send at most one link in five minutes, so that nobody can fill the mailbox of another user.
    now - 5 * secondsPerMinute,
    now,
    Number(needsEmail),
  )
  if (!person) return
  const { t } = textsFor(db, person.ID)
  const token = randomSecret()
  issueTicket(db, 'newPassword', person.ID, token, secondsPerHour)
  await app.sendMail({
    to: person.email ?? '',
    subject: t('Your new password', 'user'),
    text: [
      t('Hello %name,', 'user', { '%name': person.name }),
      t('Someone, probably you, asked for a new password. Set it here within an hour:', 'user'),
      `${publicBaseUrl(app)}user/newPassword?token=${token}`,
      t('If this wasn’t you, ignore this e-mail. Your password won’t change.', 'user'),
    ].join('\n\n'),
  })
}

function sendExpired(reply: FastifyReply) {
  const texts = textsForRequest(reply.request)
  const { t } = texts
  return sendPage(
    reply,
    texts,
    t('This link no longer works', 'user'),
    html`
      <p>${t('Each link works only once and expires after an hour. Request a new one on the sign-in page.', 'user')}</p>
      <a href="/">${t('To the app', 'user')}</a>
    `,
    410,
  )
}

function sendForm(db: Database, reply: FastifyReply, userID: number, token: string, error?: string) {
  const { login } = db.get<{ login: string }>('SELECT login FROM users WHERE ID = ?', userID)!
  const texts = textsFor(db, userID)
  const { t } = texts
  return sendPage(
    reply,
    texts,
    t('Set a new password', 'user'),
    html`
      <form method="post" action="/user/newPassword">
        ${alert(error)}
        <input type="hidden" name="token" value="${token}" />
        <label for="name">${t('Name', 'user')}</label>
        <input id="name" value="${login}" readonly autocomplete="username" />
        <label for="password">${t('New password', 'user')}</label>
        <input
          id="password"
          name="password"
          type="password"
          required
          minlength="8"
          maxlength="200"
          autocomplete="new-password"
          autofocus
        />
        <label for="repeated">${t('Confirm new password', 'user')}</label>
        <input
          id="repeated"
          name="repeated"
          type="password"
          required
          minlength="8"
          maxlength="200"
          autocomplete="new-password"
        />
        <button>${t('Save', 'user')}</button>
      </form>
    `,
    error ? 400 : 200,
  )
}
