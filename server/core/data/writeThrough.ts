import { open } from 'node:fs/promises'

/** Comes back when what is in this file, or the names in this folder, would outlive a power cut. */
export async function writeThrough(path: string) {
  // There a path can't be written through once it is closed, and a folder never.
  if (process.platform === 'win32') return
  const handle = await open(path)
  try {
    await handle.sync()
  } finally {
    await handle.close()
  }
}
