import type { DraftRecord, TemplateOptions } from '../../../api/entries/templates.ts'
import type { Database } from '../../core/data/database.ts'
import { findKind } from '../entryKinds.ts'
import { entryReader } from '../requireEntry.ts'
import { templateColumns, templateRecords, type TemplateRow } from './records.ts'
import { isUsableSql } from './rights.ts'

type Find = ReturnType<typeof entryReader>['find']

/** Maximum number of drafts in the list. Older drafts appear when these are finished. */
const maxDrafts = 200

/**
 * If the draft edits an existing entry, returns when that entry was last edited, unless its author may no longer read
 * it.
 */
function originalLastChange(db: Database, find: Find, { kind, options }: TemplateRow): { originalLastChange?: number } {
  const { isEdit, originalPostID } = JSON.parse(options) as TemplateOptions
  if (!isEdit || !originalPostID) return {}
  const { taskID, dayID = 0 } = typeof originalPostID === 'object' ? originalPostID : { taskID: originalPostID }
  const original = find({ kind, ID: Number(taskID) || 0, dayID: Number(dayID) || 0 })
  const time = original && findKind(kind)?.content?.editTime(db, original.ID)
  return time ? { originalLastChange: time } : {}
}

/** Returns the user's drafts in these quorls, newest first, each with its hidden entry. */
export function draftsOf(
  db: Database,
  userID: number,
  { quorlIDs, find }: ReturnType<typeof entryReader>,
): DraftRecord[] {
  const rows = db.all<TemplateRow>(
    `SELECT ${templateColumns} FROM templates
     WHERE isDraft = 1 AND createrID = ?1 AND quorlID IN (SELECT value FROM json_each(?2)) AND ${isUsableSql}
     ORDER BY createTime DESC, ID DESC LIMIT ${maxDrafts}`,
    userID,
    JSON.stringify(quorlIDs),
  )
  const contents = new Map(
    [...Map.groupBy(rows, ({ kind }) => kind)].flatMap(([kind, ofKind]) =>
      (
        findKind(kind)?.content?.records(
          db,
          userID,
          ofKind.map(({ entryID }) => entryID),
        ) ?? []
      ).map(record => [`${kind} ${record.taskID ?? record.ID}`, record] as const),
    ),
  )
  return templateRecords(db, rows).flatMap((record, at) => {
    const row = rows[at]!
    const draft = contents.get(`${row.kind} ${row.entryID}`)
    return draft ? [{ ...record, draft: { ...draft, ...originalLastChange(db, find, row) } }] : []
  })
}
