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

/** Each value has one field for each type, as the app expects. Only the one of its own type is set. */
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
  const dataType = db.get<{ ID: number }>(
    'SELECT ID FROM dataTypes WHERE ID = ? AND quorlID = ?',
    Number(dataTypeID) || 0,
    quorlID,
  )
  const newTypeID = dataType?.ID ?? null
  // The form didn't load the fields.
  if (customFieldsValues === undefined) {
    return { dataTypeID: newTypeID ?? previous.dataTypeID, customFieldPoolID: previous.customFieldPoolID }
  }
  // Another data type has other fields, so the previous values don't apply to it.
  const keepsType = newTypeID !== null && newTypeID === previous.dataTypeID
  const previousPoolID = keepsType ? previous.customFieldPoolID : null
  if (!customFieldsValues?.length) return { dataTypeID: newTypeID, customFieldPoolID: previousPoolID }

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
  return { dataTypeID: newTypeID, customFieldPoolID: poolID }
}

/**
 * Applies what changed between `before` and `after` to the custom fields of another version (`current`). The data type is
 * that of `after`.
 */
export function mergeFieldValues(
  db: Database,
  quorlID: number,
  current: FieldsOfEntry,
  before: FieldsOfEntry,
  after: FieldsOfEntry,
): FieldsOfEntry {
  const valuesBefore = fieldValues(db, before.customFieldPoolID ?? 0)
  const valuesAfter = fieldValues(db, after.customFieldPoolID ?? 0)
  const isUnchanged = (value: CustomFieldValue) => valuesBefore.some(previous => isDeepStrictEqual(previous, value))
  const customFieldsValues = valuesAfter.filter(value => !isUnchanged(value))
  return storeFieldValues(db, quorlID, { dataTypeID: after.dataTypeID ?? undefined, customFieldsValues }, current)
}
