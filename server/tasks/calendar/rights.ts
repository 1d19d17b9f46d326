import { areas } from '../../../api/org/entryTypes.ts'
import type { Database } from '../../core/data/database.ts'
import { isAdminSql, isAdmin, areaAccessSql, isInternalSql, rightsTable } from '../../core/org/rights.ts'
import { productsOf } from '../../core/org/tools.ts'
import type { EntryRights } from '../../entries/entry.ts'
import { mayEditContent, mayUseContentSql } from '../../entries/templates/rights.ts'
import { namesUserSql, invitedUsers } from './people.ts'
import { optionsOf, type AppointmentOccurrence } from './rows.ts'

const lockSql = `'${areas.calendar.lock}'`

const isMemberSql = (condition = '') => `EXISTS (
  SELECT 1 FROM calendarMembers AS member
  WHERE calendarID = calendars.ID ${condition} AND ${namesUserSql('member', '?1', 'true')})`

/** SQL: whether user ?1 sees a row of `calendars`, and the public appointments in it. */
export const isVisibleSql = `(${areaAccessSql('calendars.quorlID', lockSql)} AND CASE WHEN calendars.userID IS NULL
  THEN ${isAdminSql('calendars.quorlID')} OR ${isInternalSql('calendars.quorlID')} AND ${isMemberSql()}
  ELSE calendars.userID = ?1 END)`

/** SQL: whether user ?1 manages all appointments of a calendar that they see. */
export const isEditorSql = `CASE WHEN calendars.userID IS NULL
  THEN ${isAdminSql('calendars.quorlID')} OR ${isMemberSql('AND isEditor')} ELSE true END`

const isNamedSql = (condition: string) => `EXISTS (SELECT 1 FROM appointmentPeople AS person
  WHERE versionID = appointmentVersions.ID ${condition}
    AND ${namesUserSql('person', '?1', isInternalSql('appointmentDays.quorlID'))})`

/** SQL: whether user ?1 is invited. */
export const isInvitedSql = isNamedSql('AND isObserver = 0')

/**
 * SQL: whether user ?1 is an administrator who takes over an appointment from the personal calendar of a user who has
 * left. That is the case if only external users were invited, so that no colleague knows of it.
 */
const isTakenOverSql = `(
  EXISTS (SELECT 1 FROM calendars JOIN memberships USING (quorlID, userID)
    WHERE calendars.ID = appointmentVersions.calendarID AND isActivated = '0' AND ${isAdminSql('calendars.quorlID')})
  AND (SELECT min(instr(',' || states || ',', ',external,') > 0) FROM memberships
    WHERE quorlID = appointmentDays.quorlID AND isActivated != '0' AND userID IN (
      SELECT coalesce(person.userID, groupMembers.userID)
      FROM appointmentPeople AS person LEFT JOIN groupMembers USING (groupID)
      WHERE versionID = appointmentVersions.ID AND isObserver = 0)))`

/**
 * SQL: whether user ?1 created the appointment, was invited to it or made an observer, or has taken it over. Users who
 * chose to observe it themselves only have access as long as everybody else has.
 */
export const isInvolvedSql = `(appointmentVersions.createrID = ?1 OR ${isNamedSql('')} OR ${isTakenOverSql})`

/**
 * SQL: whether user ?1 sees the appointment in a calendar without being involved. Only those who manage the calendar
 * see private ones.
 */
const isInVisibleCalendarSql = `EXISTS (SELECT 1 FROM calendars
  WHERE calendars.ID = appointmentVersions.calendarID AND ${isVisibleSql} AND (appointmentVersions.isPublic OR ${isEditorSql}))`

export const mayRead = (db: Database, { eventID }: Pick<AppointmentOccurrence, 'eventID'>, userID: number): boolean =>
  !!db.get(
    `SELECT 1 FROM appointmentDays JOIN appointmentVersions ON appointmentVersions.ID = versionID
     WHERE eventID = ?2 AND ${areaAccessSql('appointmentDays.quorlID', lockSql)}
       AND CASE WHEN isTemplate
         THEN createrID = ?1 OR ${mayUseContentSql("'calendar'", 'appointmentDays.taskID')}
         ELSE ${isInvolvedSql} OR ${isInVisibleCalendarSql} END`,
    userID,
    eventID,
  )

/** A user's relation to an appointment that they may read. */
export interface AppointmentRelation {
  isAdmin: boolean
  isCreater: boolean
  isParticipant: boolean
  /** Whether the user manages the calendar that contains the appointment. */
  editsCalendar: boolean
  /** If the appointment holds the content of a template: whether the user may edit that template. */
  editsTemplate: boolean
}

export interface AppointmentRights extends EntryRights {
  /** Whether the user is responsible for the appointment: may delete it, remind users, and choose another creator. */
  manage: boolean
}

/** Returns what a user may do with an appointment that they can read. */
export function appointmentRights(
  occurrence: Pick<AppointmentOccurrence, 'isTemplate' | 'options'>,
  relation: AppointmentRelation,
): AppointmentRights {
  const isTemplate = !!occurrence.isTemplate
  const managesCalendar = relation.editsCalendar && !isTemplate
  const manage = relation.isCreater || relation.isAdmin || managesCalendar
  const mayEditAsGuest = !isTemplate && relation.isParticipant && optionsOf(occurrence).recipientEdit
  const mayEditTemplate = isTemplate && relation.editsTemplate
  return { comment: true, edit: manage || mayEditAsGuest || mayEditTemplate, close: manage, manage }
}

/** Whether an administrator takes over an appointment: see `isTakenOverSql`. */
const takesOverAsAdmin = (db: Database, { eventID }: AppointmentOccurrence, userID: number): boolean =>
  !!db.get(
    `SELECT 1 FROM appointmentDays JOIN appointmentVersions ON appointmentVersions.ID = versionID
     WHERE eventID = ?2 AND isTemplate = 0 AND ${isTakenOverSql}`,
    userID,
    eventID,
  )

/**
 * Whether an invited internal user takes over an appointment: its creator has left, and it is in their personal
 * calendar, which nobody else manages. If everybody was invited, administrators take it over.
 */
const takesOverAsGuest = (db: Database, occurrence: AppointmentOccurrence, userID: number): boolean =>
  !occurrence.isTemplate &&
  (!optionsOf(occurrence).recipients.all || isAdmin(db, userID, occurrence.quorlID)) &&
  !!db.get(
    `SELECT 1 FROM calendars JOIN memberships AS creater USING (quorlID)
     WHERE calendars.ID = ?2 AND calendars.userID IS NOT NULL AND creater.userID = ?3 AND creater.isActivated = '0'
       AND ${isInternalSql('calendars.quorlID')}`,
    userID,
    occurrence.calendarID,
    occurrence.createrID,
  )

/** Loads how the user is involved in an appointment, and returns their rights on it. */
export function rightsOn(db: Database, occurrence: AppointmentOccurrence, userID: number): AppointmentRights {
  const { quorlID, calendarID, taskID } = occurrence
  const isTemplate = !!occurrence.isTemplate
  const calendar = calendarID ? calendarFor(db, userID, calendarID) : undefined
  const isParticipant = invitedUsers(db, occurrence).includes(userID)
  // Administrators don't see personal calendars, and don't manage the appointments in them.
  const isInHiddenCalendar = !isTemplate && !!calendarID && !calendar
  return appointmentRights(occurrence, {
    isAdmin: isAdmin(db, userID, quorlID) && !isInHiddenCalendar,
    isCreater: occurrence.createrID === userID || takesOver(db, occurrence, userID, isParticipant),
    isParticipant,
    editsCalendar: !!calendar?.isEditor,
    editsTemplate: isTemplate && mayEditContent(db, userID, 'calendar', taskID),
  })
}

/** Whether the user is responsible for an appointment whose creator has left. */
function takesOver(db: Database, occurrence: AppointmentOccurrence, userID: number, isParticipant: boolean): boolean {
  if (isParticipant) return takesOverAsGuest(db, occurrence, userID)
  return takesOverAsAdmin(db, occurrence, userID)
}

export interface VisibleCalendar {
  ID: number
  quorlID: number
  userID: number | null
  name: string
  color: string
  isActive: 0 | 1
  isOpen: 0 | 1
  isEditor: 0 | 1
}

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
