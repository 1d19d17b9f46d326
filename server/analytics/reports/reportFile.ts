import type { FastifyInstance } from 'fastify'
import { readdir, rm } from 'node:fs/promises'
import { join } from 'node:path'

const folderOf = ({ settings }: FastifyInstance) => join(settings.dataDir, 'reports')

/** Returns the path of the file that a report run has created. */
export const reportFile = (app: FastifyInstance, run: { ID: number }) => join(folderOf(app), String(run.ID))

/**
 * Deletes report files that belong to no run: their user or hotel was deleted, or the server was killed at the wrong
 * moment.
 */
export async function sweepReports(app: FastifyInstance) {
  const names = await readdir(folderOf(app))
  const orphaned = app.db.all<{ name: string }>(
    'SELECT value AS name FROM json_each(?) WHERE CAST(value AS INTEGER) NOT IN (SELECT ID FROM reportRuns)',
    JSON.stringify(names),
  )
  for (const { name } of orphaned) await rm(join(folderOf(app), name), { force: true })
}
