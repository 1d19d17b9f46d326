import compress from '@fastify/compress'
import fastify, { LogController, type FastifyInstance } from 'fastify'
import { mkdirSync } from 'node:fs'
import { join } from 'node:path'
import type { Writable } from 'node:stream'
import { setTimeout } from 'node:timers/promises'
import { activities } from './activities.ts'
import { admin } from './admin/index.ts'
import { api } from './api.ts'
import { attachements } from './attachements.ts'
import { client } from './client.ts'
import { components } from './components.ts'
import { checkAccess } from './core/access.ts'
import type { Wait } from './core/attempts.ts'
import { openDatabase, type Database } from './core/database.ts'
import { tellStaleNames } from './core/directory.ts'
import { setHeaders } from './core/headers.ts'
import { logging, logRequests } from './core/log.ts'
import { createReadyAnswers, type ReadyAnswers } from './core/readyAnswers.ts'
import { createPinCheck, type PinCheck } from './core/pins.ts'
import { answerFailures } from './core/refusal.ts'
import { createSignIn, type SignIn } from './core/signIn.ts'
import { dashboard } from './dashboard.ts'
import { directory } from './directory.ts'
import { comments } from './entries/comments.ts'
import { reactions } from './entries/reactions.ts'
import { uploads as uploadSessions } from './entries/uploads.ts'
import { error } from './error.ts'
import { feedback } from './feedback.ts'
import { gettext } from './gettext.ts'
import { identity } from './identity.ts'
import { meta } from './meta.ts'
import { news } from './news/index.ts'
import { notifications } from './notifications.ts'
import { placeholder } from './placeholder.ts'
import { proxy } from './proxy.ts'
import { pdf } from './pdf.ts'
import { pushService } from './pushService.ts'
import { quorl } from './quorl.ts'
import { followChanges } from './search/searchIndex.ts'
import { steps } from './schema.ts'
import type { Settings } from './settings.ts'
import { tagCloud } from './tagCloud.ts'
import { sphinxSearch } from './sphinxSearch.ts'
import { tasks } from './tasks/index.ts'
import { templates } from './templates.ts'
import { tipps } from './tipps.ts'
import { trees } from './trees.ts'
import { uploads } from './uploads.ts'
import { user } from './user/index.ts'
import { watchList } from './watchList.ts'

/** What answers: one file or folder for each first word of a path. */
const routes = [
  activities,
  admin,
  api,
  attachements,
  client,
  comments,
  components,
  dashboard,
  directory,
  error,
  feedback,
  gettext,
  identity,
  meta,
  news,
  notifications,
  placeholder,
  proxy,
  pdf,
  pushService,
  quorl,
  reactions,
  tagCloud,
  sphinxSearch,
  tasks,
  templates,
  tipps,
  trees,
  uploads,
  uploadSessions,
  user,
  watchList,
]

declare module 'fastify' {
  interface FastifyInstance {
    settings: Settings
    db: Database
    readyAnswers: ReadyAnswers
    signIn: SignIn
    checkPin: PinCheck
  }
}

/** `wait` and `logStream` are for tests. */
export async function createApp(
  settings: Settings,
  { wait = setTimeout, logStream }: { wait?: Wait; logStream?: Writable } = {},
): Promise<FastifyInstance> {
  mkdirSync(settings.dataDir, { recursive: true })
  const db = openDatabase(join(settings.dataDir, 'hotel.sqlite'), steps)
  db.beforeCommit = () => followChanges(db)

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
  app.decorate('checkPin', createPinCheck(db, wait))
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
