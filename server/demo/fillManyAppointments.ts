import type { Database } from '../core/data/database.ts'
import { localTime } from '../core/time/localTime.ts'
import { secondsPerHour, unixNow } from '../core/time/time.ts'
import { createSharedCalendar } from '../tasks/calendar/calendars.ts'
import { reserveIDs } from '../tasks/calendar/reserveIDs.ts'
import { momentsOn } from '../tasks/calendar/times.ts'
import { dayIDOf } from '../tasks/series/dayIDs.ts'
import { insertAll, withoutIndexes, type Row } from './bulk.ts'
import { createRandom, type Random } from './random.ts'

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

const hotelCount = 40
/** Appointments per month in the calendar of each hotel. */
const countPerMonth = 25
/** The first and last month of the appointments, from today. */
const firstMonth = -6
const lastMonth = 12
const countPerHotel = countPerMonth * (lastMonth - firstMonth)
const daysPerMonth = 30

/** Adds appointments for benchmarks: a thousand each month for a user who sees the calendars of all hotels. */
export function fillManyAppointments(db: Database) {
  const random = createRandom(11)
  const hotels = db.all<{ quorlID: number; timezone: string; people: string }>(
    `SELECT quorls.ID AS quorlID, timezone, json_group_array(userID) AS people
     FROM quorls JOIN memberships ON quorlID = quorls.ID GROUP BY quorls.ID ORDER BY quorls.ID DESC LIMIT ${hotelCount}`,
  )
  const createTime = unixNow()
  const firstTaskID = reserveIDs(db, 'tasks', hotels.length * countPerHotel)
  const firstEventID = reserveIDs(db, 'taskDays', hotels.length * countPerHotel)
  const { last: lastVersionID } = db.get<{ last: number }>(
    'SELECT coalesce(max(ID), 0) AS last FROM appointmentVersions',
  )!

  const versions: Row[] = []
  const people: Row[] = []
  const appointments: Row[] = []
  const days: Row[] = []
  for (const hotel of hotels) {
    const { quorlID, timezone } = hotel
    const calendarID = createSharedCalendar(db, { quorlID, name: 'House', color: '#1f5fa8' })
    const staff: number[] = JSON.parse(hotel.people)
    const firstDay = localTime(createTime, timezone).day + firstMonth * daysPerMonth
    for (let index = 0; index < countPerHotel; index++) {
      const number = versions.length
      const taskID = firstTaskID + number
      const versionID = lastVersionID + 1 + number
      const day = firstDay + Math.floor((index * daysPerMonth) / countPerMonth)
      const times = randomTimes(random)
      const userID = random.pick(staff)
      versions.push({
        ID: versionID,
        taskID,
        calendarID,
        createrID: random.pick(staff),
        createTime,
        title: `${random.pick(titles)} (${number})`,
        text: '<p>As agreed.</p>',
        isPublic: 1,
        ...times,
        options: JSON.stringify({ ...options, recipients: { user: [userID], group: [] } }),
      })
      people.push({ versionID, userID, isObserver: 0 })
      appointments.push({ ID: taskID, quorlID, versionID, firstDay: day })
      days.push({
        eventID: firstEventID + number,
        taskID,
        dayID: dayIDOf(day),
        versionID,
        quorlID,
        isTemplate: 0,
        planned: day,
        ...momentsOn(day, times as Parameters<typeof momentsOn>[1], timezone),
      })
    }
  }
  withoutIndexes(db, ['appointmentVersions', 'appointmentPeople', 'appointments', 'appointmentDays'], () => {
    insertAll(db, 'appointmentVersions', versions)
    insertAll(db, 'appointmentPeople', people)
    insertAll(db, 'appointments', appointments)
    insertAll(db, 'appointmentDays', days)
  })
}

/** Most appointments take an hour, some take one or more whole days. */
function randomTimes(random: Random) {
  const isAllDay = random.once(6)
  const startSeconds = (7 + random.below(12)) * secondsPerHour
  if (!isAllDay) return { isAllDay: 0, startSeconds, endSeconds: startSeconds + secondsPerHour, laterDays: 0 }
  return { isAllDay: 1, startSeconds: 0, endSeconds: 24 * secondsPerHour - 1, laterDays: random.below(3) }
}
