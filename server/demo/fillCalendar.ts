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
export function fillCalendar(stage: DemoContext, places: DemoQuorl[]) {
  const { db, crowd } = stage
  for (const { house, name, color, for: groups, editors, isClosed } of calendars) {
    const place = places[house]!
    const isOpen = isClosed ? 0 : 1
    const calendarID = db.insert('calendars', { quorlID: place.quorlID, name, color, isOpen })
    const add = (who: object) => db.insert('calendarMembers', { calendarID, ...who })
    for (const { ID: userID } of crowd(editors)) add({ userID, isEditor: 1 })
    if (!groups) add({})
    for (const duty of groups ?? []) add({ groupID: groupID(db, place, duty) })
  }
  for (const appointment of appointments) addAppointment(stage, places[appointment.house]!, appointment)
}

function calendarOf(db: Database, { quorlID }: DemoQuorl, name: string | undefined, userID: number): number {
  const ownCalendarSql = 'SELECT ID FROM calendars WHERE quorlID = ? AND userID = ?'
  const found = name
    ? db.get<{ ID: number }>('SELECT ID FROM calendars WHERE quorlID = ? AND name = ?', quorlID, name)
    : db.get<{ ID: number }>(ownCalendarSql, quorlID, userID)
  return found?.ID ?? db.insert('calendars', { quorlID, userID, name: '', color: '#5b6b7f' })
}

/** Moves a day at the weekend to the next Monday. */
const workday = (day: Day) => day + Math.max(0, 8 - weekdayOf(day)) * (weekdayOf(day) > 5 ? 1 : 0)

const asText = (day: Day) => {
  const { year, month, dayOfMonth } = dateOf(day)
  return `${dayOfMonth}.${month}.${year}`
}

function timesOf({ days, hours, repeat }: DemoAppointment, now: number, timezone: string) {
  const today = localTime(now, timezone).day
  const [from, to = from] = days
  const first = repeat ? workday(today + from) - 28 : today + from
  const rule = repeat && { rate: 1, repeatType: repeat.type, dayOfWeek: repeat.dayOfWeek }
  if (!hours) {
    const last = first + to - from
    return { allDay: 'on', ignoreHours: 'on', startDate: asText(first), endDate: asText(last), ...rule } as const
  }
  const [start, end] = hours.map(one => `@${toUnixTime({ day: first, seconds: one * secondsPerHour }, timezone)}`) as [
    string,
    string,
  ]
  return { start, end, ...rule }
}

function addAppointment(stage: DemoContext, place: DemoQuorl, appointment: DemoAppointment) {
  const { db, who, crowd, isPerson, when, tell, now } = stage
  const { quorlID, timezone } = place
  const { title, text = '', by, to = [], hoursAgo = 30 } = appointment
  const author = who(by).ID
  const request: AppointmentEditRequest = {
    editOptions: { taskID: 0 },
    basicData: {
      head: title,
      text,
      quorlID,
      calendarID: calendarOf(db, place, appointment.calendar, author),
      isPublic: 1,
      locationID: nodeID(db, place, 'locations', appointment.place),
    },
    stateOptions: { finishType: 'all', participation: to.length ? 1 : 0 },
    timeOptions: timesOf(appointment, now, timezone),
    notificationOptions: { role: { CREATER: 'no', RECIPIENTS: '30', SUBSCRIBER: 'no' } },
    recipients: {
      user: to.filter(isPerson).map(name => who(name).ID),
      group: to.filter(word => word !== 'all' && !isPerson(word)).map(duty => groupID(db, place, duty)),
      ...(to.includes('all') && { all: true }),
    },
  }
  const created = createAppointment(db, quorlID, parseAppointmentInput(db, request, timezone), { userID: author })
  const createTime = when(hoursAgo, timezone)
  db.run('UPDATE appointmentVersions SET createTime = ? WHERE ID = ?', createTime, created.versionID)

  // Replies belong to the next occurrence of a series.
  const entry = findEntry(db, { ...appointmentRef(created), dayID: appointment.repeat ? 0 : created.dayID })!
  stage.addFiles({ ...entry, ...filesOfVersion(created.versionID) }, '', appointment.files ?? [], by, createTime)
  const invited = invitedUsers(db, created).filter(ID => ID !== author)
  tell(entry, { by, action: 'invite', text, time: createTime, to: invited })
  for (const state of ['accepted', 'maybe', 'denied'] as const satisfies ParticipationState[]) {
    crowd(appointment[state]).forEach(({ ID: userID }, at) =>
      db.insert('appointmentAnswers', {
        eventID: entry.itemID,
        userID,
        state,
        since: when(Math.max(0.1, hoursAgo - 3 - 2 * at), timezone),
      }),
    )
  }
  if (appointment.comments) fillComments(stage, { entry, hoursAgo, timezone }, appointment.comments)
}
