import { isDeepStrictEqual } from 'node:util'
import type { CustomField, CustomFieldValue } from '../../api/tasks/customFields.ts'
import type { TaskEditRequest } from '../../api/tasks/taskEditing.ts'
import type { Database } from '../core/data/database.ts'

export interface FieldRow extends Omit<CustomField, 'meta'> {
  meta: string
}

export const readField = <Row extends FieldRow>({ meta, ...field }: Row) => ({
  ...field,
  meta: JSON.parse(meta) as CustomField['meta'],
})

export const fieldsOfDataType = (db: Database, dataTypeID: number): CustomField[] =>
  db
    .all<FieldRow>(
      `SELECT customFields.ID, name, fieldType, isRequired, meta
       FROM dataTypeFields JOIN customFields ON customFields.ID = customFieldID WHERE dataTypeID = ? ORDER BY pos`,
      dataTypeID,
    )
    .map(readField)

const columns = {
  numberValue: null,
  stringValue: null,
  textValue: null,
  dateValue: null,
  datetimeValue: null,
  booleanValue: null,
}

/** What a pool holds, by the fields. */
export const fieldValues = (db: Database, poolID: number): CustomFieldValue[] =>
  db
    .all<{ customFieldID: number; value: string }>(
      'SELECT customFieldID, value FROM customFieldValues WHERE poolID = ? ORDER BY customFieldID',
      poolID,
    )
    .map(({ customFieldID, value }) => ({ customFieldID, ...columns, ...JSON.parse(value) }))

interface FieldsOfEntry {
  dataTypeID: number | null
  customFieldPoolID: number | null
}

/**
 * Keeps what a form's fields say in a pool of its own: other versions of the entry keep theirs. What a form didn't know of
 * stays: one that couldn't read the fields says nothing, and one that was open when the type got another says less.
 */
export function writeFieldValues(
  db: Database,
  quorlID: number,
  { dataTypeID, customFieldsValues }: Pick<TaskEditRequest, 'dataTypeID' | 'customFieldsValues'>,
  former: FieldsOfEntry = { dataTypeID: null, customFieldPoolID: null },
): FieldsOfEntry {
  const found = db.get<{ ID: number }>(
    'SELECT ID FROM dataTypes WHERE ID = ? AND quorlID = ?',
    Number(dataTypeID) || 0,
    quorlID,
  )
  const type = found?.ID ?? null
  if (customFieldsValues === undefined) {
    return { dataTypeID: type ?? former.dataTypeID, customFieldPoolID: former.customFieldPoolID }
  }
  const known = type && type === former.dataTypeID ? former.customFieldPoolID : null
  if (!customFieldsValues?.length) return { dataTypeID: type, customFieldPoolID: known }
  const poolID = Number(db.run('INSERT INTO customFieldPools (quorlID) VALUES (?)', quorlID).lastInsertRowid)
  db.run(
    `INSERT INTO customFieldValues (poolID, customFieldID, value)
     SELECT ?, customFieldID, value FROM customFieldValues WHERE poolID = ?`,
    poolID,
    known,
  )
  for (const { customFieldID, ...value } of customFieldsValues) {
    db.run(
      `INSERT OR REPLACE INTO customFieldValues (poolID, customFieldID, value)
       SELECT ?, ID, ? FROM customFields WHERE ID = ? AND quorlID = ?`,
      poolID,
      JSON.stringify(value),
      Number(customFieldID),
      quorlID,
    )
  }
  return { dataTypeID: type, customFieldPoolID: poolID }
}

/** The fields of another version, in which the same has changed as in this one. `now` tells the type that it has by now. */
export function followFieldValues(
  db: Database,
  quorlID: number,
  own: FieldsOfEntry,
  before: FieldsOfEntry,
  now: FieldsOfEntry,
): FieldsOfEntry {
  const valuesOf = ({ customFieldPoolID }: FieldsOfEntry) => fieldValues(db, customFieldPoolID ?? 0)
  const former = valuesOf(before)
  const changed = valuesOf(now).filter(value => !former.some(one => isDeepStrictEqual(one, value)))
  return writeFieldValues(db, quorlID, { dataTypeID: now.dataTypeID ?? undefined, customFieldsValues: changed }, own)
}
