import type { AppointmentRow } from '../../../api/tasks/calendar.ts'
import type { Database } from '../../core/data/database.ts'
import { letInto } from '../../core/house/rights.ts'
import { day, hour, unixNow } from '../../core/time/time.ts'
import { appointmentRow, type RowColumns } from './record.ts'
import { hasPart, isInvited, seenCalendars, type SeenCalendar } from './rights.ts'

const week = 7 * day
const longest = 367 * day

/** More than any grid shows. */
const most = 5000

/** `end` is the first moment of the last day that is wanted, but for the next 24 hours, which end with it. */
export function periodOf({ start, end }: { start: number; end: number }) {
  // Where it is still this evening, what lasts all day has ended in UTC up to 12 hours ago.
  if (end - start === day) return { from: Math.floor(start - 12 * hour), to: Math.ceil(end) }
  // The longest day of the year has 25 hours.
  return { from: Math.floor(start), to: Math.ceil(end + day + hour) }
}

/** What somebody sees of these quorls in a period, in the order of time. */
export function appointmentsIn(
  db: Database,
  userID: number,
  quorlIDs: number[],
  { from, to }: ReturnType<typeof periodOf>,
): AppointmentRow[] {
  const quorls = letInto(db, userID, quorlIDs, 'noCalendar')
  const calendars = db.all<SeenCalendar>(
    `${seenCalendars} AND quorlID IN (SELECT value FROM json_each(?2))`,
    userID,
    JSON.stringify(quorls),
  )
  const IDs = (list: SeenCalendar[]) => JSON.stringify(list.map(({ ID }) => ID))
  const rows = db.all<RowColumns>(
    `WITH found AS (
       SELECT eventID FROM appointmentDays
       WHERE isTemplate = 0 AND quorlID IN (SELECT value FROM json_each(?2)) AND isLong = 0
         AND startTime >= ?3 - ${week} AND startTime < ?4 AND endTime >= ?3
       UNION ALL SELECT eventID FROM appointmentDays
       WHERE isTemplate = 0 AND quorlID IN (SELECT value FROM json_each(?2)) AND isLong = 1
         AND startTime >= ?3 - ${longest} AND startTime < ?4 AND endTime >= ?3)
     SELECT appointmentDays.taskID, dayID, appointmentDays.eventID, quorlID, calendarID, title, startTime, endTime,
       isAllDay, locationID, locExtra,
       CASE WHEN options ->> 'hasParticipation'
         -- Once it is over, it keeps those who were invited.
         AND iif(isKept AND endTime <= ?7, state IS NOT NULL, ${isInvited})
         THEN coalesce(state, 'pending') END AS ownState
     FROM found CROSS JOIN appointmentDays USING (eventID)
       JOIN appointmentVersions ON appointmentVersions.ID = versionID
       LEFT JOIN appointmentAnswers ON appointmentAnswers.eventID = appointmentDays.eventID AND userID = ?1
     WHERE calendarID IN (SELECT value FROM json_each(?5))
       OR isPublic AND calendarID IN (SELECT value FROM json_each(?6)) OR ${hasPart}
     ORDER BY startTime, endTime DESC, appointmentDays.eventID LIMIT ${most}`,
    userID,
    JSON.stringify(quorls),
    from,
    to,
    IDs(calendars.filter(({ isEditor }) => isEditor)),
    IDs(calendars),
    unixNow(),
  )
  return rows.map(appointmentRow)
}
