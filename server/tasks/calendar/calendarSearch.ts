import { plainText } from '../../entries/richText.ts'
import type { SearchItem, Searchable } from '../../entries/searchable.ts'
import { allPathNames } from '../categories.ts'
import { appointmentRow } from './record.ts'
import { invitationsOf } from './invitations.ts'
import { readAppointmentOccurrences } from './rows.ts'

interface Row {
  ID: number
  dayID: number
  quorlID: number
  createTime: number
  title: string
  text: string
  locationID: number | null
  locExtra: string
  tags: string
}

const hasComments = (day: string) => `EXISTS (
  SELECT 1 FROM commentThreads
  WHERE kind = 'calendar' AND entryID = ${day}.taskID AND commentThreads.dayID = ${day}.dayID)`

const idsOf = (entries: { itemID?: number }[]) => entries.map(({ itemID }) => itemID!)

/** A series has one search result for each version. Occurrences with comments have their own. */
export const calendarSearch: Searchable = {
  searchItems(db, IDs, enough) {
    const rows = db.all<Row>(
      `WITH found AS (
         SELECT taskID, versionID, min(dayID) AS dayID FROM appointmentDays
         WHERE taskID IN (SELECT value FROM json_each(?)) AND isTemplate = 0
         GROUP BY taskID, versionID, iif(${hasComments('appointmentDays')}, dayID, -1))
       SELECT found.taskID AS ID, dayID, quorlID, createTime, title, text, locationID, locExtra, options ->> 'tags' AS tags
       FROM found JOIN appointmentVersions ON appointmentVersions.ID = found.versionID
         JOIN appointments ON appointments.ID = found.taskID`,
      JSON.stringify(IDs),
    )
    const paths = allPathNames(
      db,
      rows.map(({ locationID }) => locationID ?? 0),
    )
    return rows.map((row): SearchItem => {
      const place = paths.get(row.locationID ?? 0) ?? []
      return {
        ID: row.ID,
        dayID: row.dayID,
        quorlIDs: [row.quorlID],
        list: 'calendar',
        time: row.createTime,
        title: row.title,
        codes: [`#${row.ID}`, place.at(-1) ?? ''],
        names: [...place, row.locExtra, ...JSON.parse(row.tags)].filter(Boolean),
        texts: [plainText(row.text, enough)],
      }
    })
  },

  /** Returns the next occurrence, or the last one if all have ended. */
  occurrenceToOpen(db, { ID, dayID }) {
    const occurrence = db.get<{ dayID: number }>(
      `SELECT day.dayID FROM appointmentDays AS day JOIN appointmentDays AS found USING (taskID, versionID)
       WHERE taskID = ?1 AND found.dayID = ?2 AND NOT ${hasComments('found')} AND NOT ${hasComments('day')}
       ORDER BY day.endTime < unixepoch(), iif(day.endTime < unixepoch(), -day.startTime, day.startTime) LIMIT 1`,
      ID,
      dayID,
    )
    return occurrence?.dayID ?? dayID
  },
  listRecords: (db, userID, entries) =>
    readAppointmentOccurrences(db, idsOf(entries)).map(occurrence =>
      appointmentRow({
        ...occurrence,
        ownState: invitationsOf(db, occurrence).find(invitation => invitation.userID === userID)?.state,
      }),
    ),
  hitFields: (db, entries) =>
    readAppointmentOccurrences(db, idsOf(entries)).map(({ startTime, endTime, isAllDay }) => ({
      startTime,
      endTime,
      isAllDay: !!isAllDay,
    })),
}
