import type { FastifyInstance } from 'fastify'
import type { Database } from '../core/data/database.ts'
import { readSheet } from '../core/paper/readSheet.ts'
import { directoryChanged, nameStale } from '../core/house/directory.ts'
import { treeChanged } from '../core/house/trees.ts'
import { routinesOf, settingsOf } from '../operations/module.ts'
import { rulesChanged } from '../operations/planning/planDay.ts'
import { arrangeGroups, type Routines } from './arrangeGroups.ts'
import { arrangePlaces } from './arrangePlaces.ts'
import { readHotel, type HotelFile } from './hotelFile.ts'

const limits = { rows: 10_000, signs: 1_000_000 }

/** The hotel that has no demo is the first and only one. */
const quorlID = 1

/**
 * Makes the hotel what its file says. Gives the mistakes in the file: with any, all stays as it was. Whatever fails here
 * doesn't keep people from their work.
 */
export async function arrangeHotel(app: FastifyInstance, file: string): Promise<string[]> {
  if (app.db.get('SELECT 1 FROM users WHERE isDemo = 1'))
    return ['This data folder holds the demo. Set DATA_DIR to an empty one']
  try {
    const sheet = await readSheet(file, limits)
    if (sheet === 'unreadable') return ['It can’t be read. Please save it as XLSX or CSV']
    if (sheet === 'tooLong') return [`It has more than ${limits.rows} rows`]
    const hotel = readHotel(sheet.rows)
    if (Array.isArray(hotel)) return hotel
    app.db.transaction(() => arrange(app, hotel))
    return []
  } catch (error) {
    const { code, stack } = error as NodeJS.ErrnoException
    return [code === 'ENOENT' ? 'There is no such file' : (stack ?? String(error))]
  }
}

/** How rooms are looked after: with all that the file may hold to be seen. */
function openRooms(db: Database): Routines {
  const settings = settingsOf(db, quorlID, 'housekeeping')
  const basicSettings = { ...settings.basicSettings, enableCommonAreas: true, showUnassignedInOverview: true }
  db.run(
    "UPDATE workModules SET settings = ? WHERE quorlID = ? AND flavour = 'housekeeping'",
    JSON.stringify({ ...settings, basicSettings }),
    quorlID,
  )
  const routines = routinesOf(db, quorlID, 'housekeeping')
  const find = (wanted: string) => routines.find(({ type }) => type === wanted)!.ID
  return { clean: find('housekeeping'), inspect: find('inspection') }
}

function arrange(app: FastifyInstance, { groups, places }: HotelFile) {
  const { db } = app
  const routines = openRooms(db)
  arrangeGroups(db, quorlID, groups, routines)
  arrangePlaces(db, quorlID, places, routines)
  // Where nobody inspects, a room is ready when it is clean.
  db.run(
    `UPDATE settingGroups SET isActive = EXISTS (SELECT 1 FROM routineGroups WHERE routineID = ?1) WHERE routineID = ?1`,
    routines.inspect,
  )
  rulesChanged(db, quorlID)
  treeChanged(app, 'locations', [quorlID])
  directoryChanged(app, [quorlID])
  nameStale(db, ['rights', 'figures'], [quorlID])
}
