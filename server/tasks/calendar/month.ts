import type { AppointmentRow } from '../../../api/tasks/calendar.ts'
import type { Database } from '../../core/data/database.ts'
import { quorlsWithArea } from '../../core/org/rights.ts'
import { secondsPerDay, secondsPerHour, unixNow } from '../../core/time/time.ts'
import { visibleCalendarsSql, type VisibleCalendar } from './calendarRights.ts'
import { appointmentRow, type RowColumns } from './record.ts'
import { isInvolvedSql, isInvitedSql } from './rights.ts'

const week = 7 * secondsPerDay
const maxLengthSeconds = 367 * secondsPerDay

/** Maximum number of appointments in a response. No view of the calendar shows that many. */
const maxRows = 5000

/**
 * Returns the requested period. `end` is the start of the last requested day, except in requests for the next 24 hours,
 * where it is the end of the period.
 */
export function periodOf({ start, end }: { start: number; end: number }) {
  // All-day appointments are stored in UTC, so today's may have ended up to 12 hours ago.
  if (end - start === secondsPerDay) return { from: Math.floor(start - 12 * secondsPerHour), to: Math.ceil(end) }
  // The last day has 25 hours if daylight saving time ends.
  return { from: Math.floor(start), to: Math.ceil(end + secondsPerDay + secondsPerHour) }
}

/** Returns the appointments in these hotels that the user sees in a period, sorted by time. */
export function appointmentsIn(
  db: Database,
  userID: number,
  quorlIDs: number[],
  { from, to }: ReturnType<typeof periodOf>,
): AppointmentRow[] {
  const quorls = quorlsWithArea(db, userID, quorlIDs, 'noCalendar')
  const calendars = db.all<VisibleCalendar>(
    `${visibleCalendarsSql} AND quorlID IN (SELECT value FROM json_each(?2))`,
    userID,
    JSON.stringify(quorls),
  )
  const calendarIDs = calendars.map(({ ID }) => ID)
  // Users who manage a calendar also see the private appointments in it.
  const managedCalendarIDs = calendars.filter(({ isEditor }) => isEditor).map(({ ID }) => ID)
  const rows = db.all<RowColumns>(
    `WITH found AS (
       SELECT eventID FROM appointmentDays
       WHERE isTemplate = 0 AND quorlID IN (SELECT value FROM json_each(?2)) AND isLong = 0
         AND startTime >= ?3 - ${week} AND startTime < ?4 AND endTime >= ?3
       UNION ALL SELECT eventID FROM appointmentDays
       WHERE isTemplate = 0 AND quorlID IN (SELECT value FROM json_each(?2)) AND isLong = 1
         AND startTime >= ?3 - ${maxLengthSeconds} AND startTime < ?4 AND endTime >= ?3)
     SELECT appointmentDays.taskID, dayID, appointmentDays.eventID, quorlID, calendarID, title, startTime, endTime,
       isAllDay, locationID, locExtra,
       CASE WHEN options ->> 'hasParticipation'
         -- After the appointment, the stored list of invited users counts.
         AND iif(isKept AND endTime <= ?7, state IS NOT NULL, ${isInvitedSql})
         THEN coalesce(state, 'pending') END AS ownState
     FROM found CROSS JOIN appointmentDays USING (eventID)
       JOIN appointmentVersions ON appointmentVersions.ID = versionID
       LEFT JOIN appointmentAnswers ON appointmentAnswers.eventID = appointmentDays.eventID AND userID = ?1
     WHERE calendarID IN (SELECT value FROM json_each(?5))
       OR isPublic AND calendarID IN (SELECT value FROM json_each(?6)) OR ${isInvolvedSql}
     ORDER BY startTime, endTime DESC, appointmentDays.eventID LIMIT ${maxRows}`,
    userID,
    JSON.stringify(quorls),
    from,
    to,
    JSON.stringify(managedCalendarIDs),
    JSON.stringify(calendarIDs),
    unixNow(),
  )
  return rows.map(appointmentRow)
}
