/*
 * Builds the search items of tasks and leads a hit back to the occurrence to show. Days of a
 * series that share a version also share one item, which carries the earliest of these days.
 * `occurrenceToOpen()` therefore has to look for the current day of that version when a hit is
 * opened. Both steps use `hasComments()` to recognise the days that stand for themselves, so they
 * must keep using the same condition.
 */
import { displayedState } from '../../../api/tasks/taskStates.ts'
import type { Database } from '../../core/data/database.ts'
import { unixNow } from '../../core/time/time.ts'
import { plainText } from '../../entries/richText.ts'
import type { SearchItem, Searchable } from '../../entries/searchable.ts'
import { allPathNames } from '../categories.ts'
import { builtInLists } from '../taskLists.ts'
import { taskEvents } from './record.ts'
import { repeatOf } from '../series/rule.ts'
import {
  currentOccurrenceSql,
  currentUntil,
  readOccurrencesForList,
  timezoneOfTask,
  type OccurrenceRow,
} from '../rows.ts'

/**
 * `tags` is still JSON text here, since `->>` returns an array as text. It is parsed when the
 * names are collected.
 */
type Row = Pick<
  OccurrenceRow,
  'dayID' | 'quorlID' | 'list' | 'createTime' | 'ticket' | 'categoryID' | 'locationID' | 'title' | 'text'
> &
  Pick<OccurrenceRow, 'catExtra' | 'locExtra'> & { ID: number; tags: string }

/**
 * The entries must have an `itemID`, which is used as the event ID of an occurrence. The `!`
 * doesn't check this.
 */
const eventIDsOf = (entries: { itemID?: number }[]) => entries.map(({ itemID }) => itemID!)

/**
 * `day` is put into the SQL as it is, so it must be a table name or alias written in the code,
 * never input.
 */
const hasComments = (day: string) => `EXISTS (
  SELECT 1 FROM commentThreads WHERE kind = 'task' AND entryID = ${day}.taskID AND commentThreads.dayID = ${day}.dayID)`

/** Returns the texts in the fields of tools' entries, such as where lost property is stored and who picked it up. */
function textsOfFields(db: Database, IDs: number[]): Map<number, string[]> {
  // The IDs are passed as one JSON array, so one statement fits any number of tasks. Only values
  // that are texts are taken, not numbers or nested values. Answers from the history are left out
  // if results are private, so that their words can't lead to the task.
  const rows = db.all<{ taskID: number; text: string }>(
    `WITH ofTools AS (
       SELECT taskID, eventID, options FROM taskDays JOIN taskVersions ON taskVersions.ID = versionID
       WHERE taskID IN (SELECT value FROM json_each(?1)) AND list NOT IN (SELECT value FROM json_each(?2)))
     SELECT taskID, value AS text FROM ofTools, json_each(options, '$.additionalFields') WHERE type = 'text'
     UNION ALL
     SELECT taskID, given.value ->> 'value' FROM ofTools JOIN taskHistory USING (eventID), json_each(fields) AS given
     WHERE json_type(given.value, '$.value') = 'text' AND NOT coalesce(options ->> 'privateResult', 0)`,
    JSON.stringify(IDs),
    JSON.stringify(builtInLists),
  )
  const texts = new Map<number, string[]>()
  // Collected by task, not by version: each item of a series gets the texts of all its versions.
  for (const { taskID, text } of rows) {
    const textsOfTask = texts.get(taskID) ?? []
    textsOfTask.push(text)
    texts.set(taskID, textsOfTask)
  }
  return texts
}

/**
 * A series has one search result for each version. Occurrences with comments have their own, which are sorted behind
 * it, as if they were a second older.
 */
export const taskSearch: Searchable = {
  searchItems(db, IDs, enough) {
    // `ownDay` separates days with comments from the rest, which share -1. If the 24th, 25th and
    // 26th have one version and only the 25th has comments, there are two items: the 24th for the
    // plain days and the 25th for itself. With a `createTime` of 1000, they get 1000 and 999.
    const rows = db.all<Row>(
      `WITH found AS (
         SELECT taskID, versionID, min(dayID) AS dayID, iif(${hasComments('taskDays')}, dayID, -1) AS ownDay FROM taskDays
         WHERE taskID IN (SELECT value FROM json_each(?)) AND list != 'template'
         GROUP BY taskID, versionID, ownDay)
       SELECT taskID AS ID, dayID, quorlID, list, createTime - (ownDay > 0) AS createTime, ticket, categoryID, locationID, title, text, catExtra, locExtra,
         options ->> 'tags' AS tags
       FROM found JOIN taskVersions ON taskVersions.ID = found.versionID JOIN tasks ON tasks.ID = taskID
       WHERE isDraft = 0`,
      JSON.stringify(IDs),
    )
    // Collected for all rows first, so that the paths are read in one call. A missing category or
    // location is passed as 0, and `pathOf()` returns an empty path if nothing is found.
    const nodeIDs = rows.flatMap(({ categoryID, locationID }) => [categoryID ?? 0, locationID ?? 0])
    const paths = allPathNames(db, nodeIDs)
    const pathOf = (nodeID: number | null) => paths.get(nodeID ?? 0) ?? []
    const fieldTexts = textsOfFields(db, IDs)
    return rows.map((row): SearchItem => {
      const { ID, ticket, title, text, catExtra, locExtra, tags } = row
      // The whole path can be found by name, but only its last part also counts as a code, like
      // the number of the task or ticket.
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
        texts: [plainText(text, enough), ...(fieldTexts.get(ID) ?? [])],
      }
    })
  },

  /** Returns the current occurrence with the same content. An occurrence with comments is opened itself. */
  occurrenceToOpen(db, { ID, dayID }) {
    // Joins the day of the hit with all days of the same task and version. If the hit's day has
    // comments, the condition on `found` leaves no rows at all.
    const days = `
      SELECT taskDays.* FROM taskDays JOIN taskDays AS found USING (taskID, versionID)
      WHERE taskID = ?1 AND found.dayID = ?2 AND NOT ${hasComments('found')}`
    const occurrence = db.get<{ dayID: number }>(
      `SELECT dayID FROM taskDays WHERE eventID = ${currentOccurrenceSql(days)}`,
      ID,
      dayID,
      currentUntil(timezoneOfTask(db, ID)),
    )
    // Without a match, the day of the hit itself is opened. This covers days with comments and
    // days that no longer exist.
    return occurrence?.dayID ?? dayID
  },
  listRecords: (db, userID, entries) => taskEvents(db, userID, readOccurrencesForList(db, eventIDsOf(entries))),
  // The state depends on the present time, as a deadline may have passed since the item was built,
  // so it is worked out for each request.
  hitFields: (db, entries) =>
    readOccurrencesForList(db, eventIDsOf(entries)).map(occurrence => ({
      deadline: occurrence.deadline,
      stateString: displayedState(occurrence.state, occurrence.deadline, unixNow()),
      repeat: repeatOf(occurrence),
    })),
}
