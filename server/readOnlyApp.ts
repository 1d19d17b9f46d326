import fastify, { type FastifyInstance } from 'fastify'
import { openReadOnly } from './core/data/database.ts'
import { databaseFile } from './core/data/dataFolder.ts'
import { validateLater } from './core/requests/validation.ts'
import { routes } from './registerAreas.ts'
import type { Settings } from './settings.ts'

/**
 * Creates an app with read access only, for worker threads that render files. It listens to no requests, and runs no
 * scheduled jobs, since it never becomes ready.
 */
export async function createReadOnlyApp(settings: Settings): Promise<FastifyInstance> {
  const app = fastify()
  app.setValidatorCompiler(validateLater)
  app.decorate('settings', settings)
  app.decorate('db', openReadOnly(databaseFile(settings.dataDir)))
  app.decorate('reports', new Map())
  for (const route of routes) app.register(route)
  await app.after()
  return app
}
