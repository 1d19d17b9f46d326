import type { Answer } from '../../api/common.ts'
import type { FastifyInstance } from 'fastify'
import { acceptForms, html, sendPage } from '../core/pages.ts'
import { keepReport } from '../core/reports.ts'
import { record, text } from '../core/schemas.ts'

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
    ({ query: { hash = '' } }, reply) =>
      sendPage(
        reply,
        'Tell us what happened',
        html`
          <form method="post">
            <p>What did you do, and what did you expect?</p>
            ${
              hash &&
              html`
                <p>Error id: ${hash}</p>
              `
            }
            <input type="hidden" name="hash" value="${hash}" />
            <label for="text">Your words</label>
            <textarea id="text" name="text" required maxlength="10000"></textarea>
            <button>Send</button>
          </form>
        `,
      ),
  )

  app.post<{ Body: Feedback }>(
    '/feedback/form',
    {
      config: { isPublic: true },
      bodyLimit: 100_000,
      schema: { body: record({ text: text(10_000, 1), hash: text(200) }) },
    },
    ({ session, body }, reply) => {
      keepReport(app.db, 'feedback', session, { type: 'error', text: body.text, hash: body.hash })
      return sendPage(
        reply,
        'Thank you',
        html`
          <p>Your report has arrived. You can close this window.</p>
        `,
      )
    },
  )

  app.post<{ Body: SentFeedback }>(
    '/feedback/submit',
    { schema: { body: record({ type: text(50, 1), t1: text(10_000), t2: text(20_000) }) } },
    ({ session, body: { type, t1, t2 } }): Answer => {
      keepReport(app.db, 'feedback', session, { type, t1, t2 })
      return { success: true }
    },
  )
}
