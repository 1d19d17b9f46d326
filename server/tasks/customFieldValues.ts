import { isDeepStrictEqual } from 'node:util'
import type { CustomField, CustomFieldValue } from '../../api/tasks/customFields.ts'
import type { TaskEditRequest } from '../../api/tasks/taskEditing.ts'
import type { Database } from '../core/data/database.ts'

export interface CustomFieldRow extends Omit<CustomField, 'meta'> {
  meta: string
}

export const parseFieldRow = <Row extends CustomFieldRow>({ meta, ...field }: Row) => ({
  ...field,
  meta: JSON.parse(meta) as CustomField['meta'],
})

export const fieldsOfDataType = (db: Database, dataTypeID: number): CustomField[] =>
  db
    .all<CustomFieldRow>(
      `SELECT customFields.ID, name, fieldType, isRequired, meta
       FROM dataTypeFields JOIN customFields ON customFields.ID = customFieldID WHERE dataTypeID = ? ORDER BY pos`,
      dataTypeID,
    )
    .map(parseFieldRow)

const columns = {
  numberValue: null,
  stringValue: null,
  textValue: null,
  dateValue: null,
  datetimeValue: null,
  booleanValue: null,
}

/** Returns the custom field values of a pool. */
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
 * Stores the custom fields of a form in a new pool, since other versions of the entry still use the previous one.
 * Values that the form didn't send are copied: a form that failed to load the fields sends none, and a form that was
 * opened before a field was added doesn't know that field.
 */
export function storeFieldValues(
  db: Database,
  quorlID: number,
  { dataTypeID, customFieldsValues }: Pick<TaskEditRequest, 'dataTypeID' | 'customFieldsValues'>,
  previous: FieldsOfEntry = { dataTypeID: null, customFieldPoolID: null },
): FieldsOfEntry {
  const found = db.get<{ ID: number }>(
    'SELECT ID FROM dataTypes WHERE ID = ? AND quorlID = ?',
    Number(dataTypeID) || 0,
    quorlID,
  )
  const type = found?.ID ?? null
  if (customFieldsValues === undefined) {
    return { dataTypeID: type ?? previous.dataTypeID, customFieldPoolID: previous.customFieldPoolID }
  }
  const previousPoolID = type && type === previous.dataTypeID ? previous.customFieldPoolID : null
  if (!customFieldsValues?.length) return { dataTypeID: type, customFieldPoolID: previousPoolID }
  const poolID = Number(db.run('INSERT INTO customFieldPools (quorlID) VALUES (?)', quorlID).lastInsertRowid)
  db.run(
    `INSERT INTO customFieldValues (poolID, customFieldID, value)
     SELECT ?, customFieldID, value FROM customFieldValues WHERE poolID = ?`,
    poolID,
    previousPoolID,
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

/**
 * Applies what changed between `before` and `now` to the custom fields of another version (`own`). The data type is
 * that of `now`.
 */
export function mergeFieldValues(
  db: Database,
  quorlID: number,
  own: FieldsOfEntry,
  before: FieldsOfEntry,
  now: FieldsOfEntry,
): FieldsOfEntry {
  const valuesOf = ({ customFieldPoolID }: FieldsOfEntry) => fieldValues(db, customFieldPoolID ?? 0)
  const previous = valuesOf(before)
  const changed = valuesOf(now).filter(value => !previous.some(other => isDeepStrictEqual(other, value)))
  return storeFieldValues(db, quorlID, { dataTypeID: now.dataTypeID ?? undefined, customFieldsValues: changed }, own)
}
