import type { FastifyInstance } from 'fastify'

/** The URL that the server listens on. */
export function listeningUrl(app: FastifyInstance): string {
  const listening = app.server.address()
  const port = listening && typeof listening === 'object' ? listening.port : app.settings.port
  const everywhere = ['0.0.0.0', '::'].includes(app.settings.host)
  const host = everywhere ? '127.0.0.1' : app.settings.host
  return `http://${host.includes(':') ? `[${host}]` : host}:${port}/`
}

/** Base URL of links in mails. Never use the request's host header: the client controls it. */
export const publicBaseUrl = (app: FastifyInstance) => app.settings.publicUrl ?? listeningUrl(app)

/** Returns the host and path in the URLs of the hotel's own tags, if they are configured. */
export const tagHostOf = ({ settings: { publicUrl, tagHost } }: FastifyInstance) =>
  tagHost ?? (publicUrl && `${new URL(publicUrl).host}/tag`)
