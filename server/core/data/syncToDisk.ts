import { open } from 'node:fs/promises'

/** Resolves when the content of this file, or the file names in this folder, would survive a power cut. */
export async function syncToDisk(path: string) {
  // Windows can't sync a file that is open for reading only, nor a folder.
  if (process.platform === 'win32') return
  const handle = await open(path)
  try {
    await handle.sync()
  } finally {
    await handle.close()
  }
}
