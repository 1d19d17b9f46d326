import type { Answer } from '../../api/common.ts'
import type { FastifyInstance } from 'fastify'
import { acceptForms, html, sendPage } from '../core/requests/pages.ts'
import { keepFeedback } from '../core/requests/feedback.ts'
import { record, text } from '../core/requests/schemas.ts'
import { textsForRequest } from '../core/texts.ts'

interface Feedback {
  text: string
  hash: string
}

/** From the app's own screen; `t2` ends with what the device says of itself. */
interface SentFeedback {
  type: string
  t1: string
  t2: string
}

/** What people want to say to those who look after the app. The window beside a failure has no session. */
export function feedback(app: FastifyInstance) {
  acceptForms(app)

  app.get<{ Querystring: { hash?: string } }>(
    '/feedback/form',
    { config: { isPublic: true }, schema: { querystring: record({}, { hash: text(200) }) } },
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
            <p>${t('What did you do, and what did you expect?', 'feedback')}</p>
            ${
              hash &&
              html`
                <p>${t('Error id: %hash', 'feedback', { '%hash': hash })}</p>
              `
            }
            <input type="hidden" name="hash" value="${hash}" />
            <label for="text">${t('Your words', 'feedback')}</label>
            <textarea id="text" name="text" required maxlength="10000"></textarea>
            <button>${t('Send', 'feedback')}</button>
          </form>
        `,
      )
    },
  )

  app.post<{ Body: Feedback }>(
    '/feedback/form',
    {
      config: { isPublic: true },
      bodyLimit: 100_000,
      schema: { body: record({ text: text(10_000, 1), hash: text(200) }) },
    },
    (request, reply) => {
      const { text, hash } = request.body
      keepFeedback(request, 'feedback', { type: 'error', text, hash })
      const texts = textsForRequest(request)
      const { t } = texts
      return sendPage(
        reply,
        texts,
        t('Thank you.', 'feedback'),
        html`
          <p>${t('Your report has arrived. You can close this window.', 'feedback')}</p>
        `,
      )
    },
  )

  app.post<{ Body: SentFeedback }>(
    '/feedback/submit',
    { schema: { body: record({ type: text(50, 1), t1: text(10_000), t2: text(20_000) }) } },
    (request): Answer => {
      const { type, t1, t2 } = request.body
      keepFeedback(request, 'feedback', { type, t1, t2 })
      return { success: true }
    },
  )
}
