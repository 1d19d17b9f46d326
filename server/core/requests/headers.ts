import type { FastifyInstance } from 'fastify'

const contentSecurityPolicy = [
  "default-src 'self'",
  // The barcode reader needs WebAssembly.
  "script-src 'self' 'wasm-unsafe-eval'",
  "style-src 'self' 'unsafe-inline'",
  "img-src 'self' data: blob: https:",
  "font-src 'self' data:",
  "frame-src 'self' https:",
  'media-src * data: blob:',
  "object-src 'none'",
  "base-uri 'self'",
  // After a sign-in, the identity provider's form redirects to the phone app.
  "form-action 'self' stavora:",
  "frame-ancestors 'self'",
].join('; ')

/** Sets the default response headers. Responses aren't cached, unless a route sets a lifetime. */
export function setHeaders(app: FastifyInstance) {
  app.addHook('onRequest', async (_request, reply) => {
    reply.headers({
      'cache-control': 'no-store',
      'content-security-policy': contentSecurityPolicy,
      // The app reads the current date from this header. Set it here, because Node's own header would ignore the fake
      // clock of tests.
      date: new Date().toUTCString(),
      'referrer-policy': 'same-origin',
      'x-content-type-options': 'nosniff',
    })
  })
  // JSON and pictures don't need the content security policy. It would be the longest part of most responses.
  app.addHook('onSend', async (_request, reply) => {
    const opensAsPage = !/^(application\/json|image\/(?!svg))/.test(String(reply.getHeader('content-type')))
    if (!opensAsPage) reply.removeHeader('content-security-policy')
  })
}
