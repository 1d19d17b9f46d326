import type { FastifyInstance, FastifyReply, FastifyRequest } from 'fastify'
import { randomHex } from '../../core/accounts/secrets.ts'
import { issueTicket } from '../../core/accounts/tickets.ts'
import { acceptForms, alert, html, sendPage } from '../../core/requests/pages.ts'
import { Refusal } from '../../core/refusal.ts'
import { record, text } from '../../core/requests/schemas.ts'
import { textsForRequest } from '../../core/texts.ts'
import { minute } from '../../core/time/time.ts'

interface SignOn {
  name: string
  /** Where the browser goes afterwards. */
  origin: string
}

const phoneApp = 'stavora://oauth'

const signOn = { name: text(200), origin: text(2000) }

export const ownOrigin = (request: FastifyRequest) => `${request.protocol}://${request.host}`

/** Where the app sends somebody who signs on here. Phones open it in their browser, and so need the whole address. */
export function signOnAddress(name: string, origin: string, appOS: string): string {
  const isPhone = appOS === 'android' || appOS === 'ios'
  const back = encodeURIComponent(`${origin}/#!/login`)
  return `${isPhone ? origin : ''}/identity/login?name=${encodeURIComponent(name)}&origin=${back}`
}

/** Only back to the app: to any other address a forged link could lead people on, fresh from typing their password. */
function wayBack(request: FastifyRequest, origin: string): string {
  if (origin === phoneApp) return `${phoneApp}/`
  if (!URL.canParse(origin) || new URL(origin).host !== request.host) {
    throw new Refusal(400, 'This address does not lead back to the app')
  }
  return '/#!/login?appToken='
}

/** A small identity provider, so that single sign-on can be tried without another server. */
export function identity(app: FastifyInstance) {
  acceptForms(app)

  app.get(
    '/identity/login',
    { config: { isPublic: true }, schema: { querystring: record<SignOn>(signOn) } },
    (request, reply) => {
      wayBack(request, request.query.origin)
      return sendForm(reply, request.query)
    },
  )

  app.post(
    '/identity/login',
    {
      config: { isPublic: true },
      schema: { body: record<SignOn & { password: string }>({ ...signOn, password: text(200) }) },
    },
    async (request, reply) => {
      const { name, password, origin } = request.body
      const back = wayBack(request, origin)
      // The app's own request would name the device; this page has the cookie alone.
      const [, deviceID = ''] = /(?:^|; *)deviceID=([^;]{1,200})/.exec(request.headers.cookie ?? '') ?? []
      try {
        const userID = await app.signIn({ name, password, address: request.ip, deviceID }, true)
        if (!userID) return sendForm(reply, request.body, 'Wrong name or password', 403)
        // Drawn now, and known only where she is: whoever made the link that led her here gets nothing by it.
        const appToken = randomHex()
        issueTicket(app.db, 'signOn', userID, appToken, 5 * minute)
        return reply.redirect(back + appToken, 303)
      } catch (error) {
        if (error instanceof Refusal) return sendForm(reply, request.body, error.message, error.statusCode)
        throw error
      }
    },
  )
}

function sendForm(reply: FastifyReply, { name, origin }: SignOn, error?: string, status?: number) {
  const texts = textsForRequest(reply.request)
  const { t } = texts
  return sendPage(
    reply,
    texts,
    t('Sign in with your company account', 'user'),
    html`
      <form method="post" action="/identity/login">
        ${alert(error && t(error, 'user'))}
        <input type="hidden" name="origin" value="${origin}" />
        <label for="name">${t('Name', 'user')}</label>
        <input id="name" name="name" value="${name}" readonly autocomplete="username" />
        <label for="password">${t('Password', 'user')}</label>
        <input
          id="password"
          name="password"
          type="password"
          required
          maxlength="200"
          autocomplete="current-password"
          autofocus
        />
        <button>${t('Sign in', 'user')}</button>
      </form>
    `,
    status,
  )
}
