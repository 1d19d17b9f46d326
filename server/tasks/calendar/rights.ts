import { areas } from '../../../api/house/entryTypes.ts'
import type { Database } from '../../core/data/database.ts'
import { adminOf, isAdmin, isLetIn, isOfHouse, rightsTable } from '../../core/house/rights.ts'
import { productsOf } from '../../core/house/tools.ts'
import type { EntryRights } from '../../entries/entry.ts'
import { mayEditContent, mayUseContent } from '../../entries/templates/rights.ts'
import { names, participantsOf } from './people.ts'
import { optionsOf, type AppointmentDay } from './rows.ts'

const lock = `'${areas.calendar.lock}'`

const isMember = (condition = '') => `EXISTS (
  SELECT 1 FROM calendarMembers AS member
  WHERE calendarID = calendars.ID ${condition} AND ${names('member', '?1', 'true')})`

/** SQL that tells whether person ?1 sees a row of `calendars`, and the appointments that stand in it for all. */
export const isSeen = `(${isLetIn('calendars.quorlID', lock)} AND CASE WHEN calendars.userID IS NULL
  THEN ${adminOf('calendars.quorlID')} OR ${isOfHouse('calendars.quorlID')} AND ${isMember()}
  ELSE calendars.userID = ?1 END)`

/** SQL that tells whether she looks after all appointments of a calendar that she sees. */
export const isEditor = `CASE WHEN calendars.userID IS NULL
  THEN ${adminOf('calendars.quorlID')} OR ${isMember('AND isEditor')} ELSE true END`

const isNamed = (condition: string) => `EXISTS (SELECT 1 FROM appointmentPeople AS person
  WHERE versionID = appointmentVersions.ID ${condition}
    AND ${names('person', '?1', isOfHouse('appointmentDays.quorlID'))})`

/** SQL that tells whether person ?1 is asked to come. */
export const isInvited = isNamed('AND isObserver = 0')

/**
 * SQL that tells whether person ?1 looks after what somebody who has left kept in her own calendar. Where all whom she had
 * invited are from outside, no colleague would know of it: it is left to administrators.
 */
const isLeftOver = `(
  EXISTS (SELECT 1 FROM calendars JOIN memberships USING (quorlID, userID)
    WHERE calendars.ID = appointmentVersions.calendarID AND isActivated = '0' AND ${adminOf('calendars.quorlID')})
  AND (SELECT min(instr(',' || states || ',', ',external,') > 0) FROM memberships
    WHERE quorlID = appointmentDays.quorlID AND isActivated != '0' AND userID IN (
      SELECT coalesce(person.userID, groupMembers.userID)
      FROM appointmentPeople AS person LEFT JOIN groupMembers USING (groupID)
      WHERE versionID = appointmentVersions.ID AND isObserver = 0)))`

/**
 * SQL that tells whether person ?1 wrote an appointment, was invited to it or chosen to follow it, or was left with it. Who
 * follows it of her own accord reads it as long as others do.
 */
export const hasPart = `(appointmentVersions.createrID = ?1 OR ${isNamed('')} OR ${isLeftOver})`

/** SQL for what she finds in her calendars without a part in it. What isn't for all is for those who look after them. */
const isOpen = `EXISTS (SELECT 1 FROM calendars
  WHERE calendars.ID = appointmentVersions.calendarID AND ${isSeen} AND (appointmentVersions.isPublic OR ${isEditor}))`

export const mayRead = (db: Database, { eventID }: Pick<AppointmentDay, 'eventID'>, userID: number): boolean =>
  !!db.get(
    `SELECT 1 FROM appointmentDays JOIN appointmentVersions ON appointmentVersions.ID = versionID
     WHERE eventID = ?2 AND ${isLetIn('appointmentDays.quorlID', lock)}
       AND CASE WHEN isTemplate
         THEN createrID = ?1 OR ${mayUseContent("'calendar'", 'appointmentDays.taskID')}
         ELSE ${hasPart} OR ${isOpen} END`,
    userID,
    eventID,
  )

/** What somebody is to an appointment that she may read. */
export interface Standing {
  isAdmin: boolean
  isCreater: boolean
  isParticipant: boolean
  /** Looks after the calendar that it stands in. */
  editsCalendar: boolean
  /** Looks after the template that it holds. */
  editsTemplate: boolean
}

export interface AppointmentRights extends EntryRights {
  /** Answer for it: delete it, remind people, hand it over to another creator. */
  manage: boolean
}

export function appointmentRights(day: Pick<AppointmentDay, 'isTemplate' | 'options'>, is: Standing) {
  const manage = is.isCreater || is.isAdmin || (!day.isTemplate && is.editsCalendar)
  const mayChange = day.isTemplate ? is.editsTemplate : is.isParticipant && optionsOf(day).recipientEdit
  return { comment: true, edit: manage || mayChange, close: manage, manage } satisfies AppointmentRights
}

const isLeftOverFor = (db: Database, { eventID }: AppointmentDay, userID: number): boolean =>
  !!db.get(
    `SELECT 1 FROM appointmentDays JOIN appointmentVersions ON appointmentVersions.ID = versionID
     WHERE eventID = ?2 AND isTemplate = 0 AND ${isLeftOver}`,
    userID,
    eventID,
  )

/**
 * Somebody who has left kept it in a calendar of her own, where nobody else looks after it: it is left to the colleagues whom
 * she had invited. Where that is everybody, it is left to administrators.
 */
const isLeftTo = (db: Database, day: AppointmentDay, userID: number): boolean =>
  !day.isTemplate &&
  (!optionsOf(day).recipients.all || isAdmin(db, userID, day.quorlID)) &&
  !!db.get(
    `SELECT 1 FROM calendars JOIN memberships AS creater USING (quorlID)
     WHERE calendars.ID = ?2 AND calendars.userID IS NOT NULL AND creater.userID = ?3 AND creater.isActivated = '0'
       AND ${isOfHouse('calendars.quorlID')}`,
    userID,
    day.calendarID,
    day.createrID,
  )

export function rightsOn(db: Database, day: AppointmentDay, userID: number): AppointmentRights {
  const calendar = day.calendarID ? calendarFor(db, userID, day.calendarID) : undefined
  const isParticipant = participantsOf(db, day).includes(userID)
  return appointmentRights(day, {
    // Administrators look after the house, not after what people keep for themselves.
    isAdmin: isAdmin(db, userID, day.quorlID) && (!!day.isTemplate || !day.calendarID || !!calendar),
    isCreater: day.createrID === userID || (isParticipant ? isLeftTo(db, day, userID) : isLeftOverFor(db, day, userID)),
    isParticipant,
    editsCalendar: !!calendar?.isEditor,
    editsTemplate: !!day.isTemplate && mayEditContent(db, userID, 'calendar', day.taskID),
  })
}

export interface SeenCalendar {
  ID: number
  quorlID: number
  userID: number | null
  name: string
  color: string
  isActive: 0 | 1
  isOpen: 0 | 1
  isEditor: 0 | 1
}

export const seenCalendars = `SELECT calendars.*, ${isEditor} AS isEditor FROM calendars WHERE ${isSeen}`

export const calendarFor = (db: Database, userID: number, calendarID: number): SeenCalendar | undefined =>
  db.get<SeenCalendar>(`${seenCalendars} AND calendars.ID = ?2`, userID, calendarID)

/** Those of the quorls that let somebody write appointments at all. */
export function writableQuorls(db: Database, userID: number, quorlIDs: number[]): Set<number> {
  const granted = rightsTable(db, userID, quorlIDs)
  const mayWrite = (quorlID: number) =>
    granted[quorlID]?.calendar?.createSelf || granted[quorlID]?.calendar?.createOther
  return new Set(
    quorlIDs.filter(quorlID => mayWrite(quorlID) && productsOf(db, quorlID).includes(areas.calendar.module)),
  )
}

export const mayCreate = (db: Database, userID: number, quorlID: number): boolean =>
  writableQuorls(db, userID, [quorlID]).has(quorlID)

/** What somebody may add to a calendar that she sees: anything, or what she looks after herself. */
export function calendarRights({ isActive, isOpen, isEditor }: SeenCalendar, mayCreate: boolean) {
  const isWritten = !!isActive && mayCreate
  return { edit: isWritten && !!isEditor, editSelf: isWritten && (!!isOpen || !!isEditor) }
}
