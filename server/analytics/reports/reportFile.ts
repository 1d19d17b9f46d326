import type { FastifyInstance } from 'fastify'
import { readdir, rm } from 'node:fs/promises'
import { join } from 'node:path'

const folderOf = ({ settings }: FastifyInstance) => join(settings.dataDir, 'reports')

/** Where the file of a run lies. */
export const reportFile = (app: FastifyInstance, run: { ID: number }) => join(folderOf(app), String(run.ID))

/** Deletes the files of runs that are gone: with their people or hotels, or just before the server was killed. */
export async function sweepReports(app: FastifyInstance) {
  const names = await readdir(folderOf(app))
  const gone = app.db.all<{ name: string }>(
    'SELECT value AS name FROM json_each(?) WHERE CAST(value AS INTEGER) NOT IN (SELECT ID FROM reportRuns)',
    JSON.stringify(names),
  )
  for (const { name } of gone) await rm(join(folderOf(app), name), { force: true })
}
