import type { FastifyInstance, FastifyReply, FastifyRequest } from 'fastify'
import type { Texts } from '../texts.ts'
import { waitForTurn } from './limitRequests.ts'

/** HTML that must not be escaped again. */
class Markup {
  text: string
  constructor(text: string) {
    this.text = text
  }
}

const entities: Record<string, string> = { '&': '&amp;', '<': '&lt;', '>': '&gt;', '"': '&quot;', "'": '&#39;' }

/** Escapes a text for HTML. */
export const escapeHtml = (text: string): string => text.replace(/[&<>"']/g, sign => entities[sign]!)

const escape = (value: unknown): string => (value instanceof Markup ? value.text : escapeHtml(String(value ?? '')))

/** Template tag for HTML. Inserted values are escaped. */
export const html = (parts: TemplateStringsArray, ...values: unknown[]) =>
  new Markup(String.raw({ raw: parts }, ...values.map(escape)))

const style = `
  * { box-sizing: border-box }
  body { margin: 0; background: #f3f5f7; color: #17202b; font: 16px/1.5 system-ui, sans-serif }
  main { max-width: 420px; margin: 0 auto; padding: 12vh 20px 40px }
  h1 { font-size: 26px; line-height: 1.25; margin: 0 0 8px }
  p { margin: 0 0 16px; color: #5a6675 }
  label { display: block; margin: 16px 0 4px; font-weight: 600 }
  input, textarea { width: 100%; min-height: 48px; padding: 10px 12px; font: inherit; color: inherit;
    background: #fff; border: 1px solid #7b8794; border-radius: 10px }
  input[readonly] { background: #eceff3 }
  textarea { min-height: 160px }
  button { width: 100%; min-height: 48px; margin-top: 24px; font: inherit; font-weight: 600;
    color: #fff; background: #0b6b62; border: 0; border-radius: 10px; cursor: pointer }
  :focus-visible { outline: 3px solid #1f5fa8; outline-offset: 2px }
  a { color: #0b6b62 }
  [role=alert] { padding: 12px; color: #b3261e; background: #fdecea; border-radius: 10px }
`

/** Sends a simple HTML page, for steps that take place outside of the app. */
export function sendPage(reply: FastifyReply, { locale }: Texts, title: string, content: Markup, status = 200) {
  const page = html`
    <!doctype html>
    <html lang="${new Intl.Locale(locale).baseName}">
      <head>
        <meta charset="utf-8" />
        <meta name="viewport" content="width=device-width" />
        <title>${title}</title>
        <style>
          ${new Markup(style)}
        </style>
      </head>
      <body>
        <main>
          <h1>${title}</h1>
          ${content}
        </main>
      </body>
    </html>
  `
  return reply.code(status).type('text/html; charset=utf-8').send(page.text)
}

/** Renders an error message above a form, or nothing without an error. */
export const alert = (error?: string) =>
  error
    ? html`
        <p role="alert">${error}</p>
      `
    : ''

/** Maximum number of fields in an HTML form. No form of the app has that many. */
const maxFields = 20

/** Lets the routes of this plugin accept HTML forms. All other routes accept only JSON. */
export function acceptForms(app: FastifyInstance) {
  app.addContentTypeParser(
    'application/x-www-form-urlencoded',
    { parseAs: 'string' },
    async (request: FastifyRequest, body: string) => {
      await waitForTurn(request)
      return Object.fromEntries(new URLSearchParams(body.split('&', maxFields).join('&')))
    },
  )
}
