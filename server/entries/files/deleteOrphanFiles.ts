import type { FastifyInstance } from 'fastify'
import { readdir, rm } from 'node:fs/promises'
import { join } from 'node:path'
import { isPicture } from '../../core/pictures.ts'
import { deleteStored, filesDir } from './storedFile.ts'

/** Deletes files from the disk that no record refers to any more. */
export async function deleteOrphanFiles({ db, settings: { dataDir } }: FastifyInstance, includeUnfinished = false) {
  const orphans = db.all<{ file: string }>('SELECT file FROM orphanFiles').map(({ file }) => file)
  for (const file of orphans) {
    // The file names of profile pictures include their folder, unlike those of attachments.
    if (isPicture(file)) await rm(join(dataDir, file), { force: true })
    else await deleteStored(dataDir, file)
    db.tryToWrite(() => db.run('DELETE FROM orphanFiles WHERE file = ?', file))
  }
  if (!includeUnfinished) return
  const files = await readdir(filesDir(dataDir))
  for (const file of files.filter(name => name.endsWith('.part'))) await deleteStored(dataDir, file)
}
