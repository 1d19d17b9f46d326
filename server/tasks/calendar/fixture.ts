import type { AppointmentEditRequest, AppointmentRow, CalendarEvent } from '../../../api/tasks/calendar.ts'
import { localTime, toUnixTime } from '../../core/time/localTime.ts'
import { unixNow } from '../../core/time/time.ts'
import { openHotel } from '../../testing/fixture.ts'

export const [ann, ben, cem, dora] = [1, 2, 3, 4] as const

export type Changes = { [Part in keyof AppointmentEditRequest]?: Partial<AppointmentEditRequest[Part]> }
export type Place = Pick<CalendarEvent, 'taskID' | 'dayID'>

export const timezone = 'Europe/London'
export const today = localTime(unixNow(), timezone).day
/** Returns the Unix time of an hour in the hotel's time zone, `days` days from today. */
export const at = (days: number, hour: number) => toUnixTime({ day: today + days, seconds: hour * 3600 }, timezone)

/**
 * Creates a test hotel with three calendars: House (1) for everybody, Kitchen (2), to which Ben can add appointments,
 * and Office (3), which only Dora and administrators see and manage.
 */
export async function createCalendarTestHotel() {
  const hotel = await openHotel()
  const { app } = hotel
  app.db.run(`UPDATE quorls SET products = '["tasks2", "calendar2", "calendarTemplates"]'`)
  for (const statement of [
    `INSERT INTO calendars (ID, quorlID, name, color) VALUES
      (1, 1, 'House', '#0b6b62'), (2, 1, 'Kitchen', '#7a2e3a'), (3, 1, 'Office', '#345'), (4, 2, 'Park', '#678')`,
    `INSERT INTO calendarMembers (calendarID, userID, groupID, isEditor) VALUES
      (1, NULL, NULL, 0), (2, NULL, 3, 0), (3, 4, NULL, 1), (4, NULL, NULL, 0)`,
  ]) {
    app.db.run(statement)
  }
  const sessions = new Map<number, ReturnType<typeof hotel.enter>>()
  const as = (userID: number) => {
    if (!sessions.has(userID)) sessions.set(userID, hotel.enter(userID))
    return sessions.get(userID)!
  }
  const call = async (userID: number, path: string, body: object) =>
    (await hotel.post(`/${path}`, body, as(userID))).json()

  const edit = (userID: number, head: string, changes: Changes = {}) =>
    call(userID, 'calendar2/edit', {
      editOptions: { taskID: 0, ...changes.editOptions },
      basicData: { head, text: '', quorlID: 1, calendarID: 1, isPublic: 1, ...changes.basicData },
      stateOptions: { participation: 1, ...changes.stateOptions },
      timeOptions: { start: `@${at(1, 10)}`, end: `@${at(1, 11)}`, ...changes.timeOptions },
      notificationOptions: { role: {}, ...changes.notificationOptions },
      recipients: { user: [ben], group: [], ...changes.recipients },
      observers: changes.observers,
    })

  return {
    ...hotel,
    as,
    call,
    edit,
    /** Creates an appointment, by default from Ann for Ben, tomorrow at 10. */
    async create(head: string, changes: Changes = {}): Promise<CalendarEvent> {
      const { event, error } = await edit(ann, head, changes)
      if (!event) throw new Error(error)
      return event
    },
    detail: async (userID: number, { taskID, dayID }: Place): Promise<CalendarEvent> =>
      (await call(userID, 'calendar2/detail', { taskID, dayID })).event,
    /** Returns the appointments that a user sees in a period, in days from today. */
    rows: async (userID: number, from = 0, to = 40): Promise<AppointmentRow[]> =>
      (await call(userID, 'calendar2.json', { start: at(from, 0), end: at(to, 0) })).events,
  }
}
