import fastify, { type FastifyInstance } from 'fastify'
import { openToRead } from './core/data/database.ts'
import { databaseFile } from './core/data/dataFolder.ts'
import { validateLater } from './core/requests/validation.ts'
import { routes } from './areas.ts'
import type { Settings } from './settings.ts'

/**
 * All that can be read and printed, for a thread that makes files. Nobody asks it anything, and since it is never ready,
 * its clocks stand still.
 */
export async function createReadingApp(settings: Settings): Promise<FastifyInstance> {
  const app = fastify()
  app.setValidatorCompiler(validateLater)
  app.decorate('settings', settings)
  app.decorate('db', openToRead(databaseFile(settings.dataDir)))
  app.decorate('reports', new Map())
  for (const route of routes) app.register(route)
  await app.after()
  return app
}
