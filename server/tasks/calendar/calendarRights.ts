import { areas } from '../../../api/org/entryTypes.ts'
import type { Database } from '../../core/data/database.ts'
import { areaAccessSql, isAdminSql, isInternalSql, rightsTable } from '../../core/org/rights.ts'
import { productsOf } from '../../core/org/tools.ts'
import { namesUserSql } from './people.ts'

export interface VisibleCalendar {
  ID: number
  quorlID: number
  /** The owner of a personal calendar. */
  userID: number | null
  name: string
  color: string
  isActive: 0 | 1
  /** Whether everybody who sees the calendar may add appointments. */
  isOpen: 0 | 1
  /** Whether the user manages all appointments in it, and reads private ones. */
  isEditor: 0 | 1
}

// These SQL conditions are about user ?1 and a row of `calendars`.
const isOwnerSql = 'calendars.userID IS ?1'
const isOfHotelSql = 'calendars.userID IS NULL'

const isMemberSql = (condition = 'true') => `EXISTS (SELECT 1 FROM calendarMembers AS member
  WHERE calendarID = calendars.ID AND ${condition} AND ${namesUserSql('member', '?1', 'true')})`

const isVisibleSql = `(${areaAccessSql('calendars.quorlID', `'${areas.calendar.lock}'`)} AND (${isOwnerSql}
  OR ${isOfHotelSql} AND (${isAdminSql('calendars.quorlID')} OR ${isInternalSql('calendars.quorlID')} AND ${isMemberSql()})))`

const isEditorSql = `(${isOwnerSql}
  OR ${isOfHotelSql} AND (${isAdminSql('calendars.quorlID')} OR ${isMemberSql('isEditor')}))`

/**
 * SQL query for the calendars that user ?1 sees, as `VisibleCalendar`. Personal calendars are only visible to their
 * owners, not even to administrators.
 */
export const visibleCalendarsSql = `SELECT calendars.*, ${isEditorSql} AS isEditor FROM calendars WHERE ${isVisibleSql}`

export const calendarFor = (db: Database, userID: number, calendarID: number): VisibleCalendar | undefined =>
  db.get<VisibleCalendar>(`${visibleCalendarsSql} AND calendars.ID = ?2`, userID, calendarID)

/** Returns the hotels in which the user may create appointments. */
export function writableQuorls(db: Database, userID: number, quorlIDs: number[]): Set<number> {
  const permissions = rightsTable(db, userID, quorlIDs)
  const isWritable = (quorlID: number) => {
    const permission = permissions[quorlID]?.calendar
    const mayWrite = permission?.createSelf || permission?.createOther
    return mayWrite && productsOf(db, quorlID).includes(areas.calendar.module)
  }
  return new Set(quorlIDs.filter(isWritable))
}

export const mayCreate = (db: Database, userID: number, quorlID: number): boolean =>
  writableQuorls(db, userID, [quorlID]).has(quorlID)

/**
 * Returns whether the user may add any appointment to the calendar (`edit`), or only those that they manage themselves
 * (`editSelf`).
 */
export function calendarRights({ isActive, isOpen, isEditor }: VisibleCalendar, mayCreate: boolean) {
  if (!isActive || !mayCreate) return { edit: false, editSelf: false }
  return { edit: !!isEditor, editSelf: !!isOpen || !!isEditor }
}
