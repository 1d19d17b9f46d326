import type { CustomField } from '../../api/customFields.ts'
import type { Database } from '../core/database.ts'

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
