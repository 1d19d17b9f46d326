import type { StayListState } from '../../../api/operations/works/pmsFields.ts'
import type { FastifyInstance } from 'fastify'
import { stat } from 'node:fs/promises'
import { nextStep } from '../../core/aside/inSteps.ts'
import { inThread } from '../../core/aside/inThread.ts'
import type { Database } from '../../core/data/database.ts'
import type { ReadTable } from '../../core/paper/readSheet.ts'
import { dateOrderIn } from '../../core/house/dateOrder.ts'
import { everyMinute } from '../../core/time/everyMinute.ts'
import { unixNow } from '../../core/time/time.ts'
import { knowsGuests } from '../planning/beginDay.ts'
import { dayIn, todayIn } from '../works/days.ts'
import { letTimePass } from './guests.ts'
import { nameKey, readStays } from './readStays.ts'
import { takeStays } from './takeStays.ts'

const reading = inThread<typeof import('../../core/paper/readSheet.ts')>(
  new URL('../../core/paper/readSheet.ts', import.meta.url),
)
const limits = { rows: 10_000, signs: 3_000_000 }
/** Nobody looks through more. */
const mostProblems = 100

interface ListRow {
  quorlID: number
  language: string
  path: string
  taken: string | null
}

/** Which file it is, and as it was when. */
async function lookAt(path: string) {
  const file = await stat(path).catch(() => undefined)
  return file?.isFile() ? { mark: `${file.size} ${file.mtimeMs}`, time: Math.floor(file.mtimeMs / 1000) } : undefined
}

/** `time` is when it was written: it tells who is in the hotel on that day and the next. */
export function takeList(
  db: Database,
  { quorlID, table, taken, time }: { quorlID: number; table: ReadTable | string; taken: string; time: number },
) {
  const today = todayIn(db, quorlID)
  const rooms = db.all<{ ID: number; name: string }>(
    "SELECT ID, name FROM workUnits WHERE quorlID = ? AND type = 'location' AND roomType = 'room' AND isActive = 1",
    quorlID,
  )
  const list =
    typeof table === 'string'
      ? undefined
      : readStays(table, {
          rooms: new Map(rooms.map(({ ID, name }) => [nameKey(name), ID])),
          order: dateOrderIn(db, quorlID),
          today,
        })
  // One list may be that of another day. When those of two days name nobody who is here, the last guest has left early.
  const former = db.get<{ readTime: number }>(
    "SELECT readTime FROM stayLists WHERE quorlID = ? AND failure = 'nobody'",
    quorlID,
  )
  const isConfirmed = !knowsGuests(db, quorlID, today) && !!former && dayIn(db, quorlID, former.readTime) < today
  const isSomebodyHere =
    !isConfirmed &&
    !!db.get(
      "SELECT 1 FROM workUnits JOIN stays ON unitID = workUnits.ID WHERE quorlID = ? AND state != 'left' AND arrival <= ?",
      quorlID,
      today,
    )
  // Where nobody is known to be here any more, guests to come are all that there is to tell.
  const isOfToday =
    list?.stays.some(({ arrival }) => !isSomebodyHere || arrival <= today) ||
    // Nor need there be any, where nobody has stayed the night by yesterday's list.
    (list && !list.stays.length && !list.rows.length && !isSomebodyHere && knowsGuests(db, quorlID, today))
  const failure: StayListState['failure'] | null =
    typeof table === 'string' ? 'unreadable' : !list ? 'headless' : isOfToday ? null : 'nobody'
  db.transaction(() => {
    const problems = JSON.stringify(list?.rows.slice(0, mostProblems) ?? [])
    db.update('stayLists', quorlID, { taken, failure, problems, readTime: unixNow() }, 'quorlID')
    if (failure) return
    db.update('stayLists', quorlID, { day: dayIn(db, quorlID, time) }, 'quorlID')
    takeStays(db, quorlID, list!, today)
  })
}

/** Where a hotel's file names no list any more, the last guests leave by the clock. */
export function nameStayList(db: Database, quorlID: number, path: string | null) {
  const known = db.get<{ path: string | null; problems: string }>(
    'SELECT path, problems FROM stayLists WHERE quorlID = ?',
    quorlID,
  )
  if (!known) {
    if (path) db.insert('stayLists', { quorlID, path })
    return
  }
  // Rooms that the list names and the hotel lacked may be there by now.
  const isToRead = path !== known.path || known.problems !== '[]'
  db.update('stayLists', quorlID, { path, ...(isToRead && { taken: null }) }, 'quorlID')
}

/** What came of it, for those who see to it. */
export async function stateOfList(db: Database, quorlID: number): Promise<StayListState | undefined> {
  const row = db.get<Pick<StayListState, 'failure' | 'readTime'> & { path: string; problems: string }>(
    'SELECT path, readTime, failure, problems FROM stayLists WHERE quorlID = ? AND path IS NOT NULL',
    quorlID,
  )
  if (!row) return undefined
  const failure = (await lookAt(row.path)) ? row.failure : 'missing'
  return {
    readTime: row.readTime,
    isCurrent: knowsGuests(db, quorlID, todayIn(db, quorlID)),
    ...(failure && { failure }),
    rows: JSON.parse(row.problems),
  }
}

/** Guests of a list come and go by the clock: those of one hotel at a time. */
export const moveListedGuests = (db: Database): boolean =>
  nextStep(db.all<{ quorlID: number }>('SELECT quorlID FROM stayLists'), ({ quorlID }) =>
    db.transaction(() => letTimePass(db, quorlID)),
  )

/** Reads the lists that hotels' files name, each as soon as it has changed and then stayed the same for a minute. */
export function followStayLists(app: FastifyInstance) {
  const { db } = app
  /** As they were a minute ago, and since when. */
  const known = new Map<string, { mark: string; time: number }>()
  let isAtIt = false
  let isOver = false
  app.addHook('preClose', async () => void (isOver = true))

  async function follow({ quorlID, language, path, taken }: ListRow) {
    const file = await lookAt(path)
    if (!file) return
    const before = known.get(path)
    if (before?.mark !== file.mark) {
      // What changed while the server was off is as old as the file says.
      known.set(path, { mark: file.mark, time: before ? unixNow() : Math.min(file.time, unixNow()) })
      return
    }
    if (file.mark === taken) return
    const table = await reading.readSheet(path, limits, language)
    if ((await lookAt(path))?.mark !== file.mark || isOver) return
    takeList(db, { quorlID, table, taken: file.mark, time: before.time })
  }

  async function followAll(lists: ListRow[]) {
    isAtIt = true
    for (const list of lists) {
      await follow(list).catch(err => app.log.error({ err }, `Reading ${list.path} failed`))
    }
    isAtIt = false
  }

  everyMinute(app, 'Looking for lists of stays', () => {
    if (isAtIt) return
    void followAll(
      db.all<ListRow>(
        `SELECT quorlID, language, path, taken FROM stayLists JOIN quorls ON quorls.ID = quorlID WHERE path IS NOT NULL`,
      ),
    )
  })
}
