import type { Database } from '../../core/data/database.ts'
import { secondsPerHour, secondsPerMinute, latestPlausibleTime, unixNow } from '../../core/time/time.ts'
import { storeInvited } from './invitations.ts'
import { invitedUsers } from './people.ts'
import { readAppointmentOccurrences } from './rows.ts'
import { notifyOfStart } from './notify.ts'

/** Reminders of all-day appointments are relative to 8 am, so that nobody is notified at night. */
const allDayReminderSeconds = 8 * secondsPerHour

/**
 * Returns the distinct reminder times in use, in minutes before an appointment. The query jumps from one value to the
 * next in the index, instead of reading all reminders.
 */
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

/**
 * Returns the appointments that ended between `since` and `now`, and asked their participants whether they would come.
 */
function endedAppointments(db: Database, since: number, now: number) {
  const ended = db.all<{ eventID: number }>(
    `SELECT eventID FROM appointmentDays JOIN appointmentVersions ON appointmentVersions.ID = versionID
     WHERE isTemplate = 0 AND endTime > ? AND endTime <= ? AND options ->> 'hasParticipation'`,
    since,
    now,
  )
  const eventIDs = ended.map(({ eventID }) => eventID)
  return readAppointmentOccurrences(db, eventIDs)
}

/**
 * Scheduled job: reminds users of appointments that begin soon, once for each appointment. Skips appointments that
 * ended while the server wasn't running.
 */
export function remindOfAppointments(db: Database) {
  const now = unixNow()
  db.run('UPDATE remindedUntil SET time = ? WHERE time > ?', now, latestPlausibleTime())
  const previousRun = db.get<{ time: number }>('SELECT time FROM remindedUntil')?.time
  const since = previousRun ?? now
  const dueReminders = usedMinutes(db).flatMap(minutes => remindersDueBetween(db, since, now, minutes))
  // Store the time of each run, so that no reminder is repeated after a restart or a clock change.
  db.transaction(() => {
    if (previousRun === undefined) db.run('INSERT INTO remindedUntil (time) VALUES (?)', now)
    else db.run('UPDATE remindedUntil SET time = max(time, ?)', now)
    for (const occurrence of endedAppointments(db, since, now)) {
      storeInvited(db, occurrence, invitedUsers(db, occurrence))
    }
    const remindersByEvent = Map.groupBy(dueReminders, ({ eventID }) => eventID)
    for (const occurrence of readAppointmentOccurrences(db, [...remindersByEvent.keys()])) {
      const roles = remindersByEvent.get(occurrence.eventID)!.map(({ role }) => role)
      notifyOfStart(db, occurrence, roles)
    }
  })
}

/** Returns the reminders that were due between two times, out of those that are sent `minutes` before an appointment. */
const remindersDueBetween = (db: Database, since: number, now: number, minutes: number) =>
  db.all<{ eventID: number; role: string }>(
    `SELECT eventID, role FROM appointmentDays JOIN appointmentReminders USING (versionID)
       JOIN appointmentVersions ON appointmentVersions.ID = versionID
     WHERE isTemplate = 0 AND begins > ?1 - ?5 AND begins <= ?2 AND minutes = ?3 AND endTime > ?4
       AND begins + iif(isAllDay, ?5, 0) > ?1 AND begins + iif(isAllDay, ?5, 0) <= ?2`,
    since + minutes * secondsPerMinute,
    now + minutes * secondsPerMinute,
    minutes,
    now,
    allDayReminderSeconds,
  )
