import { shownState } from '../../../api/taskStates.ts'
import { hour, unixNow } from '../../core/time/time.ts'
import { plainText } from '../../entries/richText.ts'
import type { Findable, Searchable } from '../../entries/searchable.ts'
import { allPathNames } from '../categories.ts'
import { taskEvents } from './record.ts'
import { repeatOf } from '../series/rule.ts'
import { readDaysInList, type DayRow } from './rows.ts'

type Row = Pick<
  DayRow,
  'dayID' | 'quorlID' | 'list' | 'createTime' | 'ticket' | 'categoryID' | 'locationID' | 'title' | 'text'
> &
  Pick<DayRow, 'catExtra' | 'locExtra'> & { ID: number; tags: string }

const rowsOf = (entries: { itemID?: number }[]) => entries.map(({ itemID }) => itemID!)

const hasComments = (day: string) => `EXISTS (
  SELECT 1 FROM commentThreads WHERE kind = 'task' AND entryID = ${day}.taskID AND commentThreads.dayID = ${day}.dayID)`

/** A series is found once for each thing that its days say; days on which people wrote comments speak for themselves. */
export const taskSearch: Searchable = {
  findables(db, IDs, enough) {
    const rows = db.all<Row>(
      `WITH found AS (
         SELECT taskID, versionID, min(dayID) AS dayID FROM taskDays
         WHERE taskID IN (SELECT value FROM json_each(?)) AND list != 'template'
         GROUP BY taskID, versionID, iif(${hasComments('taskDays')}, dayID, -1))
       SELECT taskID AS ID, dayID, quorlID, list, createTime, ticket, categoryID, locationID, title, text, catExtra, locExtra,
         options ->> 'tags' AS tags
       FROM found JOIN taskVersions ON taskVersions.ID = found.versionID JOIN tasks ON tasks.ID = taskID
       WHERE isDraft = 0`,
      JSON.stringify(IDs),
    )
    const paths = allPathNames(
      db,
      rows.flatMap(({ categoryID, locationID }) => [categoryID ?? 0, locationID ?? 0]),
    )
    const pathOf = (nodeID: number | null) => paths.get(nodeID ?? 0) ?? []
    return rows.map((row): Findable => {
      const { ID, ticket, title, text, catExtra, locExtra, tags } = row
      const place = pathOf(row.locationID)
      return {
        ID,
        dayID: row.dayID,
        quorlIDs: [row.quorlID],
        list: row.list,
        time: row.createTime,
        title,
        codes: [`#${ID}`, ticket ? `#${ticket}` : '', place.at(-1) ?? ''],
        names: [...place, locExtra, ...pathOf(row.categoryID), catExtra, ...JSON.parse(tags)].filter(Boolean),
        texts: [plainText(text, enough)],
      }
    })
  },

  /** The last one whose time has come, or will within half a day; where it is done, the next. Nobody makes up for older ones. */
  dayToOpen(db, { ID, dayID }) {
    const day = db.get<{ dayID: number }>(
      `WITH days AS (
         SELECT taskDays.dayID, taskDays.isDone, taskDays.deadline
         FROM taskDays JOIN taskDays AS found USING (taskID, versionID)
         WHERE taskID = ?1 AND found.dayID = ?2 AND NOT ${hasComments('found')} AND NOT ${hasComments('taskDays')})
       SELECT dayID FROM days
       ORDER BY deadline < (SELECT max(deadline) FROM days WHERE deadline < unixepoch() + ${12 * hour}),
         isDone, iif(isDone, -deadline, deadline)
       LIMIT 1`,
      ID,
      dayID,
    )
    return day?.dayID ?? dayID
  },
  listRecords: (db, userID, entries) => taskEvents(db, userID, readDaysInList(db, rowsOf(entries))),
  hitFields: (db, entries) =>
    readDaysInList(db, rowsOf(entries)).map(day => ({
      deadline: day.deadline,
      stateString: shownState(day.state, day.deadline, unixNow()),
      repeat: repeatOf(day),
    })),
}
