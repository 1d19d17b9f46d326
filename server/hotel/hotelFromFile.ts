import type { Flavour } from '../../api/operations/works/rooms.ts'
import type { BasicSettings } from '../../api/operations/works/settings.ts'
import type { FastifyInstance } from 'fastify'
import { existsSync } from 'node:fs'
import { dirname, resolve } from 'node:path'
import type { Database } from '../core/data/database.ts'
import { readSheets } from '../core/paper/readSheet.ts'
import { directoryChanged, nameStale } from '../core/house/directory.ts'
import { treeChanged } from '../core/house/trees.ts'
import { textsOf } from '../core/texts.ts'
import { localTime, momentOf } from '../core/time/localTime.ts'
import { day, unixNow } from '../core/time/time.ts'
import { routineNames, routinesOf, settingsOf, usualSettings } from '../operations/module.ts'
import { rulesChanged } from '../operations/works/days.ts'
import { nameStayList } from '../operations/pms/stayLists.ts'
import { arrangeGroups, type Routines } from './arrangeGroups.ts'
import { arrangePlaces } from './arrangePlaces.ts'
import { equip, trees } from './equip.ts'
import { languageIn, languageNames, readHotel, type FileSettings, type HotelFile } from './hotelFile.ts'
import { newsOf, rowsNow } from './news.ts'
import { translateFirstWords } from './ownWords.ts'
import { drawLogo, takeLook } from './takeLook.ts'
import { giveUsualLists, renewRecipients, type GroupsOfDuties } from './usualLists.ts'

const limits = { rows: 10_000, signs: 1_000_000 }

export interface ReadFile {
  /** As far as it can be read. */
  hotel?: HotelFile
  mistakes: string[]
}

export async function readHotelFile(file: string, dataDir: string): Promise<ReadFile> {
  try {
    let sheets = await readSheets(file, limits)
    if (typeof sheets !== 'string' && sheets[0]!.isOlder) {
      const language = languageIn(sheets)
      if (!language)
        return {
          mistakes: [
            `Some of its letters can’t be told. Save it as XLSX or as "CSV UTF-8", or write its language into the row "Language": ${languageNames}`,
          ],
        }
      sheets = await readSheets(file, limits, { languages: [language] })
    }
    if (sheets === 'unreadable') return { mistakes: ['It can’t be read. Please save it as XLSX or CSV'] }
    if (sheets === 'tooLong') return { mistakes: [`It has more than ${limits.rows} rows`] }
    const { hotel, mistakes } = readHotel(sheets)
    const { settings } = hotel
    if (settings.logo) {
      const address = await drawLogo(dataDir, file, settings.logo)
      if (!address) mistakes.push(`Beside the file there is no picture "${settings.logo}"`)
      settings.logo = address
    }
    if (settings.stays) settings.stays = resolve(dirname(file), settings.stays)
    return { hotel, mistakes }
  } catch (error) {
    return { mistakes: [explain(error as NodeJS.ErrnoException)] }
  }
}

export const explain = ({ code, stack, message }: NodeJS.ErrnoException) =>
  code === 'ENOENT' ? 'There is no such file' : (stack ?? message)

/** Makes the hotel what its file says, and tells what has changed by it. */
export function arrangeHotel(app: FastifyInstance, quorlID: number, hotel: HotelFile): string[] {
  const before = rowsNow(app.db, quorlID)
  arrange(app, quorlID, hotel)
  const { stays } = hotel.settings
  nameStayList(app.db, quorlID, stays || null)
  const news = newsOf(hotel, before, rowsNow(app.db, quorlID))
  return stays && !existsSync(stays) ? [...news, `There is no list of stays yet: ${stays}`] : news
}

/**
 * Phones go by their own clocks: tasks that repeat come at the hours that people meant, though the hotel's were wrong. Where
 * that is on the other side of midnight, only daily ones can: others would come on a wrong day.
 */
function keepHours(db: Database, quorlID: number, former: string, timezone: string) {
  const now = unixNow()
  db.run(
    `UPDATE tasks SET seconds = (seconds + ?1 + ?3) % ?3
     WHERE quorlID = ?2 AND (repeatType = 'daily' OR repeatType != 'noRepeat' AND seconds + ?1 BETWEEN 0 AND ?3 - 1)`,
    momentOf(localTime(now, timezone), former) - now,
    quorlID,
    day,
  )
}

/** What bears the hotel's name follows it, and what is written in its language. */
function takeSettings(app: FastifyInstance, quorlID: number, settings: FileSettings) {
  const { db } = app
  const former = db.get<Required<FileSettings>>('SELECT name, timezone, language FROM quorls WHERE ID = ?', quorlID)!
  const { name, kind, timezone, language } = { ...former, kind: 'hotel', ...settings }
  db.update('quorls', quorlID, { name, kind, timezone, language })
  // The search reads all entries of a tree again when its name is written.
  if (name !== former.name) {
    const renamed = [name, quorlID, former.name] as const
    db.run('UPDATE treeNodes SET name = ? WHERE quorlID = ? AND parentID IS NULL AND name = ?', ...renamed)
    db.run('UPDATE calendars SET name = ? WHERE quorlID = ? AND userID IS NULL AND name = ?', ...renamed)
  }
  if (timezone !== former.timezone) keepHours(db, quorlID, former.timezone, timezone)
  if (language !== former.language) translateFirstWords(db, quorlID, former.language, language)
  takeLook(db, quorlID, settings)
  equip(db, app.settings, quorlID)
}

function setBasics(db: Database, quorlID: number, flavour: Flavour, basics: BasicSettings) {
  const settings = settingsOf(db, quorlID, flavour)
  const basicSettings = { ...settings.basicSettings, ...basics }
  db.run(
    'UPDATE workModules SET settings = ? WHERE quorlID = ? AND flavour = ?',
    JSON.stringify({ ...settings, basicSettings }),
    quorlID,
    flavour,
  )
}

function openRooms(db: Database, quorlID: number): Routines {
  setBasics(db, quorlID, 'housekeeping', usualSettings)
  const { language } = db.get<{ language: string }>('SELECT language FROM quorls WHERE ID = ?', quorlID)!
  const names = routineNames(textsOf(language))
  const routines = routinesOf(db, quorlID)
  for (const { ID, type } of routines) db.update('routines', ID, { name: names[type] })
  const find = (wanted: string) => routines.find(({ type }) => type === wanted)!.ID
  return { clean: find('housekeeping'), inspect: find('inspection') }
}

/** Besides administrators, those who know the machines put right what somebody has misread. */
function openMeters(db: Database, quorlID: number, { technics = [], management = [] }: GroupsOfDuties) {
  const admins = db.all<{ ID: number }>(
    "SELECT ID FROM groups WHERE quorlID = ? AND name = 'Admin' AND NOT isPublic",
    quorlID,
  )
  const groups = [...admins.map(({ ID }) => ID), ...technics, ...management]
  setBasics(db, quorlID, 'ppm', { allowEditMeasurements: groups.map(ID => `g_${ID}`) })
}

function arrange(app: FastifyInstance, quorlID: number, { settings, groups, places }: HotelFile) {
  const { db } = app
  takeSettings(app, quorlID, settings)
  const routines = openRooms(db, quorlID)
  const groupsOfDuties = arrangeGroups(db, quorlID, groups, routines)
  arrangePlaces(db, quorlID, places, routines)
  giveUsualLists(db, quorlID, groupsOfDuties)
  renewRecipients(db, quorlID, groupsOfDuties)
  if (groups.length) openMeters(db, quorlID, groupsOfDuties)
  // Where nobody inspects, a room is ready when it is clean.
  db.run(
    `UPDATE settingGroups SET isActive = EXISTS (SELECT 1 FROM routineGroups WHERE routineID = ?1) WHERE routineID = ?1`,
    routines.inspect,
  )
  rulesChanged(db, quorlID)
  for (const tree of trees) treeChanged(app, tree, [quorlID])
  directoryChanged(app, [quorlID])
  nameStale(db, ['rights', 'figures', 'calendar'], [quorlID])
}
