import type { FastifyInstance } from 'fastify'
import { readdirSync } from 'node:fs'
import { join, resolve } from 'node:path'
import { setImmediate } from 'node:timers/promises'
import type { Database } from '../core/data/database.ts'
import { adminsOf } from '../core/house/rights.ts'
import { byName, exchangedNames, namesInTheWay } from './byName.ts'
import { administrate, openQuorl, usualName } from './firstQuorl.ts'
import type { FilePlace, HotelFile } from './hotelFile.ts'
import { arrangeHotel, explain, readHotelFile } from './hotelFromFile.ts'
import { rowsNow } from './news.ts'
import { ownersOf, type Hotel } from './ownersOf.ts'

/** What a start says of a file: its mistakes, or what has changed by it. */
export interface Reading {
  file: string
  mistakes?: string[]
  news?: string[]
}

/** A folder holds a file for each hotel. What begins with "~$" is only open in Excel. */
function hotelFiles(path: string): string[] {
  try {
    const names = readdirSync(path).filter(name => /^[^.~].*\.(xlsx|csv)$/i.test(name))
    return names.sort().map(name => join(path, name))
  } catch {
    // It is a file, or reading it as one tells what is wrong.
    return [path]
  }
}

/**
 * Makes each hotel what its file says. With any mistake it stays as it was. Whatever fails here doesn't keep people from
 * their work.
 */
export async function arrangeHotels(app: FastifyInstance, path: string): Promise<Reading[]> {
  const { db, settings } = app
  if (db.get('SELECT 1 FROM users WHERE isDemo = 1'))
    return [{ file: path, mistakes: ['This data folder holds the demo. Set DATA_DIR to an empty one'] }]
  const read = await Promise.all(
    hotelFiles(path).map(async file => ({ file, ...(await readHotelFile(file, settings.dataDir)) })),
  )
  if (!read.length) return [{ file: path, mistakes: ['There is neither an XLSX nor a CSV file in it'] }]
  // The list of a hotel's guests may lie beside its file.
  const lists = new Set(read.map(({ hotel }) => hotel?.settings.stays))
  const found = read.filter(({ file }) => !lists.has(resolve(file)))
  const owners = ownersOf(
    found.map(({ hotel, mistakes }) => (mistakes.length && !hotel?.settings.name ? undefined : hotel?.settings)),
    db.all<Hotel>(
      'SELECT ID, name, kind, EXISTS (SELECT 1 FROM workUnits WHERE quorlID = quorls.ID) AS hasRooms FROM quorls ORDER BY ID',
    ),
    usualName(settings),
  )
  const arrange = ({ file, hotel, mistakes }: (typeof found)[number], at: number): Reading => {
    const { hotel: owner, mistake } = owners[at]!
    if (!hotel || mistakes.length) return { file, mistakes }
    if (mistake) return { file, mistakes: [mistake] }
    const known = byName(owner ? rowsNow(db, owner.ID).places : [])
    const exchanged = exchangedNames(known, hotel.places)
    if (exchanged.length) return { file, mistakes: tellExchanged(exchanged) }
    const taken = namesInTheWay(known, hotel.places)
    if (taken.length) return { file, mistakes: tellTaken(taken) }
    try {
      const news = db.transaction(() =>
        owner ? arrangeHotel(app, owner.ID, hotel) : ['A new hotel', ...arrangeHotel(app, openNext(db, hotel), hotel)],
      )
      return { file, news }
    } catch (error) {
      return { file, mistakes: [explain(error as Error)] }
    }
  }
  const readings: Reading[] = []
  for (const [at, one] of found.entries()) {
    readings.push(arrange(one, at))
    // People are at work already, and have their answers in between.
    await setImmediate()
  }
  return readings
}

const tellExchanged = (exchanged: Pick<FilePlace, 'name'>[]): string[] => [
  `These exchange their numbers, which takes two starts: ${exchanged.map(({ name }) => name).join(', ')}`,
  `For the first one write "New" before each of these numbers, such as "New ${exchanged[0]!.name}", and leave Formerly as it is`,
  `For the second one take "New" away again, and write "New ${exchanged[0]!.name}" under Formerly beside ${exchanged[0]!.name}, and so on`,
]

/** Only people know whether an earlier start has renamed them already. */
const tellTaken = (taken: Pick<FilePlace, 'name' | 'formerly'>[]): string[] => [
  ...taken.map(({ name, formerly }) => `There is a ${name} already, and ${formerly} is to be called so`),
  'If an earlier start has already read this in Formerly, empty it beside all that was renamed then',
  'If two rooms are one now, empty it beside their number',
  `Otherwise say in a row what the present ${taken[0]!.name} is called now, with ${taken[0]!.name} under Formerly. If it is gone or came by mistake, call it "Old ${taken[0]!.name}", without a kind`,
]

/** Another hotel beside the first one, whose first administrator sends people there. */
function openNext(db: Database, { settings }: HotelFile): number {
  const [userID] = db.all<{ ID: number }>('SELECT ID FROM quorls ORDER BY ID').flatMap(({ ID }) => adminsOf(db, ID))
  const quorlID = openQuorl(db, settings.name!)
  administrate(db, quorlID, userID!)
  return quorlID
}
