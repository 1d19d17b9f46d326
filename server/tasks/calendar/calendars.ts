import type { RecipientsJson } from '../../../api/common.ts'
import type { CalendarListAnswer, CalendarRecord } from '../../../api/tasks/calendar.ts'
import type { FastifyInstance } from 'fastify'
import type { Database } from '../../core/data/database.ts'
import { visibleQuorls } from '../../core/house/directory.ts'
import { adminsOf, letInto } from '../../core/house/rights.ts'
import { sessionOf } from '../../core/house/access.ts'
import { calendarRights, seenCalendars, writableQuorls, type SeenCalendar } from './rights.ts'

const ownColor = '#5b6b7f'

/** A calendar in which everybody of the house sees and adds what concerns all. */
export function addHouseCalendar(db: Database, quorl: Pick<SeenCalendar, 'quorlID' | 'name' | 'color'>): number {
  const calendarID = db.insert('calendars', quorl)
  db.insert('calendarMembers', { calendarID })
  return calendarID
}

/** Everybody has a calendar of her own where she is at home, from the first time that she looks. */
function keepOwn(db: Database, userID: number, writable: Set<number>) {
  const { homequorlID } = db.get<{ homequorlID: number }>('SELECT homequorlID FROM users WHERE ID = ?', userID)!
  if (!writable.has(homequorlID)) return
  if (db.get('SELECT 1 FROM calendars WHERE quorlID = ? AND userID = ?', homequorlID, userID)) return
  db.whenPossible(() => db.insert('calendars', { quorlID: homequorlID, userID, name: '', color: ownColor }))
}

interface MemberRow {
  calendarID: number
  userID: number | null
  groupID: number | null
  isEditor: 0 | 1
}

function subscriptionsOf(members: MemberRow[] = [], owner: number | null): CalendarRecord['subscriptions'] {
  return {
    all: members.some(({ userID, groupID }) => userID === null && groupID === null),
    user: [...(owner ? [owner] : []), ...members.flatMap(({ userID }) => userID ?? [])],
    groups: members.flatMap(({ groupID }) => groupID ?? []),
  }
}

/** Nobody else looks into a person's own. */
const readersOf = (db: Database, { quorlID, userID }: SeenCalendar, members: MemberRow[] = []): RecipientsJson => {
  if (userID) return {}
  const editors = members.filter(({ isEditor }) => isEditor)
  const people = [...adminsOf(db, quorlID), ...editors.flatMap(one => one.userID ?? [])]
  return { user: [...new Set(people)], group: editors.flatMap(({ groupID }) => groupID ?? []) }
}

/** The calendars that somebody sees, her own first. */
function calendarRecords(db: Database, userID: number, quorlIDs: number[]): CalendarRecord[] {
  const open = letInto(db, userID, quorlIDs, 'noCalendar')
  const writable = writableQuorls(db, userID, open)
  keepOwn(db, userID, writable)
  const calendars = db.all<SeenCalendar>(
    `${seenCalendars} AND quorlID IN (SELECT value FROM json_each(?2)) ORDER BY userID IS NULL, ID`,
    userID,
    JSON.stringify(open),
  )
  const members = db.all<MemberRow>(
    'SELECT calendarID, userID, groupID, isEditor FROM calendarMembers WHERE calendarID IN (SELECT value FROM json_each(?))',
    JSON.stringify(calendars.map(({ ID }) => ID)),
  )
  const byCalendar = Map.groupBy(members, ({ calendarID }) => calendarID)
  const { name: ownName } = db.get<{ name: string }>('SELECT name FROM users WHERE ID = ?', userID)!
  return calendars.map(calendar => ({
    ID: calendar.ID,
    name: calendar.userID ? ownName : calendar.name,
    color: calendar.color,
    quorlID: calendar.quorlID,
    isActive: !!calendar.isActive,
    currentUserRights: calendarRights(calendar, writable.has(calendar.quorlID)),
    subscriptions: subscriptionsOf(byCalendar.get(calendar.ID), calendar.userID),
    alwaysReading: readersOf(db, calendar, byCalendar.get(calendar.ID)),
    ...(calendar.userID && { personalCalendarForUser: calendar.userID }),
  }))
}

export function calendars(app: FastifyInstance) {
  const { db } = app
  app.get('/calendar/calendarList.json', (request): CalendarListAnswer => {
    const session = sessionOf(request)
    return { success: true, calendar: calendarRecords(db, session.userID, visibleQuorls(db, session).open) }
  })
}
