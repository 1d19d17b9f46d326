import { savedItemTypeOf, notificationTypeOf } from '../../../api/org/entryTypes.ts'
import type { Database } from '../../core/data/database.ts'
import { seriesTypes } from '../../entries/notifications/actionTypes.ts'
import type { Entry } from '../../entries/entry.ts'
import type { EntryKind } from '../../entries/entryKind.ts'
import { beginning } from '../../entries/richText.ts'
import { locationText } from '../categories.ts'
import { removeOccurrence } from '../series/removeOccurrences.ts'
import { hasLaterOccurrences } from '../series/series.ts'
import { calendarSearch } from './calendarSearch.ts'
import { invitedUsers } from './people.ts'
import { calendarEvent } from './record.ts'
import { mayRead, rightsOn } from './rights.ts'
import {
  occurrenceOfVersion,
  findAnyOccurrence,
  findAppointmentOccurrence,
  notificationHead,
  selectWithoutText,
  type AppointmentOccurrence,
} from './rows.ts'
import { appointmentSeriesKind } from './series.ts'
import { forGuests, commentAudience } from './notify.ts'

const type = 'CALENDAR'

/** Loads the hidden appointments that hold the content of templates and drafts. */
const occurrencesOfContents = (db: Database, IDs: number[]): AppointmentOccurrence[] =>
  IDs.map(ID => findAppointmentOccurrence(db, ID, 0))
    .filter(occurrence => occurrence !== undefined)
    .filter(({ isTemplate }) => isTemplate)

/**
 * Returns the next occurrence for users who have unread notifications about the whole series. Usually there are none.
 */
function nextAfter(db: Database, { ID, dayID }: Pick<Entry, 'ID' | 'dayID'>, time: number) {
  const unread = db.all<{ userID: number }>(
    `SELECT DISTINCT userID FROM notifications WHERE kind = 'calendar' AND entryID = ? AND dayID = ? AND isOpen = 1
       AND action IN (SELECT value FROM json_each(?))`,
    ID,
    dayID,
    JSON.stringify(seriesTypes),
  )
  if (!unread.length) return undefined
  const nextDay = db.get<{ dayID: number }>(
    'SELECT dayID FROM appointmentDays WHERE taskID = ? AND endTime > ? ORDER BY begins LIMIT 1',
    ID,
    time,
  )
  const next = nextDay && findAppointmentOccurrence(db, ID, nextDay.dayID)
  if (!next) return undefined
  const usersWithUnread = unread.map(({ userID }) => userID)
  return { dayID: next.dayID, text: beginning(next.text), people: invitedUsers(db, next, usersWithUnread) }
}

function entryOf(db: Database, occurrence: AppointmentOccurrence): Entry {
  const { taskID, dayID, eventID, quorlID, createrID, createTime } = occurrence
  return {
    kind: 'calendar',
    ID: taskID,
    dayID,
    quorlID,
    ...notificationHead(occurrence),
    createrID,
    createTime,
    itemType: notificationTypeOf({ type, dayID }),
    watchListType: savedItemTypeOf({ type, dayID }),
    itemID: eventID,
    info: { taskID, dayID },
    where: () => locationText(db, occurrence),
    goesOn: () => hasLaterOccurrences(occurrence),
    mayRead: userID => mayRead(db, occurrence, userID),
    rights: userID => rightsOn(db, occurrence, userID),
    getParticipants: () => commentAudience(db, occurrence),
  }
}

/** Tasks and appointments never share an ID, so requests identify both by `taskID`. */
export const calendarKind: EntryKind = {
  name: 'calendar',
  hasOccurrences: true,
  commentBase: 'calendar/comments',
  attachmentBase: 'tasks/attachement',
  search: calendarSearch,
  content: {
    isHidden: (db, ID) => !!db.get('SELECT 1 FROM appointments WHERE ID = ? AND isTemplate = 1', ID),
    records: (db, userID, IDs) =>
      occurrencesOfContents(db, IDs).map(occurrence => ({ ...calendarEvent(db, userID, occurrence) })),
    remove(db, ID) {
      for (const occurrence of occurrencesOfContents(db, [ID]))
        removeOccurrence(db, appointmentSeriesKind, occurrence, 'onlyMe')
    },
    editTime: (db, ID) =>
      db.get<{ time: number | null }>('SELECT max(createTime) AS time FROM appointmentEdits WHERE taskID = ?', ID)
        ?.time ?? undefined,
  },
  ended: (db, since, until) =>
    db
      .all<{ ID: number; dayID: number }>(
        `SELECT taskID AS ID, dayID FROM appointmentDays
         WHERE isTemplate = 0 AND endTime > ? AND endTime <= ? AND EXISTS (
           SELECT 1 FROM notifications
           WHERE kind = 'calendar' AND entryID = taskID AND notifications.dayID = appointmentDays.dayID AND isOpen = 1)`,
        since,
        until,
      )
      .map(place => ({ ...place, actions: forGuests, next: nextAfter(db, place, until) })),
  find(db, ID, wantedDay) {
    const occurrence = findAnyOccurrence(db, ID, wantedDay, selectWithoutText)
    return occurrence && entryOf(db, occurrence)
  },
}

/**
 * The version to which the files of an appointment belong. Users may open them if they may read one of its occurrences.
 */
export const calendarVersionKind: EntryKind = {
  name: 'calendarVersion',
  find(db, ID) {
    const occurrence = occurrenceOfVersion(db, ID)
    return occurrence && entryOf(db, occurrence)
  },
}
