import type { Database } from '../../core/data/database.ts'
import { hour, minute, noClockBeyond, unixNow } from '../../core/time/time.ts'
import { keepInvited } from './answering.ts'
import { participantsOf } from './people.ts'
import { readDays } from './rows.ts'
import { tellOfStart } from './tell.ts'

/** What lasts all day begins at midnight, and nobody wants to hear of it then. */
const morning = 8 * hour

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

/** Those that have ended since, and ask people whether they come. */
const ended = (db: Database, since: number, now: number) =>
  readDays(
    db,
    db
      .all<{ eventID: number }>(
        `SELECT eventID FROM appointmentDays JOIN appointmentVersions ON appointmentVersions.ID = versionID
         WHERE isTemplate = 0 AND endTime > ? AND endTime <= ? AND options ->> 'hasParticipation'`,
        since,
        now,
      )
      .map(({ eventID }) => eventID),
  )

/** Reminds people of what begins soon, once. What ended while the server slept is no longer of use. */
export function remindOfAppointments(db: Database) {
  const now = unixNow()
  db.run('UPDATE remindedUntil SET time = ? WHERE time > ?', now, noClockBeyond())
  const since = db.get<{ time: number }>('SELECT time FROM remindedUntil')?.time
  const due = usedMinutes(db).flatMap(minutes =>
    db.all<{ eventID: number; role: string }>(
      `SELECT eventID, role FROM appointmentDays JOIN appointmentReminders USING (versionID)
         JOIN appointmentVersions ON appointmentVersions.ID = versionID
       WHERE isTemplate = 0 AND begins > ?1 - ?5 AND begins <= ?2 AND minutes = ?3 AND endTime > ?4
         AND begins + iif(isAllDay, ?5, 0) > ?1 AND begins + iif(isAllDay, ?5, 0) <= ?2`,
      (since ?? now) + minutes * minute,
      now + minutes * minute,
      minutes,
      now,
      morning,
    ),
  )
  // The moment is kept each time, so that a change of the clock or a restart repeats nothing.
  db.transaction(() => {
    if (since === undefined) db.run('INSERT INTO remindedUntil (time) VALUES (?)', now)
    else db.run('UPDATE remindedUntil SET time = max(time, ?)', now)
    for (const day of ended(db, since ?? now, now)) keepInvited(db, day, participantsOf(db, day))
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
