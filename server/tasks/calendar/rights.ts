import { areas } from '../../../api/org/entryTypes.ts'
import type { Database } from '../../core/data/database.ts'
import { isAdminSql, isAdmin, areaAccessSql, isInternalSql } from '../../core/org/rights.ts'
import type { EntryRights } from '../../entries/entry.ts'
import { mayEditContent, mayUseContentSql } from '../../entries/templates/rights.ts'
import { calendarFor, visibleCalendarsSql } from './calendarRights.ts'
import { namesUserSql, invitedUsers } from './people.ts'
import { optionsOf, type AppointmentOccurrence } from './rows.ts'

// All SQL conditions in this file are about user ?1 and one occurrence of an appointment: a row of `appointmentDays`,
// joined with its row of `appointmentVersions`.

/** Whether such a condition is true for this user and this occurrence. */
const isTrueFor = (
  db: Database,
  { eventID }: Pick<AppointmentOccurrence, 'eventID'>,
  userID: number,
  conditionSql: string,
): boolean =>
  !!db.get(
    `SELECT 1 FROM appointmentDays JOIN appointmentVersions ON appointmentVersions.ID = versionID
     WHERE eventID = ?2 AND ${conditionSql}`,
    userID,
    eventID,
  )

const isNamedSql = (condition: string) => `EXISTS (SELECT 1 FROM appointmentPeople AS person
  WHERE versionID = appointmentVersions.ID AND ${condition}
    AND ${namesUserSql('person', '?1', isInternalSql('appointmentDays.quorlID'))})`

/** SQL condition: user ?1 is invited. */
export const isInvitedSql = isNamedSql('isObserver = 0')
/** SQL condition: user ?1 is invited, or was made an observer by the author. */
const isInvitedOrObserverSql = isNamedSql('true')

// When a user leaves the hotel, the appointments in their personal calendar pass to others. It depends on who was
// invited:
// - internal users, by name or in a group: to these users
// - everybody: to the administrators
// - only external users: to the administrators, who also get access, since no other colleague knows of the appointment
// - nobody: to no one, so the appointment stays private

/** SQL condition: user ?1 is internal, and the creator of an appointment in a personal calendar has left. */
const isLeftToColleagueSql = `(${isInternalSql('appointmentDays.quorlID')} AND EXISTS (
  SELECT 1 FROM calendars JOIN memberships AS creater USING (quorlID)
  WHERE calendars.ID = appointmentVersions.calendarID AND calendars.userID IS NOT NULL
    AND creater.userID = appointmentVersions.createrID AND creater.isActivated = '0'))`

/**
 * SQL condition: user ?1 is an administrator, the owner of the personal calendar has left, and all invited users are
 * external.
 */
const isLeftToAdminSql = `(
  EXISTS (SELECT 1 FROM calendars JOIN memberships AS owner USING (quorlID, userID)
    WHERE calendars.ID = appointmentVersions.calendarID AND owner.isActivated = '0')
  AND (SELECT count(*) > 0 AND min(instr(',' || states || ',', ',external,')) > 0 FROM memberships
    WHERE quorlID = appointmentDays.quorlID AND isActivated != '0' AND userID IN (
      SELECT coalesce(person.userID, groupMembers.userID)
      FROM appointmentPeople AS person LEFT JOIN groupMembers USING (groupID)
      WHERE versionID = appointmentVersions.ID AND isObserver = 0))
  AND ${isAdminSql('appointmentDays.quorlID')})`

/**
 * SQL condition: user ?1 may read the appointment, whatever calendar it is in. Users who chose to observe it themselves
 * aren't involved: they only have access as long as everybody else has.
 */
export const isInvolvedSql = `(appointmentVersions.createrID = ?1 OR ${isInvitedOrObserverSql} OR ${isLeftToAdminSql})`

/** SQL condition: user ?1 sees the appointment in a calendar. Only those who manage the calendar see private ones. */
const isInVisibleCalendarSql = `EXISTS (SELECT 1 FROM (${visibleCalendarsSql}) AS calendar
  WHERE calendar.ID = appointmentVersions.calendarID AND (appointmentVersions.isPublic OR calendar.isEditor))`

/** SQL condition: user ?1 may read the appointment, or the template whose content it holds. */
const isReadableSql = `(${areaAccessSql('appointmentDays.quorlID', `'${areas.calendar.lock}'`)} AND CASE WHEN isTemplate
  THEN createrID = ?1 OR ${mayUseContentSql("'calendar'", 'appointmentDays.taskID')}
  ELSE ${isInvolvedSql} OR ${isInVisibleCalendarSql} END)`

export const mayRead = (db: Database, occurrence: Pick<AppointmentOccurrence, 'eventID'>, userID: number): boolean =>
  isTrueFor(db, occurrence, userID, isReadableSql)

/** A user's relation to an appointment that they may read. */
export interface AppointmentRelation {
  /** Whether the user created the appointment, or has taken it over from a creator who has left. */
  isCreater: boolean
  managesCalendar: boolean
  isInvited: boolean
  /** If the appointment holds the content of a template: whether the user may edit that template. */
  editsTemplate: boolean
}

export interface AppointmentRights extends EntryRights {
  /** Whether the user is responsible for the appointment: may delete it, remind users, and choose another creator. */
  manage: boolean
}

/** Returns what a user may do with an appointment that they can read. */
export function appointmentRights(
  occurrence: Pick<AppointmentOccurrence, 'options'>,
  relation: AppointmentRelation,
): AppointmentRights {
  const manage = relation.isCreater || relation.managesCalendar
  const mayEditAsGuest = relation.isInvited && optionsOf(occurrence).recipientEdit
  return { comment: true, edit: manage || mayEditAsGuest || relation.editsTemplate, close: manage, manage }
}

/** Loads how the user is involved in an appointment, and returns their rights on it. */
export function rightsOn(db: Database, occurrence: AppointmentOccurrence, userID: number): AppointmentRights {
  const isInvited = invitedUsers(db, occurrence).includes(userID)
  return appointmentRights(occurrence, {
    isCreater: occurrence.createrID === userID || hasTakenOver(db, occurrence, userID, isInvited),
    managesCalendar: managesCalendarOf(db, occurrence, userID),
    isInvited,
    editsTemplate: !!occurrence.isTemplate && mayEditContent(db, userID, 'calendar', occurrence.taskID),
  })
}

/** Whether the user manages all appointments in the same calendar. Without a calendar, administrators do. */
function managesCalendarOf(
  db: Database,
  { isTemplate, calendarID, quorlID }: AppointmentOccurrence,
  userID: number,
): boolean {
  // The calendar of a template is only the one for new appointments.
  if (isTemplate || !calendarID) return isAdmin(db, userID, quorlID)
  return !!calendarFor(db, userID, calendarID)?.isEditor
}

/** Whether the user has taken over an appointment from a colleague who has left: see the rules above. */
function hasTakenOver(db: Database, occurrence: AppointmentOccurrence, userID: number, isInvited: boolean): boolean {
  if (occurrence.isTemplate) return false
  if (!isInvited) return isTrueFor(db, occurrence, userID, isLeftToAdminSql)
  const isForEverybody = optionsOf(occurrence).recipients.all
  if (isForEverybody && !isAdmin(db, userID, occurrence.quorlID)) return false
  return isTrueFor(db, occurrence, userID, isLeftToColleagueSql)
}
