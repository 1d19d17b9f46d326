import type { DraftContent, DraftRecord, TemplateOptions } from '../../../api/entries/templates.ts'
import type { Database } from '../../core/data/database.ts'
import { findKind } from '../entryKinds.ts'
import { entryReader } from '../requireEntry.ts'
import { templateColumns, templateRecords, type TemplateRow } from './records.ts'
import { isUsableSql } from './rights.ts'

type Find = ReturnType<typeof entryReader>['findReadable']

/** Maximum number of drafts in the list. Older drafts appear when these are finished. */
const maxDrafts = 200

/**
 * If the draft edits an existing entry, returns when that entry was last edited, unless its author may no longer read
 * it.
 */
function originalEditTime(db: Database, findReadable: Find, { kind, options }: TemplateRow): number | undefined {
  const { isEdit, originalPostID } = JSON.parse(options) as TemplateOptions
  if (!isEdit || !originalPostID) return undefined
  // Entries with occurrences are identified by a `taskID` and a `dayID`, all others by their ID.
  const { taskID: ID, dayID = 0 } = typeof originalPostID === 'object' ? originalPostID : { taskID: originalPostID }
  const original = findReadable({ kind, ID: Number(ID) || 0, dayID: Number(dayID) || 0 })
  return original && findKind(kind)?.content?.editTime(db, original.ID)
}

/** Returns the hidden entries that hold the content of these drafts, by the ID of the draft. */
function loadContents(db: Database, userID: number, drafts: TemplateRow[]) {
  const contents = new Map<number, DraftContent>()
  for (const [kind, draftsOfKind] of Map.groupBy(drafts, draft => draft.kind)) {
    const entryIDs = draftsOfKind.map(({ entryID }) => entryID)
    const records = findKind(kind)?.content?.records(db, userID, entryIDs) ?? []
    const recordsByID = new Map(records.map(record => [Number(record.taskID ?? record.ID), record]))
    for (const { ID, entryID } of draftsOfKind) {
      const content = recordsByID.get(entryID)
      if (content) contents.set(ID, content)
    }
  }
  return contents
}

/** Returns the user's drafts in these quorls, newest first, each with its hidden entry. */
export function draftsOf(
  db: Database,
  userID: number,
  { quorlIDs, findReadable }: ReturnType<typeof entryReader>,
): DraftRecord[] {
  const rows = db.all<TemplateRow>(
    `SELECT ${templateColumns} FROM templates
     WHERE isDraft = 1 AND createrID = ?1 AND quorlID IN (SELECT value FROM json_each(?2)) AND ${isUsableSql}
     ORDER BY createTime DESC, ID DESC LIMIT ${maxDrafts}`,
    userID,
    JSON.stringify(quorlIDs),
  )
  const contents = loadContents(db, userID, rows)
  const drafts: DraftRecord[] = []
  for (const [index, record] of templateRecords(db, rows).entries()) {
    const row = rows[index]!
    const content = contents.get(row.ID)
    if (!content) continue
    const originalLastChange = originalEditTime(db, findReadable, row) || undefined
    drafts.push({ ...record, draft: { ...content, originalLastChange } })
  }
  return drafts
}
