import type { FastifyInstance } from 'fastify'
import { join } from 'node:path'

/** Where the file of a run lies. */
export const reportFile = ({ settings }: FastifyInstance, run: { ID: number }) =>
  join(settings.dataDir, 'reports', String(run.ID))
