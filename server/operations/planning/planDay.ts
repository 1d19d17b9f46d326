import { nextStep } from '../../core/aside/inSteps.ts'
import type { Day } from '../../../api/time/days.ts'
import type { Flavour } from '../../../api/operations/works/rooms.ts'
import type { Database } from '../../core/data/database.ts'
import { isClockSure, unixNow } from '../../core/time/time.ts'
import { beginDay } from './beginDay.ts'
import { dayIn, todayIn } from '../works/days.ts'
import { plannedWorks } from './plannedWorks.ts'
import { moveRoundsOn } from './rounds.ts'
import { share } from './sharing.ts'
import { writeDay } from './writeDay.ts'

/** So far ahead one can look. */
const daysAhead = 14

/**
 * Makes the works of a day, once, and again when something has changed since. What somebody has begun stays as it is.
 * What is past stays as it was. Tells whether there was anything to do.
 */
export function planDay(
  db: Database,
  quorlID: number,
  flavour: Flavour,
  day: Day,
  /** `askedFor` are rooms that somebody wants to be cleaned although it isn't their day. */
  { now = unixNow(), askedFor = new Set<number>() } = {},
): boolean {
  const today = dayIn(db, quorlID, now)
  if (day < today || day > today + daysAhead) return false
  const made = db.get<{ isStale: 0 | 1; hasBegun: 0 | 1 }>(
    'SELECT isStale, hasBegun FROM workDays WHERE quorlID = ? AND flavour = ? AND day = ?',
    quorlID,
    flavour,
    day,
  )
  const place = { quorlID, flavour, day, isToday: day === today, now }
  const begins = place.isToday && !made?.hasBegun
  if (made && !made.isStale && !begins) return false
  if (begins && !isClockSure() && hasBegunLater(db, quorlID, flavour, day)) return false
  // Where nothing can be written, one sees what is known.
  return db.whenPossible(() =>
    db.transaction(() => {
      if (begins && flavour === 'housekeeping') beginDay(db, quorlID, day)
      writeDay(db, place, plannedWorks(db, place, askedFor))
      if (begins && flavour === 'ppm') moveRoundsOn(db, place)
      share(db, place)
      db.run(
        `INSERT INTO workDays (quorlID, flavour, day, hasBegun) VALUES (?, ?, ?, ?)
         ON CONFLICT DO UPDATE SET isStale = 0, hasBegun = excluded.hasBegun`,
        quorlID,
        flavour,
        day,
        place.isToday ? 1 : 0,
      )
    }),
  )
}

const hasBegunLater = (db: Database, quorlID: number, flavour: Flavour, day: Day) =>
  Boolean(
    db.get(
      'SELECT 1 FROM workDays WHERE quorlID = ? AND flavour = ? AND day > ? AND hasBegun = 1',
      quorlID,
      flavour,
      day,
    ),
  )

/** The day begins for everybody, whether somebody looks or not: for one quorl at a time, as long as there is one. */
export function planToday(db: Database): boolean {
  const modules = db.all<{ quorlID: number; flavour: Flavour }>('SELECT quorlID, flavour FROM workModules')
  return nextStep(modules, ({ quorlID, flavour }) => planDay(db, quorlID, flavour, todayIn(db, quorlID)))
}
