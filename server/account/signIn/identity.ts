import type { FastifyInstance, FastifyReply, FastifyRequest } from 'fastify'
import { randomHex } from '../../core/accounts/secrets.ts'
import { issueTicket } from '../../core/accounts/tickets.ts'
import { acceptForms, alert, html, sendPage } from '../../core/requests/pages.ts'
import { HttpError } from '../../core/httpError.ts'
import { objectSchema, stringSchema } from '../../core/requests/schemas.ts'
import { textsForRequest } from '../../core/texts.ts'
import { secondsPerMinute } from '../../core/time/time.ts'

interface SignOn {
  name: string
  /** Address to which the browser returns after the user has signed in. */
  origin: string
}

const phoneApp = 'stavora://oauth'

const signOn = { name: stringSchema(200), origin: stringSchema(2000) }

export const ownOrigin = (request: FastifyRequest) => `${request.protocol}://${request.host}`

/**
 * Returns the address of the page for single sign-on. Phones open it in their browser, so they need the whole address.
 */
export function signOnAddress(name: string, origin: string, appOS: string): string {
  const isPhone = appOS === 'android' || appOS === 'ios'
  const back = encodeURIComponent(`${origin}/#!/login`)
  return `${isPhone ? origin : ''}/identity/login?name=${encodeURIComponent(name)}&origin=${back}`
}

/**
 * Returns the address for redirecting the user after they have signed in, or throws if it doesn't belong to the app.
 * Otherwise a forged link could lead users to another site right after they have entered their password.
 */
function requireRedirect(request: FastifyRequest, origin: string): string {
  if (origin === phoneApp) return `${phoneApp}/`
  if (!URL.canParse(origin) || new URL(origin).host !== request.host) {
    throw new HttpError(400, 'This address does not lead back to the app')
  }
  return '/#!/login?appToken='
}

/** A small identity provider, for trying single sign-on without another server. */
export function singleSignOnRoutes(app: FastifyInstance) {
  acceptForms(app)

  app.get(
    '/identity/login',
    { config: { isPublic: true }, schema: { querystring: objectSchema<SignOn>(signOn) } },
    (request, reply) => {
      requireRedirect(request, request.query.origin)
      return sendForm(reply, request.query)
    },
  )

  app.post(
    '/identity/login',
    {
      config: { isPublic: true },
      schema: { body: objectSchema<SignOn & { password: string }>({ ...signOn, password: stringSchema(200) }) },
    },
    async (request, reply) => {
      const { name, password, origin } = request.body
      const back = requireRedirect(request, origin)
      // Get the device ID from the cookie, since this page, unlike the app, can't send it.
      const [, deviceID = ''] = /(?:^|; *)deviceID=([^;]{1,200})/.exec(request.headers.cookie ?? '') ?? []
      try {
        const credentials = { name, password, address: request.ip, deviceID }
        const userID = await app.signIn({ ...credentials, isSingleSignOn: true })
        if (!userID) return sendForm(reply, request.body, 'Wrong name or password', 403)
        // The token is created only now, and sent only to the user, so that the creator of the link to this page
        // doesn't know it.
        const appToken = randomHex()
        issueTicket(app.db, 'signOn', userID, appToken, 5 * secondsPerMinute)
        return reply.redirect(back + appToken, 303)
      } catch (error) {
        if (error instanceof HttpError) return sendForm(reply, request.body, error.message, error.statusCode)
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
