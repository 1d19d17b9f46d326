import type { FastifyInstance } from 'fastify'

/** The URL that the server listens on. */
export function listeningUrl(app: FastifyInstance): string {
  const socket = app.server.address()
  const port = socket && typeof socket === 'object' ? socket.port : app.settings.port
  const listensEverywhere = ['0.0.0.0', '::'].includes(app.settings.host)
  const host = listensEverywhere ? '127.0.0.1' : app.settings.host
  // URLs need brackets around an IPv6 address.
  const urlHost = host.includes(':') ? `[${host}]` : host
  return `http://${urlHost}:${port}/`
}

/** Base URL of links in mails. Never use the request's host header: the client controls it. */
export const publicBaseUrl = (app: FastifyInstance) => app.settings.publicUrl ?? listeningUrl(app)

/** Returns the host and path in the URLs of the hotel's own tags, if they are configured. */
export const tagHostOf = ({ settings: { publicUrl, tagHost } }: FastifyInstance) =>
  tagHost ?? (publicUrl && `${new URL(publicUrl).host}/tag`)
