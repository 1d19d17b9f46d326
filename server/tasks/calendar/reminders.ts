import type { Database } from '../../core/data/database.ts'
import { minute, noClockBeyond, unixNow } from '../../core/time/time.ts'
import { readDays } from './rows.ts'
import { startIsOver, tellOfStart } from './tell.ts'

/** There are few different ones, however many appointments there are. */
const usedMinutes = (db: Database) =>
  db
    .all<{ minutes: number }>(
      `WITH RECURSIVE used (minutes) AS (
         SELECT min(minutes) FROM appointmentReminders
         UNION ALL SELECT (SELECT min(minutes) FROM appointmentReminders WHERE minutes > used.minutes)
         FROM used WHERE minutes IS NOT NULL)
       SELECT minutes FROM used WHERE minutes IS NOT NULL`,
    )
    .map(({ minutes }) => minutes)

/** Reminds people of what begins soon, once. What ended while the server slept is no longer of use. */
export function remindOfAppointments(db: Database) {
  const now = unixNow()
  db.run('UPDATE remindedUntil SET time = ? WHERE time > ?', now, noClockBeyond())
  const since = db.get<{ time: number }>('SELECT time FROM remindedUntil')?.time
  const due = usedMinutes(db).flatMap(minutes =>
    db.all<{ eventID: number; role: string }>(
      `SELECT eventID, role FROM appointmentDays JOIN appointmentReminders USING (versionID)
       WHERE isTemplate = 0 AND begins > ? AND begins <= ? AND minutes = ? AND endTime > ?`,
      (since ?? now) + minutes * minute,
      now + minutes * minute,
      minutes,
      now,
    ),
  )
  // The moment is kept each time, so that a change of the clock or a restart repeats nothing.
  db.transaction(() => {
    startIsOver(db, now)
    if (since === undefined) db.run('INSERT INTO remindedUntil (time) VALUES (?)', now)
    else db.run('UPDATE remindedUntil SET time = max(time, ?)', now)
    const roles = Map.groupBy(due, ({ eventID }) => eventID)
    for (const day of readDays(db, [...roles.keys()])) {
      tellOfStart(
        db,
        day,
        roles.get(day.eventID)!.map(({ role }) => role),
      )
    }
  })
}
