import { writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { onTestFinished } from 'vitest'
import { createApp } from '../app.ts'
import { readSettings } from '../settings.ts'
import { temporaryFolder } from '../testing/fixture.ts'
import { createFirstQuorl } from './firstQuorl.ts'
import { importHotels } from './importHotels.ts'

/**
 * Creates a hotel without demo data. Each call of `start` simulates a server start with these rows in the hotel file.
 */
export async function createHotelWithFile() {
  const DATA_DIR = temporaryFolder()
  const settings = readSettings({ DATA_DIR, DEMO: 'none', LOG_LEVEL: 'silent' })
  const app = await createApp(settings)
  onTestFinished(() => app.close())
  return {
    app,
    db: app.db,
    folder: DATA_DIR,
    /** Imports a hotel file with these rows, and returns the mistakes in it. */
    async start(...rows: string[]) {
      await createFirstQuorl(app.db, settings)
      const file = join(DATA_DIR, 'hotel.csv')
      writeFileSync(file, rows.join('\n'))
      return (await importHotels(app, file))[0]!.mistakes
    },
  }
}
