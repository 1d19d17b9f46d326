import { writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { onTestFinished } from 'vitest'
import { createApp } from '../app.ts'
import { readSettings } from '../settings.ts'
import { temporaryFolder } from '../testing/fixture.ts'
import { openFirstQuorl } from './firstQuorl.ts'
import { arrangeHotels } from './hotelsFromFiles.ts'

/** A hotel of one's own, which starts anew with each file. */
export async function openOwnHotel() {
  const DATA_DIR = temporaryFolder()
  const settings = readSettings({ DATA_DIR, DEMO: 'none', LOG_LEVEL: 'silent' })
  const app = await createApp(settings)
  onTestFinished(() => app.close())
  return {
    app,
    db: app.db,
    folder: DATA_DIR,
    /** Gives the mistakes. */
    async start(...rows: string[]) {
      await openFirstQuorl(app.db, settings)
      const file = join(DATA_DIR, 'hotel.csv')
      writeFileSync(file, rows.join('\n'))
      return (await arrangeHotels(app, file))[0]!.mistakes
    },
  }
}
