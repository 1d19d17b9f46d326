import type { Day } from '../../../api/time/days.ts'
import type { Database } from '../../core/data/database.ts'
import { nameStale } from '../../core/house/directory.ts'
import { timezoneOfQuorl } from '../../core/house/people.ts'
import { localTime } from '../../core/time/localTime.ts'
import { unixNow } from '../../core/time/time.ts'

/** The day in a quorl at some moment. */
export function dayIn(db: Database, quorlID: number, time: number): Day {
  return localTime(time, timezoneOfQuorl(db, quorlID)).day
}

export const todayIn = (db: Database, quorlID: number): Day => dayIn(db, quorlID, unixNow())

/** Whatever changes rooms, stays or rules calls this: the days to come follow when somebody looks at them. */
export const plansChanged = (db: Database, quorlID: number) =>
  db.run('UPDATE workDays SET isStale = 1 WHERE quorlID = ?', quorlID)

/** To be called with every change of rooms, room types, labels and other rules. */
export function rulesChanged(db: Database, quorlID: number) {
  plansChanged(db, quorlID)
  nameStale(db, ['settingGroups'], [quorlID])
}
