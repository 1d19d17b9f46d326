import type { FastifyInstance } from 'fastify'

const contentSecurityPolicy = [
  "default-src 'self'",
  // The reader of barcodes is WebAssembly.
  "script-src 'self' 'wasm-unsafe-eval'",
  "style-src 'self' 'unsafe-inline'",
  "img-src 'self' data: blob: https:",
  "font-src 'self' data:",
  "frame-src 'self' https:",
  'media-src * data: blob:',
  "object-src 'none'",
  "base-uri 'self'",
  // The identity provider's form ends in the phone app.
  "form-action 'self' stavora:",
  "frame-ancestors 'self'",
].join('; ')

/** Answers stay out of every cache, unless a route says how long they keep. */
export function setHeaders(app: FastifyInstance) {
  app.addHook('onRequest', async (_request, reply) => {
    reply.headers({
      'cache-control': 'no-store',
      'content-security-policy': contentSecurityPolicy,
      // By it the app knows the day, and Node's own doesn't follow the clock that tests set.
      date: new Date().toUTCString(),
      'referrer-policy': 'same-origin',
      'x-content-type-options': 'nosniff',
    })
  })
  // Only what opens as a page heeds it, and in most answers it would be the longest part.
  app.addHook('onSend', async (_request, reply) => {
    const opensAsPage = !/^(application\/json|image\/(?!svg))/.test(String(reply.getHeader('content-type')))
    if (!opensAsPage) reply.removeHeader('content-security-policy')
  })
}
