import type { Database } from '../../core/data/database.ts'
import { mergeFieldValues } from '../customFieldValues.ts'
import { hasPeople } from '../people.ts'
import { optionsOf, type OccurrenceRow } from '../rows.ts'
import { mergeChange } from '../series/mergeChange.ts'
import { serializeOptions, type Content } from './form/formInput.ts'

/** Columns of a task version that the task form doesn't contain. */
export interface VersionExtra {
  createrID: number
  createTime: number
  dataTypeID: number | null
  customFieldPoolID: number | null
  checklistID?: number | null
}

/** Stores the content in the version `previous`, or in a new one. Returns its ID. */
export function writeVersion(db: Database, content: Content, extra: VersionExtra, previous?: number): number {
  const row = {
    type: content.type,
    priority: content.priority,
    categoryID: content.categoryID,
    locationID: content.locationID,
    isPublic: content.isPublic,
    title: content.title,
    text: content.text,
    catExtra: content.catExtra,
    locExtra: content.locExtra,
    options: serializeOptions(content.options),
    createrID: extra.createrID,
    createTime: extra.createTime,
    dataTypeID: extra.dataTypeID,
    customFieldPoolID: extra.customFieldPoolID,
    checklistID: extra.checklistID ?? null,
  }
  if (previous) db.update('taskVersions', previous, row)
  const versionID = previous ?? db.insert('taskVersions', row)
  setGroups(db, versionID, content)
  return versionID
}

function setGroups(db: Database, versionID: number, { options }: Content) {
  db.run('DELETE FROM taskGroups WHERE versionID = ?', versionID)
  db.run(
    `INSERT OR IGNORE INTO taskGroups (versionID, groupID)
     SELECT ?, groups.ID FROM json_each(?) JOIN groups ON groups.ID = value`,
    versionID,
    JSON.stringify(options.recipients.group ?? []),
  )
}

const readVersion = (row: OccurrenceRow): Content & VersionExtra => ({ ...row, options: optionsOf(row) })

/**
 * Creates the new version of another occurrence: its previous one, with the changes that were made in the edited
 * occurrence. `before` and `edited` are that occurrence before and after the edit. Returns the ID of the version.
 */
export function renewVersion(
  db: Database,
  previousVersion: OccurrenceRow,
  edited: OccurrenceRow,
  before: OccurrenceRow,
  allVersions: OccurrenceRow[],
): number {
  const previous = readVersion(previousVersion)
  const merged = mergeChange(previous, readVersion(before), readVersion(edited), allVersions.map(readVersion))
  // If the change leaves this occurrence without recipients, use those of the edited one.
  if (hasPeople(previous.options.recipients) && !hasPeople(merged.options.recipients)) {
    merged.options.recipients = optionsOf(edited).recipients
  }
  const now = { ...edited, dataTypeID: merged.dataTypeID }
  const fieldValues = mergeFieldValues(db, edited.quorlID, previous, before, now)
  return writeVersion(db, merged, { ...merged, ...fieldValues })
}
