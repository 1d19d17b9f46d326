import compress from '@fastify/compress'
import multipart from '@fastify/multipart'
import fastify, { LogController, type FastifyInstance } from 'fastify'
import type { Writable } from 'node:stream'
import { setTimeout } from 'node:timers/promises'
import { checkAccess } from './core/org/access.ts'
import { makeRoutesIdempotent } from './core/requests/idempotency.ts'
import type { Wait } from './core/accounts/attempts.ts'
import { checkBodies } from './core/requests/bodies.ts'
import { openDatabase, type Database } from './core/data/database.ts'
import { createDataFolder } from './core/data/dataFolder.ts'
import { sendStaleNames } from './core/org/directory.ts'
import { everyMinute } from './core/time/everyMinute.ts'
import { limitPipelining } from './core/requests/limitPipelining.ts'
import { setHeaders } from './core/requests/headers.ts'
import { logging, logRequests } from './core/requests/log.ts'
import { deleteOldMails, writeMailFile, type SendMail } from './core/sending/mail.ts'
import { createOutbox } from './core/sending/outbox.ts'
import { createPinCheck, type PinCheck } from './core/accounts/pins.ts'
import { createResponseCache, type ResponseCache } from './core/requests/responseCache.ts'
import { handleErrors } from './core/httpError.ts'
import { limitRequests } from './core/requests/limitRequests.ts'
import { createSignIn, type SignIn } from './core/accounts/signIn.ts'
import { writeSessions } from './core/accounts/unwrittenSessions.ts'
import { validateLater } from './core/requests/validation.ts'
import { createWebPush, type WebPush } from './core/sending/webPush.ts'
import { secondsPerHour, secondsPerMinute } from './core/time/time.ts'
import { makeReport } from './analytics/reports/makeReport.ts'
import { routes } from './registerAreas.ts'
import { parseLongTexts } from './entries/parseLongTexts.ts'
import { startPostNotifications } from './posts/notify.ts'
import { createReportRenderer } from './reportRenderer.ts'
import { migrations } from './schema.ts'
import { keepSearchIndexed } from './search/keepSearchIndexed.ts'
import type { Settings } from './settings.ts'
import { sendPushMessages } from './account/push/sendPushMessages.ts'

declare module 'fastify' {
  interface FastifyInstance {
    settings: Settings
    db: Database
    responseCache: ResponseCache
    signIn: SignIn
    checkPin: PinCheck
    sendMail: SendMail
    webPush: WebPush
  }
}

const shutdownTimeoutMs = 3000

/** Parts of the server that tests can replace. */
interface TestOverrides {
  wait?: Wait
  logStream?: Writable
  /** Whether to render reports in the main thread, where the clock of the test applies. */
  rendersReportsHere?: boolean
}

export async function createApp(
  settings: Settings,
  { wait = setTimeout, logStream, rendersReportsHere }: TestOverrides = {},
): Promise<FastifyInstance> {
  const db = openDatabase(createDataFolder(settings.dataDir), migrations)

  const app = fastify({
    logger: logging(settings.logLevel, logStream),
    logController: new LogController({ disableRequestLogging: true }),
    // Close the connection if the body of a request stops arriving. The limit for the whole request is much higher,
    // since large files take long on a slow connection.
    connectionTimeout: 2 * secondsPerMinute * 1000,
    requestTimeout: secondsPerHour * 1000,
    // No timeout for the start: after a downtime, there is much to catch up on, and some machines are slow.
    pluginTimeout: 0,
    // A proxy on this machine, the usual setup for HTTPS, passes on the address of the client.
    trustProxy: 'loopback',
  })
  app.setValidatorCompiler(validateLater)
  app.decorate('settings', settings)
  app.decorate('db', db)
  app.decorate('responseCache', createResponseCache())
  app.decorate('reports', new Map())
  if (rendersReportsHere) app.decorate('makeReport', (run, schedule) => makeReport(app, run, schedule))
  else app.decorate('makeReport', createReportRenderer(app))
  app.decorate('signIn', createSignIn(app, wait))
  app.decorate('checkPin', createPinCheck(db, wait))
  // Without a mail server, mails are stored as files.
  if (settings.smtpUrl) app.decorate('sendMail', createOutbox(app, settings.smtpUrl))
  else app.decorate('sendMail', (mail, key) => writeMailFile(app, mail, key))
  app.decorate('webPush', createWebPush(settings))
  app.addHook('preClose', async () => {
    // Don't wait for this: requests in progress have some time to end.
    void setTimeout(shutdownTimeoutMs, undefined, { ref: false }).then(() => app.server.closeAllConnections())
  })
  app.addHook('onClose', async () => db.close())
  keepSearchIndexed(app)

  limitPipelining(app)
  logRequests(app)
  setHeaders(app)
  handleErrors(app)
  checkAccess(app)
  limitRequests(app)
  checkBodies(app)
  makeRoutesIdempotent(app)
  parseLongTexts(app)
  sendStaleNames(app)
  startPostNotifications(app, sendPushMessages(app))
  everyMinute(app, 'Writing sessions', () => writeSessions(db))
  deleteOldMails(app)
  await app.register(compress, { encodings: ['br', 'gzip'], globalDecompression: false })
  await app.register(multipart, { limits: { fileSize: settings.uploadLimit, files: 1, fields: 50, fieldSize: 10_000 } })
  for (const route of routes) app.register(route)
  await app.ready()
  return app
}
