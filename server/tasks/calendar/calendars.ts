import type { RecipientsJson } from '../../../api/common.ts'
import type { CalendarListAnswer, CalendarRecord } from '../../../api/tasks/calendar.ts'
import type { FastifyInstance } from 'fastify'
import type { Database } from '../../core/data/database.ts'
import { visibleQuorls } from '../../core/org/directory.ts'
import { adminsOf, quorlsWithArea } from '../../core/org/rights.ts'
import { sessionOf } from '../../core/org/access.ts'
import { calendarRights, visibleCalendarsSql, writableQuorls, type VisibleCalendar } from './calendarRights.ts'

const ownColor = '#5b6b7f'

/** Creates a calendar that all internal users see and can add appointments to. */
export function createSharedCalendar(db: Database, quorl: Pick<VisibleCalendar, 'quorlID' | 'name' | 'color'>): number {
  const calendarID = db.insert('calendars', quorl)
  db.insert('calendarMembers', { calendarID })
  return calendarID
}

/** Creates the user's personal calendar in their home hotel when they first open the calendars. */
function createPersonalCalendar(db: Database, userID: number, writable: Set<number>) {
  const { homequorlID } = db.get<{ homequorlID: number }>('SELECT homequorlID FROM users WHERE ID = ?', userID)!
  if (!writable.has(homequorlID)) return
  if (db.get('SELECT 1 FROM calendars WHERE quorlID = ? AND userID = ?', homequorlID, userID)) return
  db.tryToWrite(() => db.insert('calendars', { quorlID: homequorlID, userID, name: '', color: ownColor }))
}

interface MemberRow {
  calendarID: number
  userID: number | null
  groupID: number | null
  isEditor: 0 | 1
}

const usersAmong = (members: MemberRow[]): number[] => members.map(({ userID }) => userID).filter(ID => ID !== null)
const groupsAmong = (members: MemberRow[]): number[] => members.map(({ groupID }) => groupID).filter(ID => ID !== null)

/** Returns who sees a calendar. `ownerID` is the user whose personal calendar it is. */
function subscriptionsOf(members: MemberRow[], ownerID: number | null): CalendarRecord['subscriptions'] {
  const userIDs = usersAmong(members)
  return {
    // A row without a user and a group stands for all internal users.
    all: members.some(({ userID, groupID }) => userID === null && groupID === null),
    user: ownerID ? [ownerID, ...userIDs] : userIDs,
    groups: groupsAmong(members),
  }
}

/** Returns who else can read private appointments in a calendar. In a personal calendar, nobody else can. */
function readersOf(db: Database, { quorlID, userID: ownerID }: VisibleCalendar, members: MemberRow[]): RecipientsJson {
  if (ownerID) return {}
  const editors = members.filter(({ isEditor }) => isEditor)
  const userIDs = new Set([...adminsOf(db, quorlID), ...usersAmong(editors)])
  return { user: [...userIDs], group: groupsAmong(editors) }
}

/** Returns the calendars that the user sees, beginning with their own. */
function calendarRecords(db: Database, userID: number, quorlIDs: number[]): CalendarRecord[] {
  const open = quorlsWithArea(db, userID, quorlIDs, 'noCalendar')
  const writable = writableQuorls(db, userID, open)
  createPersonalCalendar(db, userID, writable)
  const visibleCalendars = db.all<VisibleCalendar>(
    `${visibleCalendarsSql} AND quorlID IN (SELECT value FROM json_each(?2)) ORDER BY userID IS NULL, ID`,
    userID,
    JSON.stringify(open),
  )
  const members = db.all<MemberRow>(
    'SELECT calendarID, userID, groupID, isEditor FROM calendarMembers WHERE calendarID IN (SELECT value FROM json_each(?))',
    JSON.stringify(visibleCalendars.map(({ ID }) => ID)),
  )
  const membersByCalendar = Map.groupBy(members, ({ calendarID }) => calendarID)
  const { name: ownName } = db.get<{ name: string }>('SELECT name FROM users WHERE ID = ?', userID)!
  return visibleCalendars.map(calendar => {
    const calendarMembers = membersByCalendar.get(calendar.ID) ?? []
    return {
      ID: calendar.ID,
      name: calendar.userID ? ownName : calendar.name,
      color: calendar.color,
      quorlID: calendar.quorlID,
      isActive: !!calendar.isActive,
      currentUserRights: calendarRights(calendar, writable.has(calendar.quorlID)),
      subscriptions: subscriptionsOf(calendarMembers, calendar.userID),
      alwaysReading: readersOf(db, calendar, calendarMembers),
      personalCalendarForUser: calendar.userID ?? undefined,
    }
  })
}

export function calendars(app: FastifyInstance) {
  const { db } = app
  app.get('/calendar/calendarList.json', (request): CalendarListAnswer => {
    const session = sessionOf(request)
    return { success: true, calendar: calendarRecords(db, session.userID, visibleQuorls(db, session).accessibleIDs) }
  })
}
