import type { NewPasswordRequest } from '../../api/session.ts'
import type { FastifyInstance, FastifyReply } from 'fastify'
import { publicAddress } from '../core/address.ts'
import type { Database } from '../core/database.ts'
import { sendMail } from '../core/mail.ts'
import { acceptForms, alert, html, sendPage } from '../core/pages.ts'
import { passwordFaults, policiesForUser } from '../core/passwordPolicy.ts'
import { hashPassword, setPassword } from '../core/passwords.ts'
import { id, record, text } from '../core/schemas.ts'
import { randomSecret } from '../core/secrets.ts'
import { loginKey } from '../core/signIn.ts'
import { issueTicket, redeemTicket, ticketOwner } from '../core/tickets.ts'
import { hour, minute, unixNow } from '../core/time.ts'

const request = record({ name: text(200) }, { givenName: text(200), surName: text(200), quorlID: id })

export function newPassword(app: FastifyInstance) {
  const { db } = app
  acceptForms(app)

  app.post<{ Body: NewPasswordRequest }>(
    '/user/requestNewPWD',
    { config: { isPublic: true }, schema: { body: request } },
    ({ body, log }) => {
      // After the answer, so that its time does not tell whether the person is known.
      setImmediate(() => sendLink(app, body).catch(error => log.error({ err: error }, 'A mail could not be sent')))
      return { success: true }
    },
  )

  app.get<{ Querystring: { token: string } }>(
    '/user/newPassword',
    { config: { isPublic: true }, schema: { querystring: record({ token: text(100) }) } },
    ({ query: { token } }, reply) => {
      const userID = ticketOwner(db, 'newPassword', token)
      return userID ? sendForm(db, reply, userID, token) : sendExpired(reply)
    },
  )

  app.post<{ Body: { token: string; password: string; repeated: string } }>(
    '/user/newPassword',
    {
      config: { isPublic: true },
      schema: { body: record({ token: text(100), password: text(200), repeated: text(200) }) },
    },
    async ({ body: { token, password, repeated } }, reply) => {
      const userID = ticketOwner(db, 'newPassword', token)
      if (!userID) return sendExpired(reply)
      const [fault] = passwordFaults(policiesForUser(db, userID), password)
      if (fault) return sendForm(db, reply, userID, token, fault)
      if (password !== repeated) return sendForm(db, reply, userID, token, 'The two passwords differ.')

      const hash = await hashPassword(password)
      const isSet = db.transaction(() => {
        if (!redeemTicket(db, 'newPassword', userID, token)) return false
        setPassword(db, userID, hash)
        return true
      })
      if (!isSet) return sendExpired(reply)
      return sendPage(
        reply,
        'Your new password is set',
        html`
          <p>You can sign in with it now.</p>
          <a href="/">To the app</a>
        `,
      )
    },
  )
}

async function sendLink(app: FastifyInstance, { name, givenName, surName, quorlID }: NewPasswordRequest) {
  const { db } = app
  const people = db.all<{ ID: number; name: string; email: string }>(
    `SELECT ID, name, email FROM users
     WHERE email IS NOT NULL
       AND CASE WHEN ?1 != '' THEN login = ?1 ELSE givenName = ?2 AND surName = ?3
         AND ID IN (SELECT userID FROM memberships WHERE quorlID = ?4) END
       AND NOT EXISTS (SELECT 1 FROM tickets WHERE userID = users.ID AND purpose = 'newPassword' AND createTime > ?5)`,
    loginKey(name),
    givenName ?? '',
    surName ?? '',
    Number(quorlID ?? 0),
    // Nobody can fill another person's mailbox.
    unixNow() - 5 * minute,
  )
  const [person] = people
  if (!person || people.length > 1) return
  const token = randomSecret()
  issueTicket(db, 'newPassword', person.ID, token, hour)
  await sendMail(app.settings.dataDir, {
    to: person.email,
    subject: 'Your new password',
    text: [
      `Hello ${person.name},`,
      'somebody, probably you, asked for a new password. Set it here within an hour:',
      `${publicAddress(app)}user/newPassword?token=${token}`,
      'If it was not you, ignore this mail. Your password stays as it is.',
    ].join('\n\n'),
  })
}

const sendExpired = (reply: FastifyReply) =>
  sendPage(
    reply,
    'This link is no longer good',
    html`
      <p>It works once, and for an hour. Ask for a new one on the login page.</p>
      <a href="/">To the app</a>
    `,
    410,
  )

function sendForm(db: Database, reply: FastifyReply, userID: number, token: string, error?: string) {
  const { login } = db.get<{ login: string }>('SELECT login FROM users WHERE ID = ?', userID)!
  return sendPage(
    reply,
    'Set a new password',
    html`
      <form method="post" action="/user/newPassword">
        ${alert(error)}
        <input type="hidden" name="token" value="${token}" />
        <label for="name">Name</label>
        <input id="name" value="${login}" readonly autocomplete="username" />
        <label for="password">New password</label>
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
        <label for="repeated">Once more</label>
        <input
          id="repeated"
          name="repeated"
          type="password"
          required
          minlength="8"
          maxlength="200"
          autocomplete="new-password"
        />
        <button>Save</button>
      </form>
    `,
    error ? 400 : 200,
  )
}
