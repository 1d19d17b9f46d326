import { mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import './clock.ts'
import { startHost } from './server.ts'

/** Fills a data folder with the demo hotels. Each test starts with a copy of it. */
export default async function seed() {
  const folder = mkdtempSync(join(tmpdir(), 'hotel-seed-'))
  const host = startHost()
  await host.open(folder)
  await host.close()
  host.end()
  process.env.SEED = folder
  return () => rmSync(folder, { recursive: true, force: true })
}
