import type { StayListState } from '../../../api/operations/works/pmsFields.ts'
import type { Day } from '../../../api/time/days.ts'
import type { FastifyInstance } from 'fastify'
import { stat } from 'node:fs/promises'
import { runNextStep } from '../../core/concurrency/backgroundLoop.ts'
import { createWorker } from '../../core/concurrency/worker.ts'
import type { Database } from '../../core/data/database.ts'
import type { ReadTable } from '../../core/documents/readSheet.ts'
import { dateOrderIn } from '../../core/org/dateOrder.ts'
import { everyMinute } from '../../core/time/everyMinute.ts'
import { unixNow } from '../../core/time/time.ts'
import { knowsGuests } from '../planning/beginDay.ts'
import { dayIn, todayIn } from '../works/days.ts'
import { moveDueGuests } from './guests.ts'
import { nameKey, readStays, type StayList } from './readStays.ts'
import { importStays } from './importStays.ts'

const sheetWorker = createWorker<typeof import('../../core/documents/readSheet.ts')>(
  new URL('../../core/documents/readSheet.ts', import.meta.url),
)
const limits = { rows: 10_000, signs: 3_000_000 }
/** Maximum number of rows with problems that are stored for a guest list. Nobody looks through more. */
const maxProblems = 100

interface ListRow {
  quorlID: number
  language: string
  path: string
  taken: string | null
}

/**
 * Returns an identifier of the file's current version, and the time of its last change. Undefined if there is no such
 * file.
 */
async function fileVersion(path: string) {
  const file = await stat(path).catch(() => undefined)
  if (!file?.isFile()) return undefined
  return { version: `${file.size} ${file.mtimeMs}`, time: Math.floor(file.mtimeMs / 1000) }
}

/**
 * Imports a list. `time` is when it was written: it is valid for that day and the next.
 *
 * Guests who are missing in a list count as gone. So if the file contains the list of another day by mistake, it must
 * not be imported. It is recognised by its guests:
 *
 * | The list contains            | Known guests                                   | Result           |
 * | ---------------------------- | ---------------------------------------------- | ---------------- |
 * | A guest who arrived by today | Any                                            | imported         |
 * | Only guests who arrive later | Nobody is there or expected today              | imported         |
 * | Only guests who arrive later | Somebody is there or expected today            | failure "nobody" |
 * | No guests                    | Nobody, by a list of yesterday or today        | imported         |
 * | No guests                    | Otherwise                                      | failure "nobody" |
 *
 * If a list of a later day also has only guests who arrive later, it is imported: the last guest has left early.
 */
export function importList(
  db: Database,
  { quorlID, table, taken, time }: { quorlID: number; table: ReadTable | string; taken: string; time: number },
) {
  const today = todayIn(db, quorlID)
  const list = typeof table === 'string' ? undefined : readStaysOf(db, quorlID, table, today)
  let failure: StayListState['failure'] | null = null
  if (typeof table === 'string') failure = 'unreadable'
  else if (!list) failure = 'headless'
  else if (!isListOfToday(db, quorlID, list, today)) failure = 'nobody'

  db.transaction(() => {
    const problems = JSON.stringify(list?.rows.slice(0, maxProblems) ?? [])
    db.update('stayLists', quorlID, { taken, failure, problems, readTime: unixNow() }, 'quorlID')
    if (failure) return
    db.update('stayLists', quorlID, { day: dayIn(db, quorlID, time) }, 'quorlID')
    importStays(db, quorlID, list!, today)
  })
}

/** Reads the stays in the hotel's guest rooms from a list. Undefined if it doesn't name the required columns. */
function readStaysOf(db: Database, quorlID: number, table: ReadTable, today: Day): StayList | undefined {
  const rooms = db.all<{ ID: number; name: string }>(
    "SELECT ID, name FROM workUnits WHERE quorlID = ? AND type = 'location' AND roomType = 'room' AND isActive = 1",
    quorlID,
  )
  const unitIDs = new Map(rooms.map(({ ID, name }) => [nameKey(name), ID]))
  return readStays(table, { rooms: unitIDs, order: dateOrderIn(db, quorlID), today })
}

/** Whether the list is of today, instead of another day by mistake. `importList()` explains the cases. */
function isListOfToday(db: Database, quorlID: number, { stays, rows }: StayList, today: Day): boolean {
  const areGuestsKnown = knowsGuests(db, quorlID, today)
  // If the list of an earlier day had no current guest either, it is no mistake: nobody is staying at the hotel any
  // more.
  const lastFailure = db.get<{ readTime: number }>(
    "SELECT readTime FROM stayLists WHERE quorlID = ? AND failure = 'nobody'",
    quorlID,
  )
  const isConfirmed = !areGuestsKnown && lastFailure !== undefined && dayIn(db, quorlID, lastFailure.readTime) < today
  const currentStay = db.get(
    "SELECT 1 FROM workUnits JOIN stays ON unitID = workUnits.ID WHERE quorlID = ? AND state != 'left' AND arrival <= ?",
    quorlID,
    today,
  )
  const isHotelEmpty = isConfirmed || !currentStay

  // The list must contain a guest who has already arrived. If nobody is staying at the hotel, future guests are enough.
  if (stays.length) return isHotelEmpty || stays.some(({ arrival }) => arrival <= today)
  // An empty list is also valid, if yesterday's list shows that nobody stayed overnight.
  return !rows.length && isHotelEmpty && areGuestsKnown
}

/**
 * Stores the path of the guest list that a hotel imports. If the hotel's file no longer contains a path, the remaining
 * guests leave at their expected times.
 */
export function setStayListPath(db: Database, quorlID: number, path: string | null) {
  const stored = db.get<{ path: string | null; problems: string }>(
    'SELECT path, problems FROM stayLists WHERE quorlID = ?',
    quorlID,
  )
  if (!stored) {
    if (path) db.insert('stayLists', { quorlID, path })
    return
  }
  // Read the list again if it had problems: rooms that were missing in the hotel may have been added since.
  const isToRead = path !== stored.path || stored.problems !== '[]'
  db.update('stayLists', quorlID, isToRead ? { path, taken: null } : { path }, 'quorlID')
}

/** Returns the state of a hotel's guest list, with its problems, for the users who maintain it. */
export async function readListState(db: Database, quorlID: number): Promise<StayListState | undefined> {
  const row = db.get<Pick<StayListState, 'failure' | 'readTime'> & { path: string; problems: string }>(
    'SELECT path, readTime, failure, problems FROM stayLists WHERE quorlID = ? AND path IS NOT NULL',
    quorlID,
  )
  if (!row) return undefined
  const file = await fileVersion(row.path)
  return {
    readTime: row.readTime,
    isCurrent: knowsGuests(db, quorlID, todayIn(db, quorlID)),
    failure: file ? (row.failure ?? undefined) : 'missing',
    rows: JSON.parse(row.problems),
  }
}

/** Scheduled job that checks the guests of imported lists in and out at their expected times, one hotel at a time. */
export const moveListGuests = (db: Database): boolean =>
  runNextStep(db.all<{ quorlID: number }>('SELECT quorlID FROM stayLists'), ({ quorlID }) =>
    db.transaction(() => moveDueGuests(db, quorlID)),
  )

/**
 * Scheduled job that imports the guest lists of the hotels. A list is read once it has changed, and then stayed the
 * same for a minute.
 */
export function pollStayLists(app: FastifyInstance) {
  const { db } = app
  /** The version of each file a minute ago, and since when it has been the same. */
  const knownFiles = new Map<string, { version: string; time: number }>()
  let isPolling = false
  let isStopping = false
  app.addHook('preClose', async () => void (isStopping = true))

  async function pollList({ quorlID, language, path, taken }: ListRow) {
    const file = await fileVersion(path)
    if (!file) return
    const knownFile = knownFiles.get(path)
    if (knownFile?.version !== file.version) {
      // If the file changed while the server was off, use the time of the file.
      const changeTime = knownFile ? unixNow() : Math.min(file.time, unixNow())
      knownFiles.set(path, { version: file.version, time: changeTime })
      return
    }
    if (file.version === taken) return
    const table = await sheetWorker.readSheet(path, limits, language)
    const fileAfterReading = await fileVersion(path)
    if (fileAfterReading?.version !== file.version || isStopping) return
    importList(db, { quorlID, table, taken: file.version, time: knownFile.time })
  }

  async function pollLists(lists: ListRow[]) {
    isPolling = true
    for (const list of lists) {
      await pollList(list).catch(err => app.log.error({ err }, `Reading ${list.path} failed`))
    }
    isPolling = false
  }

  everyMinute(app, 'Polling the lists of stays', () => {
    if (isPolling) return
    void pollLists(
      db.all<ListRow>(
        `SELECT quorlID, language, path, taken FROM stayLists JOIN quorls ON quorls.ID = quorlID WHERE path IS NOT NULL`,
      ),
    )
  })
}
