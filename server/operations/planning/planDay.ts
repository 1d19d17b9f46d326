import { runNextStep } from '../../core/concurrency/backgroundLoop.ts'
import type { Day } from '../../../api/time/days.ts'
import type { Flavour } from '../../../api/operations/works/rooms.ts'
import type { Database } from '../../core/data/database.ts'
import { isClockReliable, unixNow } from '../../core/time/time.ts'
import { beginDay } from './beginDay.ts'
import { dayIn, todayIn } from '../works/days.ts'
import { plannedWorks } from './plannedWorks.ts'
import { carryOverMaintenance } from './maintenanceRounds.ts'
import { distributeWorks } from './distributeWorks.ts'
import { storeDayPlan } from './storeDayPlan.ts'

/** How many days can be planned ahead. */
const maxDaysAhead = 14

/**
 * Plans the works of a day once, and again when something has changed since. Work in progress and past days stay as
 * they are. Returns true if anything was planned.
 */
export function planDay(
  db: Database,
  quorlID: number,
  flavour: Flavour,
  day: Day,
  /** `requestedUnits`: rooms that a user wants to be cleaned, although no cleaning is planned for them on this day. */
  { now = unixNow(), requestedUnits = new Set<number>() } = {},
): boolean {
  const today = dayIn(db, quorlID, now)
  if (day < today || day > today + maxDaysAhead) return false
  const existingDay = db.get<{ isStale: 0 | 1; hasBegun: 0 | 1 }>(
    'SELECT isStale, hasBegun FROM workDays WHERE quorlID = ? AND flavour = ? AND day = ?',
    quorlID,
    flavour,
    day,
  )
  const dayToPlan = { quorlID, flavour, day, isToday: day === today, now }
  const isNewDay = dayToPlan.isToday && !existingDay?.hasBegun
  const isPlanned = existingDay && !existingDay.isStale
  if (isPlanned && !isNewDay) return false
  // If a later day has begun, the clock of this machine is behind.
  if (isNewDay && !isClockReliable() && hasLaterDayBegun(db, quorlID, flavour, day)) return false

  // If the disk is full, users see the last plan.
  return db.tryToWrite(() =>
    db.transaction(() => {
      // The plan depends on the rooms that became dirty overnight.
      if (isNewDay && flavour === 'housekeeping') beginDay(db, quorlID, day)
      storeDayPlan(db, dayToPlan, plannedWorks(db, dayToPlan, requestedUnits))
      // Missed maintenance is combined with the round of the new day, so that has to exist.
      if (isNewDay && flavour === 'ppm') carryOverMaintenance(db, dayToPlan)
      distributeWorks(db, dayToPlan)
      db.run(
        `INSERT INTO workDays (quorlID, flavour, day, hasBegun) VALUES (?, ?, ?, ?)
         ON CONFLICT DO UPDATE SET isStale = 0, hasBegun = excluded.hasBegun`,
        quorlID,
        flavour,
        day,
        dayToPlan.isToday ? 1 : 0,
      )
    }),
  )
}

const hasLaterDayBegun = (db: Database, quorlID: number, flavour: Flavour, day: Day) =>
  Boolean(
    db.get(
      'SELECT 1 FROM workDays WHERE quorlID = ? AND flavour = ? AND day > ? AND hasBegun = 1',
      quorlID,
      flavour,
      day,
    ),
  )

/** Scheduled job: plans the current day in one quorl, even if no user opens it. Returns false when none is left. */
export function planToday(db: Database): boolean {
  const modules = db.all<{ quorlID: number; flavour: Flavour }>('SELECT quorlID, flavour FROM workModules')
  return runNextStep(modules, ({ quorlID, flavour }) => planDay(db, quorlID, flavour, todayIn(db, quorlID)))
}
