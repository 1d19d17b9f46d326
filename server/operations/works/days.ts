import type { Day } from '../../../api/time/days.ts'
import type { Database } from '../../core/data/database.ts'
import { invalidateClientCache } from '../../core/org/directory.ts'
import { timezoneOfQuorl } from '../../core/org/people.ts'
import { localTime } from '../../core/time/localTime.ts'
import { unixNow } from '../../core/time/time.ts'

/** Returns the hotel's local date at a given time. */
export function dayIn(db: Database, quorlID: number, time: number): Day {
  return localTime(time, timezoneOfQuorl(db, quorlID)).day
}

export const todayIn = (db: Database, quorlID: number): Day => dayIn(db, quorlID, unixNow())

/** Call this after changes of rooms, stays or rules. The days are planned again when somebody reads them. */
export const invalidatePlans = (db: Database, quorlID: number) =>
  db.run('UPDATE workDays SET isStale = 1 WHERE quorlID = ?', quorlID)

/** Call this after every change of rooms, room types, labels and other rules. */
export function invalidatePlanningRules(db: Database, quorlID: number) {
  invalidatePlans(db, quorlID)
  invalidateClientCache(db, ['settingGroups'], [quorlID])
}
