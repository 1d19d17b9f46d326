import type { FastifyInstance } from 'fastify'
import { secondsPerDay } from '../../core/time/time.ts'

const picture = `<svg xmlns="http://www.w3.org/2000/svg" viewBox="0 0 64 36">
  <rect width="64" height="36" fill="#eceff3"/>
  <path d="M20 10h24v16H20zm0 4h24M23 12h.1M25 12h.1" fill="none" stroke="#7b8794" stroke-linecap="round"/>
</svg>`

/** In stored texts, this picture stands for an embedded web page. The parameter `src` has the address of the page. */
export function placeholderRoutes(app: FastifyInstance) {
  app.get('/placeholder.php', { config: { isPublic: true } }, (_request, reply) =>
    reply
      .type('image/svg+xml')
      .header('cache-control', `public, max-age=${30 * secondsPerDay}`)
      .send(picture),
  )
}
