import type { FastifyInstance } from 'fastify'
import { once } from 'node:events'
import { createServer } from 'node:net'
import { networkInterfaces } from 'node:os'
import { join } from 'node:path'
import { createApp } from './app.ts'
import { listeningUrl } from './core/requests/address.ts'
import { isWriteError } from './core/data/isWriteError.ts'
import { lockDataFolder } from './core/data/dataFolder.ts'
import { prepareDemo } from './demo/index.ts'
import { createFirstQuorl } from './hotel/firstQuorl.ts'
import { importHotels } from './hotel/importHotels.ts'
import { readSettings, InvalidSettings, type Settings } from './settings.ts'

/** Explains why the server can't start. */
function describeError(error: NodeJS.ErrnoException & { port?: number }): string {
  if (error instanceof InvalidSettings) return error.message
  const { code, port } = error
  if (code === 'EADDRINUSE') return `Port ${port} is taken. Choose another one, such as PORT=${port! + 1}.`
  if (code === 'EACCES' && port) return `Port ${port} is not allowed here. Choose one above 1023.`
  if (code === 'EACCES' || isWriteError(error)) {
    return `Nothing can be written to ${process.env.DATA_DIR || 'data'}: ${error.message}`
  }
  return error.stack ?? String(error)
}

/** Returns the addresses of the server for phones in the same network, if it listens there. */
function addressesForPhones(app: FastifyInstance): string[] {
  if (!['0.0.0.0', '::'].includes(app.settings.host)) return []
  const { port } = new URL(listeningUrl(app))
  const addresses = Object.values(networkInterfaces()).flatMap(interfaceAddresses => interfaceAddresses ?? [])
  const reachableAddresses = addresses.filter(({ family, internal }) => family === 'IPv4' && !internal)
  return reachableAddresses.map(({ address }) => `http://${address}:${port}/`)
}

/**
 * Makes sure that no other server uses these data, before anything is changed. Older versions don't lock the data
 * folder, so only the occupied port reveals them.
 */
async function requireExclusiveAccess({ port, host, dataDir }: Settings) {
  const probe = createServer().listen(port, host)
  await once(probe, 'listening')
  probe.close()
  await once(probe, 'close')
  if (!lockDataFolder(dataDir)) throw new InvalidSettings(`Another server is at work with the data in ${dataDir}.`)
}

try {
  const settings = readSettings(process.env)
  await requireExclusiveAccess(settings)
  const app = await createApp(settings)
  for (const signal of ['SIGINT', 'SIGTERM'] as const)
    process.once(signal, () => void app.close().then(() => process.exit()))
  await app.listen({ port: settings.port, host: settings.host })
  // Create the first hotel only after the server is listening: a generated password is shown only once, and would be
  // lost if the port were taken.
  const signIn = (await createFirstQuorl(app.db, settings)) ?? (await prepareDemo(app.db, settings))
  const results = settings.hotelFile ? await importHotels(app, settings.hotelFile) : []
  const phoneHints = addressesForPhones(app).map(address => `On a phone in the same network open ${address}\n\n`)
  const mailHint = settings.smtpUrl
    ? ''
    : `\nMails stay here, in ${join(settings.dataDir, 'mail')}. SMTP_URL names a mail server.\n`
  // Scripts read the address from this output: it needs a line of its own.
  console.log(
    `\nThe hotel server is ready. Open\n\n${listeningUrl(app)}\n\n${phoneHints.join('')}${signIn}\n${mailHint}`,
  )
  for (const { file, news, mistakes } of results) {
    if (news) console.log([`Read from ${file}:`, ...(news.length ? news : ['Nothing new']), ''].join('\n'))
    if (mistakes) console.error([`${file} was not applied, because it has errors:`, ...mistakes, ''].join('\n'))
  }
} catch (error) {
  console.error(describeError(error as NodeJS.ErrnoException))
  process.exit(1)
}
