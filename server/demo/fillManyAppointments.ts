import type { Database } from '../core/data/database.ts'
import { localTime } from '../core/time/localTime.ts'
import { secondsPerHour, unixNow } from '../core/time/time.ts'
import { createSharedCalendar } from '../tasks/calendar/calendars.ts'
import { reserveIDs } from '../tasks/calendar/reserveIDs.ts'
import { momentsOn } from '../tasks/calendar/times.ts'
import { dayIDOf } from '../tasks/series/dayIDs.ts'
import { insertAll, withoutIndexes } from './bulk.ts'
import { createRandom } from './random.ts'

const titles = [
  'Shift planning',
  'Supplier visit',
  'Interview',
  'Tasting',
  'Training',
  'Site inspection',
  'Wine evening',
]
const options = {
  observers: {},
  tags: [],
  notificationConfig: {},
  reminder: {},
  hasParticipation: true,
  recipientEdit: false,
}

const houses = 40
/** Appointments per month in the calendar of each hotel. */
const perMonth = 25
const months = [-6, 12] as const
const daysOfMonth = 30

/** Adds appointments for benchmarks: a thousand each month for a user who sees the calendars of all hotels. */
export function fillManyAppointments(db: Database) {
  const random = createRandom(11)
  const quorls = db.all<{ quorlID: number; timezone: string; people: string }>(
    `SELECT quorls.ID AS quorlID, timezone, json_group_array(userID) AS people
     FROM quorls JOIN memberships ON quorlID = quorls.ID GROUP BY quorls.ID ORDER BY quorls.ID DESC LIMIT ${houses}`,
  )
  const createTime = unixNow()
  const count = quorls.length * perMonth * (months[1] - months[0])
  const [firstID, firstEvent] = [reserveIDs(db, 'tasks', count), reserveIDs(db, 'taskDays', count)]
  const { last } = db.get<{ last: number }>('SELECT coalesce(max(ID), 0) AS last FROM appointmentVersions')!

  const rows = quorls.flatMap(({ quorlID, timezone, people }, house) => {
    const calendarID = createSharedCalendar(db, { quorlID, name: 'House', color: '#1f5fa8' })
    const staff = JSON.parse(people) as number[]
    const today = localTime(createTime, timezone).day
    return Array.from({ length: count / quorls.length }, (_, at) => {
      const number = house * (count / quorls.length) + at
      const [ID, versionID] = [firstID + number, last + 1 + number]
      const date = today + months[0] * daysOfMonth + Math.floor((at * daysOfMonth) / perMonth)
      const isAllDay = random.once(6) ? 1 : 0
      const start = (7 + random.below(12)) * secondsPerHour
      const times = isAllDay
        ? { isAllDay, startSeconds: 0, endSeconds: 24 * secondsPerHour - 1, laterDays: random.below(3) }
        : { isAllDay, startSeconds: start, endSeconds: start + secondsPerHour, laterDays: 0 }
      const userID = random.pick(staff)
      return {
        version: {
          ID: versionID,
          taskID: ID,
          calendarID,
          createrID: random.pick(staff),
          createTime,
          title: `${random.pick(titles)} (${number})`,
          text: '<p>As agreed.</p>',
          isPublic: 1,
          ...times,
          options: JSON.stringify({ ...options, recipients: { user: [userID], group: [] } }),
        },
        person: { versionID, userID, isObserver: 0 },
        appointment: { ID, quorlID, versionID, firstDay: date },
        day: {
          eventID: firstEvent + number,
          taskID: ID,
          dayID: dayIDOf(date),
          versionID,
          quorlID,
          isTemplate: 0,
          planned: date,
          ...momentsOn(date, times as Parameters<typeof momentsOn>[1], timezone),
        },
      }
    })
  })
  withoutIndexes(db, ['appointmentVersions', 'appointmentPeople', 'appointments', 'appointmentDays'], () => {
    insertAll(
      db,
      'appointmentVersions',
      rows.map(row => row.version),
    )
    insertAll(
      db,
      'appointmentPeople',
      rows.map(row => row.person),
    )
    insertAll(
      db,
      'appointments',
      rows.map(row => row.appointment),
    )
    insertAll(
      db,
      'appointmentDays',
      rows.map(row => row.day),
    )
  })
}
