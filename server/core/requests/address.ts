import type { FastifyInstance } from 'fastify'

/** The address that the server really listens on. */
export function ownAddress(app: FastifyInstance): string {
  const listening = app.server.address()
  const port = listening && typeof listening === 'object' ? listening.port : app.settings.port
  const everywhere = ['0.0.0.0', '::'].includes(app.settings.host)
  const host = everywhere ? '127.0.0.1' : app.settings.host
  return `http://${host.includes(':') ? `[${host}]` : host}:${port}/`
}

/** What links in mails begin with. Never the host name of a request: whoever sends the request chooses it. */
export const publicAddress = (app: FastifyInstance) => app.settings.publicUrl ?? ownAddress(app)

/** What the addresses on the hotel's own tags begin with, as far as the settings say. */
export const tagHostOf = ({ settings: { publicUrl, tagHost } }: FastifyInstance) =>
  tagHost ?? (publicUrl && `${new URL(publicUrl).host}/tag`)
