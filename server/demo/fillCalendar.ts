import type { AppointmentEditRequest, ParticipationState } from '../../api/tasks/calendar.ts'
import type { Database } from '../core/data/database.ts'
import { dateOf, localTime, toUnixTime, weekdayOf, type Day } from '../core/time/localTime.ts'
import { secondsPerHour } from '../core/time/time.ts'
import { findEntry } from '../entries/entryKinds.ts'
import { invitedUsers } from '../tasks/calendar/people.ts'
import { filesOfVersion, appointmentRef } from '../tasks/calendar/rows.ts'
import { parseAppointmentInput } from '../tasks/calendar/formInput.ts'
import { createAppointment } from '../tasks/calendar/store.ts'
import { appointments, calendars, type DemoAppointment } from './entries/appointments.ts'
import { fillComments } from './entries/comments.ts'
import { groupID, nodeID, type DemoQuorl } from './fillTasks.ts'
import type { DemoContext } from './demoContext.ts'

/** Adds the calendars of each hotel, with appointments around today. */
export function fillCalendar(context: DemoContext, hotels: DemoQuorl[]) {
  const { db, peopleNamed } = context
  for (const { house, name, color, for: groups, editors, isClosed } of calendars) {
    const hotel = hotels[house]!
    const isOpen = isClosed ? 0 : 1
    const calendarID = db.insert('calendars', { quorlID: hotel.quorlID, name, color, isOpen })
    for (const { ID: userID } of peopleNamed(editors)) {
      db.insert('calendarMembers', { calendarID, userID, isEditor: 1 })
    }
    // A member without a user or group stands for everybody.
    if (!groups) db.insert('calendarMembers', { calendarID })
    for (const duty of groups ?? []) db.insert('calendarMembers', { calendarID, groupID: groupID(db, hotel, duty) })
  }
  for (const appointment of appointments) addAppointment(context, hotels[appointment.house]!, appointment)
}

/** Returns the calendar with this name, or else the user's own calendar, which is added if it doesn't exist. */
function calendarOf(db: Database, { quorlID }: DemoQuorl, name: string | undefined, userID: number): number {
  const sharedCalendarSql = 'SELECT ID FROM calendars WHERE quorlID = ? AND name = ?'
  const ownCalendarSql = 'SELECT ID FROM calendars WHERE quorlID = ? AND userID = ?'
  const calendar = name
    ? db.get<{ ID: number }>(sharedCalendarSql, quorlID, name)
    : db.get<{ ID: number }>(ownCalendarSql, quorlID, userID)
  return calendar?.ID ?? db.insert('calendars', { quorlID, userID, name: '', color: '#5b6b7f' })
}

/** Moves a day at the weekend to the next Monday. */
function workday(day: Day): Day {
  const weekday = weekdayOf(day)
  return weekday > 5 ? day + 8 - weekday : day
}

/** Formats a day as forms send it: "24.12.2026". */
const formatDate = (day: Day) => {
  const { year, month, dayOfMonth } = dateOf(day)
  return `${dayOfMonth}.${month}.${year}`
}

function timesOf({ days, hours, repeat }: DemoAppointment, now: number, timezone: string) {
  const today = localTime(now, timezone).day
  const [from, to = from] = days
  // Series have begun four weeks ago.
  const firstDay = repeat ? workday(today + from) - 28 : today + from
  const rule = repeat && { rate: 1, repeatType: repeat.type, dayOfWeek: repeat.dayOfWeek }
  if (!hours) {
    const startDate = formatDate(firstDay)
    const endDate = formatDate(firstDay + to - from)
    return { allDay: 'on', ignoreHours: 'on', startDate, endDate, ...rule } as const
  }
  const timeAt = (hour: number) => `@${toUnixTime({ day: firstDay, seconds: hour * secondsPerHour }, timezone)}`
  const [startHour, endHour] = hours
  return { start: timeAt(startHour), end: timeAt(endHour), ...rule }
}

function addAppointment(context: DemoContext, hotel: DemoQuorl, appointment: DemoAppointment) {
  const { db, personNamed, peopleNamed, isPerson, timeAgo, addActivity, now } = context
  const { quorlID, timezone } = hotel
  // `to` contains first names, duties of groups, and "all".
  const { title, text = '', by, to = [], hoursAgo = 30 } = appointment
  const isForAll = to.includes('all')
  const invitedPeople = to.filter(isPerson)
  const invitedDuties = to.filter(word => word !== 'all' && !isPerson(word))
  const author = personNamed(by).ID
  const request: AppointmentEditRequest = {
    editOptions: { taskID: 0 },
    basicData: {
      head: title,
      text,
      quorlID,
      calendarID: calendarOf(db, hotel, appointment.calendar, author),
      isPublic: 1,
      locationID: nodeID(db, hotel, 'locations', appointment.place),
    },
    stateOptions: { finishType: 'all', participation: to.length ? 1 : 0 },
    timeOptions: timesOf(appointment, now, timezone),
    notificationOptions: { role: { CREATER: 'no', RECIPIENTS: '30', SUBSCRIBER: 'no' } },
    recipients: {
      user: invitedPeople.map(name => personNamed(name).ID),
      group: invitedDuties.map(duty => groupID(db, hotel, duty)),
      all: isForAll ? true : undefined,
    },
  }
  const created = createAppointment(db, quorlID, parseAppointmentInput(db, request, timezone), { userID: author })
  const createTime = timeAgo(hoursAgo, timezone)
  db.run('UPDATE appointmentVersions SET createTime = ? WHERE ID = ?', createTime, created.versionID)

  // Replies belong to the next occurrence of a series.
  const entry = findEntry(db, { ...appointmentRef(created), dayID: appointment.repeat ? 0 : created.dayID })!
  context.addFiles({ ...entry, ...filesOfVersion(created.versionID) }, '', appointment.files ?? [], by, createTime)
  const invited = invitedUsers(db, created).filter(ID => ID !== author)
  addActivity(entry, { by, action: 'invite', text, time: createTime, to: invited })
  for (const state of ['accepted', 'maybe', 'denied'] as const satisfies ParticipationState[]) {
    for (const [index, { ID: userID }] of peopleNamed(appointment[state]).entries()) {
      const since = timeAgo(Math.max(0.1, hoursAgo - 3 - 2 * index), timezone)
      db.insert('appointmentAnswers', { eventID: entry.itemID, userID, state, since })
    }
  }
  if (appointment.comments) fillComments(context, { entry, hoursAgo, timezone }, appointment.comments)
}
