import type { Answer } from '../../api/common.ts'
import type { FastifyInstance, FastifyRequest } from 'fastify'
import { adminsOf } from '../core/org/rights.ts'
import { acceptForms, html, sendPage } from '../core/requests/pages.ts'
import { storeFeedback } from '../core/requests/feedback.ts'
import { objectSchema, stringSchema } from '../core/requests/schemas.ts'
import { enforceMailLimit } from '../core/sending/mailLimit.ts'
import { textsFor, textsForRequest, type Texts } from '../core/texts.ts'

interface Feedback {
  text: string
  hash: string
}

/** Sent by the app's feedback page. `t2` ends with information about the device. */
interface SentFeedback {
  type: string
  t1: string
  t2: string
}

/** Returns the type of feedback as the app shows it. */
const kindText = (type: string, { t }: Texts) =>
  new Map([
    ['question', t('Ask question', 'feedback')],
    ['error', t('Report error', 'feedback')],
    ['improvement', t('Suggest improvement', 'feedback')],
  ]).get(type) ?? type

/** Sends the feedback to the administrators of the hotel by email. */
function notifyAdministrators({ server: app, session, log, body }: FastifyRequest<{ Body: SentFeedback }>) {
  const { db } = app
  const { userID, homequorlID } = session!
  const { type, t1, t2 } = body
  const { name } = db.get<{ name: string }>('SELECT name FROM users WHERE ID = ?', userID)!
  const readers = db.all<{ ID: number; email: string }>(
    'SELECT ID, email FROM users WHERE email IS NOT NULL AND ID IN (SELECT value FROM json_each(?))',
    JSON.stringify(adminsOf(db, homequorlID)),
  )
  enforceMailLimit(db, userID, readers.length)
  for (const { ID, email } of readers) {
    const texts = textsFor(db, ID)
    const sender = texts.t('Feedback from %name', 'feedback', { '%name': name })
    const subject = texts.labelled(sender, kindText(type, texts))
    app
      .sendMail({ to: email, subject, text: `${t1}\n\n${t2}` })
      .catch(error => log.error({ err: error }, 'A mail could not be sent'))
  }
}

/** Routes for feedback to the administrators. The form that the app offers after an error works without a session. */
export function feedbackRoutes(app: FastifyInstance) {
  acceptForms(app)

  app.get(
    '/feedback/form',
    {
      config: { isPublic: true },
      schema: { querystring: objectSchema<{ hash?: string }>({}, { hash: stringSchema(200) }) },
    },
    (request, reply) => {
      const { hash = '' } = request.query
      const texts = textsForRequest(request)
      const { t } = texts
      return sendPage(
        reply,
        texts,
        t('Tell us what happened', 'feedback'),
        html`
          <form method="post">
            <p>${t('What did you do, and what did you expect to happen?', 'feedback')}</p>
            ${
              hash &&
              html`
                <p>${t('Error ID: %hash', 'feedback', { '%hash': hash })}</p>
              `
            }
            <input type="hidden" name="hash" value="${hash}" />
            <label for="text">${t('Your message', 'feedback')}</label>
            <textarea id="text" name="text" required maxlength="10000"></textarea>
            <button>${t('Send', 'feedback')}</button>
          </form>
        `,
      )
    },
  )

  app.post(
    '/feedback/form',
    {
      config: { isPublic: true },
      schema: { body: objectSchema<Feedback>({ text: stringSchema(10_000, 1), hash: stringSchema(200) }) },
    },
    (request, reply) => {
      const { text, hash } = request.body
      storeFeedback(request, 'feedback', { type: 'error', text, hash })
      const texts = textsForRequest(request)
      const { t } = texts
      return sendPage(
        reply,
        texts,
        t('Thank you.', 'feedback'),
        html`
          <p>${t('Your report has been sent. You can close this window.', 'feedback')}</p>
        `,
      )
    },
  )

  app.post(
    '/feedback/submit',
    {
      schema: {
        body: objectSchema<SentFeedback>({
          type: stringSchema(50, 1),
          t1: stringSchema(10_000),
          t2: stringSchema(20_000),
        }),
      },
    },
    (request): Answer => {
      const { type, t1, t2 } = request.body
      storeFeedback(request, 'feedback', { type, t1, t2 })
      notifyAdministrators(request)
      return { success: true }
    },
  )
}
