import type { FastifyInstance } from 'fastify'
import { readdirSync } from 'node:fs'
import { join, resolve } from 'node:path'
import { setImmediate } from 'node:timers/promises'
import type { Database } from '../core/data/database.ts'
import { adminsOf } from '../core/org/rights.ts'
import { byName, swappedNames, blockedRenames } from './renamedRows.ts'
import { makeAdministrator, createQuorl, defaultHotelName } from './firstQuorl.ts'
import type { FilePlace, HotelFile } from './hotelFile.ts'
import { applyHotelFile, describeError, readHotelFile, type ReadFile } from './applyHotelFile.ts'
import { readCurrentRows } from './summarizeChanges.ts'
import { matchHotels, type Hotel, type HotelMatch } from './matchHotels.ts'

/** The result of reading a file: its mistakes, or a summary of the changes. */
export interface FileResult {
  file: string
  mistakes?: string[]
  news?: string[]
}

/** Returns the files in a folder, one for each hotel. Names that begin with "~$" are lock files of Excel. */
function hotelFiles(path: string): string[] {
  try {
    const names = readdirSync(path).filter(name => /^[^.~].*\.(xlsx|csv)$/i.test(name))
    return names.sort().map(name => join(path, name))
  } catch {
    // `path` is a file, or doesn't exist. In that case, reading it will report the error.
    return [path]
  }
}

/**
 * Applies each file to its hotel. A file with any mistake changes nothing, and no error here keeps the server from
 * starting.
 */
export async function importHotels(app: FastifyInstance, path: string): Promise<FileResult[]> {
  const { db, settings } = app
  if (db.get('SELECT 1 FROM users WHERE isDemo = 1')) {
    return [{ file: path, mistakes: ['This data folder holds the demo. Set DATA_DIR to an empty one'] }]
  }
  const allFiles: ReadHotelFile[] = await Promise.all(
    hotelFiles(path).map(async file => ({ file, ...(await readHotelFile(file, settings.dataDir)) })),
  )
  if (!allFiles.length) return [{ file: path, mistakes: ['There is neither an XLSX nor a CSV file in it'] }]
  // Skip the lists of stays, which may be in the same folder as the hotel files.
  const stayLists = new Set(allFiles.map(({ hotel }) => hotel?.settings.stays))
  const files = allFiles.filter(({ file }) => !stayLists.has(resolve(file)))

  const settingsOfFiles = files.map(({ hotel, mistakes }) => {
    const isUnreadable = mistakes.length > 0 && !hotel?.settings.name
    return isUnreadable ? undefined : hotel?.settings
  })
  const matches = matchHotels(
    settingsOfFiles,
    db.all<Hotel>(
      'SELECT ID, name, kind, EXISTS (SELECT 1 FROM workUnits WHERE quorlID = quorls.ID) AS hasRooms FROM quorls ORDER BY ID',
    ),
    defaultHotelName(settings),
  )
  const results: FileResult[] = []
  for (const [index, file] of files.entries()) {
    results.push(importHotel(app, file, matches[index]!))
    // Let the server respond to other requests in between.
    await setImmediate()
  }
  return results
}

interface ReadHotelFile extends ReadFile {
  file: string
}

/** Applies a file to the hotel that it belongs to, or to a new one. */
function importHotel(app: FastifyInstance, { file, hotel, mistakes }: ReadHotelFile, match: HotelMatch): FileResult {
  const { db } = app
  const { hotel: existingHotel, mistake } = match
  if (!hotel || mistakes.length) return { file, mistakes }
  if (mistake) return { file, mistakes: [mistake] }
  const currentPlaces = byName(existingHotel ? readCurrentRows(db, existingHotel.ID).places : [])
  const swapped = swappedNames(currentPlaces, hotel.places)
  if (swapped.length) return { file, mistakes: swapMistakes(swapped) }
  const blocked = blockedRenames(currentPlaces, hotel.places)
  if (blocked.length) return { file, mistakes: blockedMistakes(blocked) }
  try {
    const news = db.transaction(() => {
      if (existingHotel) return applyHotelFile(app, existingHotel.ID, hotel)
      return ['A new hotel', ...applyHotelFile(app, openAdditionalHotel(db, hotel), hotel)]
    })
    return { file, news }
  } catch (error) {
    return { file, mistakes: [describeError(error as Error)] }
  }
}

const swapMistakes = (exchanged: Pick<FilePlace, 'name'>[]): string[] => [
  `These exchange their numbers, which takes two starts: ${exchanged.map(({ name }) => name).join(', ')}`,
  `For the first one write "New" before each of these numbers, such as "New ${exchanged[0]!.name}", and leave Formerly as it is`,
  `For the second one take "New" away again, and write "New ${exchanged[0]!.name}" under Formerly beside ${exchanged[0]!.name}, and so on`,
]

/** The new name exists already, maybe because an earlier start has renamed the place. Only the user can tell. */
const blockedMistakes = (taken: Pick<FilePlace, 'name' | 'formerly'>[]): string[] => [
  ...taken.map(({ name, formerly }) => `There is a ${name} already, and ${formerly} is to be called so`),
  'If an earlier start has already read this in Formerly, empty it beside all that was renamed then',
  'If two rooms are one now, empty it beside their number',
  `Otherwise say in a row what the present ${taken[0]!.name} is called now, with ${taken[0]!.name} under Formerly. If it is gone or came by mistake, call it "Old ${taken[0]!.name}", without a kind`,
]

/**
 * Creates a further hotel in a database that already has some. It gets the first administrator found in the existing
 * hotels.
 */
function openAdditionalHotel(db: Database, { settings }: HotelFile): number {
  const [userID] = db.all<{ ID: number }>('SELECT ID FROM quorls ORDER BY ID').flatMap(({ ID }) => adminsOf(db, ID))
  const quorlID = createQuorl(db, settings.name!)
  makeAdministrator(db, quorlID, userID!)
  return quorlID
}
