import type { Flavour } from '../../api/operations/works/rooms.ts'
import type { BasicSettings } from '../../api/operations/works/settings.ts'
import type { FastifyInstance } from 'fastify'
import { existsSync } from 'node:fs'
import { dirname, resolve } from 'node:path'
import type { Database } from '../core/data/database.ts'
import { readSheets } from '../core/documents/readSheet.ts'
import { invalidateDirectory, invalidateClientCache } from '../core/org/directory.ts'
import { invalidateTree } from '../core/org/trees.ts'
import { localTime, toUnixTime } from '../core/time/localTime.ts'
import { secondsPerDay, unixNow } from '../core/time/time.ts'
import {
  defaultOperationsSettings,
  defaultRoutineNames,
  routinesOf,
  settingsOf,
} from '../operations/operationsSettings.ts'
import { invalidatePlanningRules } from '../operations/works/days.ts'
import { setStayListPath } from '../operations/pms/stayLists.ts'
import { importGroups, type Routines } from './importGroups.ts'
import { importPlaces } from './importPlaces.ts'
import { provisionQuorls, trees } from './provisionQuorls.ts'
import { findLanguage, languageNames, parseHotel, type FileSettings, type HotelFile } from './hotelFile.ts'
import { summarizeChanges, readCurrentRows } from './summarizeChanges.ts'
import { translateDefaultNames } from './defaultNames.ts'
import { storeLogo, applyBranding } from './branding.ts'
import { addDefaultLists, updateRecipients, type GroupsByDuty } from './defaultLists.ts'

const limits = { rows: 10_000, signs: 1_000_000 }

export interface ReadFile {
  /** Everything that could be read from the file, even if it has mistakes. */
  hotel?: HotelFile
  mistakes: string[]
}

const unknownCharset = `Some of its letters can’t be told. Save it as XLSX or as "CSV UTF-8", or write its language into the row "Language": ${languageNames}`

export async function readHotelFile(file: string, dataDir: string): Promise<ReadFile> {
  try {
    let sheets = await readSheets(file, limits)
    if (typeof sheets !== 'string' && sheets[0]!.isLegacyCharset) {
      // Read the file again with the charset of its language.
      const language = findLanguage(sheets)
      if (!language) return { mistakes: [unknownCharset] }
      sheets = await readSheets(file, limits, { languages: [language] })
    }
    if (sheets === 'unreadable') return { mistakes: ['It can’t be read. Please save it as XLSX or CSV'] }
    if (sheets === 'tooLong') return { mistakes: [`It has more than ${limits.rows} rows`] }
    const { hotel, mistakes } = parseHotel(sheets)
    const { settings } = hotel
    if (settings.logo) {
      const logoUrl = await storeLogo(dataDir, file, settings.logo)
      if (!logoUrl) mistakes.push(`Beside the file there is no picture "${settings.logo}"`)
      settings.logo = logoUrl
    }
    if (settings.stays) settings.stays = resolve(dirname(file), settings.stays)
    return { hotel, mistakes }
  } catch (error) {
    return { mistakes: [describeError(error as NodeJS.ErrnoException)] }
  }
}

export const describeError = ({ code, stack, message }: NodeJS.ErrnoException) =>
  code === 'ENOENT' ? 'There is no such file' : (stack ?? message)

/** Applies the settings, groups and rooms of a hotel file. Returns a summary of the changes. */
export function applyHotelFile(app: FastifyInstance, quorlID: number, hotel: HotelFile): string[] {
  const rowsBefore = readCurrentRows(app.db, quorlID)
  applyFile(app, quorlID, hotel)
  const { stays } = hotel.settings
  setStayListPath(app.db, quorlID, stays || null)
  const summary = summarizeChanges(hotel, rowsBefore, readCurrentRows(app.db, quorlID))
  if (stays && !existsSync(stays)) summary.push(`There is no list of stays yet: ${stays}`)
  return summary
}

/**
 * Shifts the times of repeating tasks when the time zone of the hotel is corrected. Phones showed the intended hours in
 * their own time zone, so these have to stay. If a time moves across midnight, only daily tasks can follow: others
 * would fall on the wrong day.
 */
function shiftTaskTimes(db: Database, quorlID: number, previousTimezone: string, timezone: string) {
  const now = unixNow()
  const shiftSeconds = toUnixTime(localTime(now, timezone), previousTimezone) - now
  db.run(
    `UPDATE tasks SET seconds = (seconds + ?1 + ?3) % ?3
     WHERE quorlID = ?2 AND (repeatType = 'daily' OR repeatType != 'noRepeat' AND seconds + ?1 BETWEEN 0 AND ?3 - 1)`,
    shiftSeconds,
    quorlID,
    secondsPerDay,
  )
}

/**
 * Applies the settings of a hotel file. If the hotel is renamed, trees and calendars of the same name are renamed, too.
 * Default names are translated.
 */
function applySettings(app: FastifyInstance, quorlID: number, settings: FileSettings) {
  const { db } = app
  const previous = db.get<Required<FileSettings>>('SELECT name, timezone, language FROM quorls WHERE ID = ?', quorlID)!
  const { name, kind, timezone, language } = { ...previous, kind: 'hotel', ...settings }
  db.update('quorls', quorlID, { name, kind, timezone, language })
  // Only write the name if it has changed, since this makes the search index all entries of the tree again.
  if (name !== previous.name) {
    const values = [name, quorlID, previous.name] as const
    db.run('UPDATE treeNodes SET name = ? WHERE quorlID = ? AND parentID IS NULL AND name = ?', ...values)
    db.run('UPDATE calendars SET name = ? WHERE quorlID = ? AND userID IS NULL AND name = ?', ...values)
  }
  if (timezone !== previous.timezone) shiftTaskTimes(db, quorlID, previous.timezone, timezone)
  if (language !== previous.language) translateDefaultNames(db, quorlID, previous.language, language)
  applyBranding(db, quorlID, settings)
  provisionQuorls(db, app.settings, quorlID)
}

function setBasicSettings(db: Database, quorlID: number, flavour: Flavour, basics: BasicSettings) {
  const settings = settingsOf(db, quorlID, flavour)
  const basicSettings = { ...settings.basicSettings, ...basics }
  db.run(
    'UPDATE workModules SET settings = ? WHERE quorlID = ? AND flavour = ?',
    JSON.stringify({ ...settings, basicSettings }),
    quorlID,
    flavour,
  )
}

function configureHousekeeping(db: Database, quorlID: number): Routines {
  setBasicSettings(db, quorlID, 'housekeeping', defaultOperationsSettings)
  const names = defaultRoutineNames(db, quorlID)
  const routines = routinesOf(db, quorlID)
  for (const { ID, type } of routines) db.update('routines', ID, { name: names[type] })
  const findID = (routineType: string) => routines.find(({ type }) => type === routineType)!.ID
  return { clean: findID('housekeeping'), inspect: findID('inspection') }
}

/** Lets administrators, technicians and managers correct meter readings. */
function allowCorrections(db: Database, quorlID: number, { technics = [], management = [] }: GroupsByDuty) {
  const admins = db.all<{ ID: number }>(
    "SELECT ID FROM groups WHERE quorlID = ? AND name = 'Admin' AND NOT isPublic",
    quorlID,
  )
  const groups = [...admins.map(({ ID }) => ID), ...technics, ...management]
  setBasicSettings(db, quorlID, 'ppm', { allowEditMeasurements: groups.map(ID => `g_${ID}`) })
}

function applyFile(app: FastifyInstance, quorlID: number, { settings, groups, places }: HotelFile) {
  const { db } = app
  applySettings(app, quorlID, settings)
  const routines = configureHousekeeping(db, quorlID)
  const groupsOfDuties = importGroups(db, quorlID, groups, routines)
  importPlaces(db, quorlID, places, routines)
  addDefaultLists(db, quorlID, groupsOfDuties)
  updateRecipients(db, quorlID, groupsOfDuties)
  if (groups.length) allowCorrections(db, quorlID, groupsOfDuties)
  // Deactivate the inspection if no group does it: a room is then ready when it is clean.
  db.run(
    `UPDATE settingGroups SET isActive = EXISTS (SELECT 1 FROM routineGroups WHERE routineID = ?1) WHERE routineID = ?1`,
    routines.inspect,
  )
  invalidatePlanningRules(db, quorlID)
  for (const tree of trees) invalidateTree(app, tree, [quorlID])
  invalidateDirectory(app, [quorlID])
  invalidateClientCache(db, ['rights', 'figures', 'calendar'], [quorlID])
}
