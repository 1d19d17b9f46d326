import compress from '@fastify/compress'
import fastify, { LogController, type FastifyInstance } from 'fastify'
import { mkdirSync } from 'node:fs'
import { join } from 'node:path'
import type { Writable } from 'node:stream'
import { setTimeout } from 'node:timers/promises'
import { admin } from './admin.ts'
import { client } from './client.ts'
import { components } from './components.ts'
import { checkAccess } from './core/access.ts'
import type { Wait } from './core/attempts.ts'
import { openDatabase, type Database } from './core/database.ts'
import { tellStaleNames } from './core/directory.ts'
import { setHeaders } from './core/headers.ts'
import { logging, logRequests } from './core/log.ts'
import { createReadyAnswers, type ReadyAnswers } from './core/readyAnswers.ts'
import { answerFailures } from './core/refusal.ts'
import { createSignIn, type SignIn } from './core/signIn.ts'
import { directory } from './directory.ts'
import { error } from './error.ts'
import { feedback } from './feedback.ts'
import { gettext } from './gettext.ts'
import { identity } from './identity.ts'
import { quorl } from './quorl.ts'
import type { Settings } from './settings.ts'
import { templates } from './templates.ts'
import { login } from './user/login.ts'
import { newPassword } from './user/newPassword.ts'
import { session } from './user/session.ts'
import { settings } from './user/settings.ts'

/** What answers: one file or folder for each first word of a path. */
const routes = [
  admin,
  client,
  components,
  directory,
  error,
  feedback,
  gettext,
  identity,
  login,
  newPassword,
  quorl,
  session,
  settings,
  templates,
]

declare module 'fastify' {
  interface FastifyInstance {
    settings: Settings
    db: Database
    readyAnswers: ReadyAnswers
    signIn: SignIn
  }
}

/** `wait` and `logStream` are for tests. */
export async function createApp(
  settings: Settings,
  { wait = setTimeout, logStream }: { wait?: Wait; logStream?: Writable } = {},
): Promise<FastifyInstance> {
  mkdirSync(settings.dataDir, { recursive: true })
  const db = openDatabase(join(settings.dataDir, 'hotel.sqlite'))

  const app = fastify({
    logger: logging(settings.logLevel, logStream),
    logController: new LogController({ disableRequestLogging: true }),
    // A proxy on this machine, the usual way to HTTPS, tells who really asks.
    trustProxy: 'loopback',
    ajv: { customOptions: { coerceTypes: false, removeAdditional: false, useDefaults: false } },
  })
  app.decorate('settings', settings)
  app.decorate('db', db)
  app.decorate('readyAnswers', createReadyAnswers())
  app.decorate('signIn', createSignIn(db, wait))
  app.addHook('onClose', async () => db.close())

  logRequests(app)
  setHeaders(app)
  answerFailures(app)
  checkAccess(app)
  tellStaleNames(app)
  await app.register(compress, { encodings: ['br', 'gzip'], globalDecompression: false })
  for (const route of routes) app.register(route)
  await app.ready()
  return app
}
